/*
 * Keeps the latest enumeration of cameras, microphones and speakers in memory, so that lists and
 * current devices can be answered without waiting. The first fill asks for permission, reads the
 * browser's entries and only then starts to listen for device changes. Each later reading is
 * compared with the one before, and listeners hear what went, what came and whether the current
 * device is another. The user's choice is held as an id apart from the lists, so a new reading
 * does not erase it.
 */
import type { DeviceChange, DeviceKind, DeviceRecord } from '../contract';
import { settling } from '../settling';

const KINDS: Record<MediaDeviceKind, DeviceKind> = {
  videoinput: 'camera',
  audioinput: 'microphone',
  audiooutput: 'speaker',
};
const DEVICE_KINDS: DeviceKind[] = ['camera', 'microphone', 'speaker'];
const DRAWN_PREFIX = 'drawn-';
const DRAWN_DEVICES = [1, 2, 3];
/** Entries that only point at one of the others. */
const ALIASES = ['default', 'communications'];
const NO_DEVICE: DeviceRecord = { deviceId: '', deviceName: '' };

type DeviceListener = (deviceId: string, kind: DeviceKind, change: DeviceChange) => void;

/** Drawn devices replace missing ones; their ids are recognised by a prefix. */
export const isDrawn = (deviceId: string) => deviceId.startsWith(DRAWN_PREFIX);
/**
 * Takes the number after the last hyphen: "drawn-camera-2" gives 2. Only meaningful for ids that
 * `isDrawn` accepts, as others may give NaN.
 */
export const drawnNumber = (deviceId: string) => Number(deviceId.split('-').pop());

function drawnDevices(kind: DeviceKind): DeviceRecord[] {
  return DRAWN_DEVICES.map((number) => ({
    deviceId: `${DRAWN_PREFIX}${kind}-${number}`,
    deviceName: `Test ${kind} ${number}`,
  }));
}

/** A cached list of the machine's devices, which engines must answer at once. */
export class DeviceCatalog {
  private lists: Record<DeviceKind, DeviceRecord[]> = { camera: [], microphone: [], speaker: [] };
  private defaults: Partial<Record<DeviceKind, string>> = {};
  /**
   * An id stays here when its device disappears. `current` passes over it while the list lacks it,
   * and it counts again once the device is back.
   */
  private readonly chosen: Partial<Record<DeviceKind, string>> = {};
  private readonly listeners = new Set<DeviceListener>();
  /** Reads the lists again and reports what has changed. */
  readonly refresh = settling(() => this.compare());

  /** `drawsMissing`: kinds without a real device get drawn ones. */
  constructor(private readonly drawsMissing: boolean) {}

  async prepare(): Promise<void> {
    // Must come before the reading, which drops entries whose ids the browser still hides.
    await askForPermission();
    await this.read();
    navigator.mediaDevices.addEventListener('devicechange', () => void this.refresh());
  }

  listen(listener: DeviceListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  list(kind: DeviceKind): DeviceRecord[] {
    // Copies, so that a caller who changes a record does not change the cache.
    return this.lists[kind].map((device) => ({ ...device }));
  }

  current(kind: DeviceKind): DeviceRecord {
    const list = this.lists[kind];
    const find = (id: string | undefined) => list.find(({ deviceId }) => deviceId === id);
    // The user's choice comes first, then the system's default, then the first entry; with an
    // empty list the record has an empty id.
    return { ...(find(this.chosen[kind]) ?? find(this.defaults[kind]) ?? list[0] ?? NO_DEVICE) };
  }

  /** False for "" and unknown ids: nothing changes. */
  choose(kind: DeviceKind, deviceId: string): boolean {
    if (!this.lists[kind].some((device) => device.deviceId === deviceId)) return false;
    this.chosen[kind] = deviceId;
    return true;
  }

  private async compare(): Promise<void> {
    // A shallow copy is enough, because `read` puts new arrays into `lists` and leaves the old
    // ones as they were.
    const before = { ...this.lists };
    const currentBefore = DEVICE_KINDS.map((kind) => this.current(kind).deviceId);
    await this.read();
    DEVICE_KINDS.forEach((kind, index) => {
      // Removals are told before additions. If camera A is replaced by B, listeners hear A
      // removed, B added, then B active.
      const changes: [DeviceChange, DeviceRecord[]][] = [
        ['removed', missing(before[kind], this.lists[kind])],
        ['added', missing(this.lists[kind], before[kind])],
      ];
      for (const [change, devices] of changes) {
        for (const { deviceId } of devices) this.tell(deviceId, kind, change);
      }
      const current = this.current(kind).deviceId;
      // When the last device of a kind has gone, the current id is "" and no `active` follows the
      // removal.
      if (current && current !== currentBefore[index]) this.tell(current, kind, 'active');
    });
  }

  private async read(): Promise<void> {
    const found = await navigator.mediaDevices.enumerateDevices();
    for (const kind of DEVICE_KINDS) {
      const all = found.filter((device) => KINDS[device.kind] === kind && device.deviceId);
      const named = all.filter(({ deviceId }) => !ALIASES.includes(deviceId));
      // The aliases would show a device twice, so they are kept only where the browser names
      // nothing else.
      const real = named.length ? named : all;
      const standard = all.find(({ deviceId }) => deviceId === 'default');
      // The alias shares its `groupId` with the device it points at. Without an alias the
      // comparison is with undefined, which matches nothing, so no default is set.
      this.defaults[kind] = real.find(({ groupId }) => groupId === standard?.groupId)?.deviceId;
      this.lists[kind] = real.map(({ deviceId, label }, index) => ({
        deviceId,
        deviceName: label || `${kind} ${index + 1}`,
      }));
      if (real.length === 0 && this.drawsMissing) this.lists[kind] = drawnDevices(kind);
    }
  }

  private tell(...change: Parameters<DeviceListener>): void {
    this.listeners.forEach((listener) => listener(...change));
  }
}

/** Without the permission the browser hides the devices' ids and names. */
async function askForPermission(): Promise<void> {
  const hidden = (await navigator.mediaDevices.enumerateDevices()).filter(({ deviceId }) => !deviceId);
  for (const kind of ['videoinput', 'audioinput']) {
    // Asks only for a kind with a hidden entry, so nothing is requested where the ids are already
    // readable or no such device exists.
    if (!hidden.some((device) => device.kind === kind)) continue;
    const wanted = kind === 'videoinput' ? { video: true } : { audio: true };
    // Each kind is asked for separately, so a refused camera does not cost the microphone. A
    // refusal is no error here; that kind's ids merely stay hidden.
    const stream = await navigator.mediaDevices.getUserMedia(wanted).catch(() => undefined);
    // Only the permission was wanted; without the stop the device would stay in use.
    stream?.getTracks().forEach((track) => track.stop());
  }
}

function missing(from: DeviceRecord[], other: DeviceRecord[]): DeviceRecord[] {
  return from.filter(({ deviceId }) => !other.some((device) => device.deviceId === deviceId));
}
