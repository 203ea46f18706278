/*
 * Shares one camera capture between its users and draws the chosen effects over it. Changes of
 * users, device, size or effects are only noted down, and `settle` then has `apply` bring the open
 * source in line with them; a new background goes straight to the running picture. `onPicture`
 * tells the owner to ask `pictureFor` again, which prefers the changed track to the raw one. A
 * camera that fails to open is handed to `DeviceFailure`, while failed effects are dropped and the
 * plain picture goes on.
 */
import type { DeviceCatalog } from '../devices/catalog';
import { DeviceFailure } from '../devices/failure';
import { captureProblem, isForbidden, type EngineProblem } from '../errors';
import type { OutgoingTrack } from '../media-room';
import { NO_EFFECTS, type PictureEffects } from '../picture/messages';
import type { ChangedPicture, PictureProcessor } from '../picture/processor';
import { settling } from '../settling';
import { openCamera, type CameraSource, type CaptureSize } from './camera-source';

export type CameraUser = 'preview' | 'test';

/** Keeps the camera open for a moment without a user: views are often moved by a stop and a start. */
const LINGER_MS = 300;
const TEST_SIZE = { width: 640, height: 360 };

interface CameraOptions {
  devices: DeviceCatalog;
  processor: PictureProcessor;
  label(): string;
  /** The picture to show and send, or none. */
  onPicture(): void;
  onOpened(): void;
  onProblem(problem: EngineProblem): void;
  /** The picture goes on without them. */
  onEffectsLost(reason: string): void;
}

/** One capture for preview, device test and the others in the room, with its effects. */
export class Camera {
  private readonly users = new Set<CameraUser>();
  private size: CaptureSize = { width: 640, height: 360, framesPerSecond: 15 };
  private effects: PictureEffects = NO_EFFECTS;
  private background: ImageBitmap | null = null;
  private source: CameraSource | undefined;
  /**
   * Made from the track of `source`, so it cannot outlive it: a new source starts without one.
   */
  private changed: ChangedPicture | undefined;
  /** Effects that this machine could not draw; others are tried. */
  private failedEffects = '';
  private lingerTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly settle = settling(() => this.apply());
  private readonly failure: DeviceFailure;

  constructor(private readonly options: CameraOptions) {
    // Field initialisers run before this body, so `lookAgain` is already set although it stands
    // further down.
    this.failure = new DeviceFailure(options.onProblem, this.lookAgain);
  }

  /** Undefined for those who have not opened the camera. */
  pictureFor(user: CameraUser): OutgoingTrack | undefined {
    if (!this.source || !this.users.has(user)) return undefined;
    // The size is that of the source, also when the track is the changed one.
    return { track: this.changed?.track ?? this.source.track, ...this.source.size() };
  }

  /** The track itself is mirrored already. */
  get isMirrored(): boolean {
    // False while mirroring is wanted but not drawn, for instance after the effects have failed.
    return this.changed !== undefined && this.effects.mirrored;
  }

  /** The device test needs a large picture, whatever size is published. */
  private get captureSize(): CaptureSize {
    // With the test open, 320 by 180 becomes 640 by 360 at the same frame rate, while 1280 by 720
    // stays.
    const isLarge = this.size.width >= TEST_SIZE.width || !this.users.has('test');
    return isLarge ? this.size : { ...this.size, ...TEST_SIZE };
  }

  open(user: CameraUser): void {
    clearTimeout(this.lingerTimer);
    this.users.add(user);
    // Forgets an earlier failure, which would otherwise make `apply` return before trying the
    // camera again.
    this.failure.end();
    // With the camera open already, a new user gets the picture without waiting for `settle`.
    if (this.source) this.options.onPicture();
    void this.settle();
  }

  close(user: CameraUser): void {
    if (!this.users.delete(user)) return;
    // The user's picture is gone at once, even though the capture itself lingers.
    this.options.onPicture();
    clearTimeout(this.lingerTimer);
    if (this.users.size === 0) this.lingerTimer = setTimeout(() => void this.settle(), LINGER_MS);
  }

  deviceChanged(): void {
    this.failure.end();
    void this.settle();
  }

  setSize(size: CaptureSize): void {
    this.size = size;
    void this.settle();
  }

  setEffects(effects: PictureEffects): void {
    this.effects = effects;
    void this.settle();
  }

  setBackground(picture: ImageBitmap | null): void {
    this.background = picture;
    // Passes on a copy and keeps the original, which `applyEffects` needs for every picture begun
    // later. Null removes the background.
    this.changed?.setBackground(picture && structuredClone(picture));
  }

  private async apply(): Promise<void> {
    const inUse = this.users.size > 0;
    const deviceId = inUse ? this.options.devices.current('camera').deviceId : '';
    // Without users a failure is forgotten; with them, a camera known to fail is not tried again
    // at each change of size or effects.
    if (!inUse) this.failure.end();
    else if (this.failure.isOf(deviceId)) return;
    const before = this.source;
    const changedBefore = this.changed;
    if (!(await this.keeps(before, deviceId))) {
      this.source = inUse ? await this.openSource(deviceId) : undefined;
      this.changed = undefined;
    }
    this.applyEffects();
    // The new picture is announced before the old tracks are stopped, so that views and receivers
    // can change over first. The changed picture is then stopped before the source it draws from.
    if (this.source !== before || this.changed !== changedBefore) this.options.onPicture();
    if (this.changed !== changedBefore) changedBefore?.stop();
    if (this.source !== before) before?.stop();
    this.options.processor.endUnused();
  }

  /** Resizes the open camera where possible, instead of opening it again. */
  private async keeps(source: CameraSource | undefined, deviceId: string): Promise<boolean> {
    // An ended track delivers nothing more, so even the right device has to be opened again.
    if (source?.deviceId !== deviceId || source.track.readyState === 'ended') return false;
    const { width } = source.size();
    const kept = await source.resize(this.captureSize);
    // The track stays the same here, so `apply` would not notice that the size given out by
    // `pictureFor` has changed.
    if (kept && source.size().width !== width) this.options.onPicture();
    return kept;
  }

  private async openSource(deviceId: string): Promise<CameraSource | undefined> {
    const { processor, label, onOpened } = this.options;
    try {
      // Thrown inside the `try` so that a missing camera takes the same path as other failures and
      // becomes 1111.
      if (!deviceId) throw new DOMException('There is no camera', 'NotFoundError');
      // Comes before the wait for the camera, so the processor learns of coming effects while the
      // device is still opening.
      if (this.needsEffects) processor.prepare();
      const source = await openCamera(deviceId, this.captureSize, processor, label);
      source.track.addEventListener('ended', this.lookAgain);
      this.failure.end();
      onOpened();
      return source;
    } catch (error) {
      // The last argument sets a missing camera and a refused permission apart from failures such
      // as a camera in use.
      this.failure.add(deviceId, captureProblem('camera', error), !deviceId || isForbidden(error));
      return undefined;
    }
  }

  /** After unplugging, opens the next camera. */
  private readonly lookAgain = () => void this.options.devices.refresh().then(this.settle);

  /** Reports a failure only if the effects are still the chosen ones. */
  private loseEffects(reason: string, effects: PictureEffects): void {
    // Noted before `settle`, so that `needsEffects` turns false for these effects and the next run
    // falls back to the plain picture.
    this.failedEffects = JSON.stringify(effects);
    void this.settle();
    if (this.failedEffects === JSON.stringify(this.effects)) this.options.onEffectsLost(reason);
  }

  private get needsEffects(): boolean {
    // Compared as text because equal effects may come as different objects.
    const wanted = JSON.stringify(this.effects);
    return wanted !== JSON.stringify(NO_EFFECTS) && wanted !== this.failedEffects;
  }

  private applyEffects(): void {
    const { effects, source } = this;
    // Only lets go of the changed picture; `apply` stops it after the plain one has been
    // announced.
    if (!source || !this.needsEffects) this.changed = undefined;
    else if (this.changed && !this.changed.hasFailed) this.changed.setEffects(effects);
    else {
      this.changed = this.options.processor.change(source.track, effects, (...failure) =>
        this.loseEffects(...failure),
      );
      // A picture just begun has not been given the background yet.
      this.setBackground(this.background);
    }
  }
}
