/*
 * Gives each user's track its own audio element and keeps all live elements at the same volume and
 * speaker. `play` manages the players of users by id; `createPlayer` also serves callers such as
 * the speaker test, which have to hand the player back to `discard`. Volume and device changes go
 * over `playing`, so an element takes part from its creation until it is discarded.
 */
import { isDrawn, type DeviceCatalog } from '../devices/catalog';
import { ENGINE_ERRORS, messageOf } from '../errors';
import type { EngineEventHub } from '../events';

/** Plays every user's sound on the chosen speaker, each in its own audio element. */
export class Loudspeakers {
  private readonly players = new Map<string, HTMLAudioElement>();
  /** Players of users and of test sounds. */
  private readonly playing = new Set<HTMLAudioElement>();
  private playoutVolume = 100;
  private deviceVolume = 100;

  constructor(
    private readonly devices: DeviceCatalog,
    private readonly events: EngineEventHub,
  ) {}

  get volume(): number {
    return this.deviceVolume;
  }

  /** The user's sound, or none any more. */
  play(userId: string, track: MediaStreamTrack | undefined): void {
    const before = this.players.get(userId);
    const current = before?.srcObject instanceof MediaStream ? before.srcObject.getTracks()[0] : undefined;
    // The same track again neither restarts playback nor repeats `onFirstAudioFrame`; this also
    // covers no track for a user without a player.
    if (current === track) return;
    if (before) this.discard(before);
    this.players.delete(userId);
    if (!track) return;
    const player = this.createPlayer();
    player.addEventListener('playing', () => this.events.emit('onFirstAudioFrame', userId), { once: true });
    player.srcObject = new MediaStream([track]);
    this.players.set(userId, player);
    start(player);
  }

  /** A player that follows volume and speaker until it is discarded. */
  createPlayer(): HTMLAudioElement {
    const player = new Audio();
    this.playing.add(player);
    player.volume = this.share();
    void this.useSpeaker(player);
    return player;
  }

  discard(player: HTMLAudioElement): void {
    this.playing.delete(player);
    player.pause();
    // The cleared source also tells `start` that a rejected `play` needs no warning.
    player.srcObject = null;
  }

  setVolumes({ playout = this.playoutVolume, device = this.deviceVolume }): void {
    this.playoutVolume = playout;
    this.deviceVolume = device;
    this.playing.forEach((player) => (player.volume = this.share()));
  }

  deviceChanged(): void {
    this.playing.forEach((player) => void this.useSpeaker(player));
  }

  private share(): number {
    // Two percentages become the 0 to 1 that an audio element accepts: 50 and 80 give 4000 / 10000
    // = 0.4. Both must stay within 0 to 100, as the element throws on a volume outside its range.
    return (this.playoutVolume * this.deviceVolume) / 10_000;
  }

  private async useSpeaker(player: HTMLAudioElement): Promise<void> {
    const { deviceId } = this.devices.current('speaker');
    const sink = isDrawn(deviceId) ? '' : deviceId;
    if (player.sinkId === sink) return;
    try {
      await player.setSinkId(sink);
    } catch (error) {
      this.events.emit('onError', ENGINE_ERRORS.speakerCannotOpen, messageOf(error));
    }
  }
}

/** `play` also rejects when the element is discarded before playback begins. */
function start(player: HTMLAudioElement): void {
  player.play().catch((error) => {
    if (player.srcObject) console.warn('Sound does not play', error);
  });
}
