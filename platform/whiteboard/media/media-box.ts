/*
 * Keeps a player for the shown video and one for each piece of music, and connects them with the
 * board. What the local user does goes out through `core.act`, as action 701 for video and 702 for
 * music; the follow methods go the other way and bring players to the state in the outline. Status
 * reports go to the event queue. Music has to be in the outline before a player can be added for
 * it.
 */
import type { BoardCore } from '../core';
import type { BoardEventQueue, ElementRecord } from '../events';
import type { BoardFile } from '../model/outline';
import { drawWhole } from './courseware';
import { FailureReports } from './failures';
import { SyncedPlayer } from './player';

/** Players of the shown video file and of the board's music. */
export class MediaBox {
  /**
   * Both flags are read at each command, so a change also applies to players that exist already.
   * They decide whether own commands are shared, not whether the player follows others.
   */
  videoSync = true;
  audioSync = true;
  private controls = true;
  private video?: { fid: string; element: HTMLVideoElement; player: SyncedPlayer };
  private readonly music = new Map<string, SyncedPlayer>();
  /**
   * Shared by all players and kept when one is destroyed, so that showing a failing file again
   * doesn't restart its count of failures.
   */
  private readonly reports = new FailureReports();

  constructor(
    private readonly core: BoardCore,
    private readonly layer: HTMLElement,
    private readonly events: BoardEventQueue,
    private readonly onVideoControl?: (video: HTMLVideoElement | undefined) => void,
  ) {}

  showVideo(file: BoardFile | undefined): void {
    // Showing the same file again must not restart it. With no video and no file this returns too,
    // without calling `onVideoControl`.
    if (file?.id === this.video?.fid) return;
    this.video?.player.destroy();
    this.video = undefined;
    if (!file) {
      this.onVideoControl?.(undefined);
      return;
    }
    const element = document.createElement('video');
    // Everybody's player runs at one speed.
    element.setAttribute('controlslist', 'nodownload nofullscreen noplaybackrate');
    element.disablePictureInPicture = true;
    // The address has to be set before the player is created: its constructor looks up earlier
    // failures by `element.src`.
    this.load(element, file.url);
    this.layer.append(element);
    const player = new SyncedPlayer(element, {
      reports: this.reports,
      // Looked up at each call, as an action on the outline replaces `state.outline`; a `media`
      // object kept from here would go stale.
      media: () => this.core.state.outline.files.get(file.id)?.media,
      onStatus: (status) => this.events.emit('TEB_VIDEO_STATUS_CHANGED', { status, fileId: file.id }),
      onOwn: (state, time) =>
        this.core.act({ action: 701, fid: file.id, state, time }, { isShared: this.videoSync }),
    });
    this.video = { fid: file.id, element, player };
    // The last flag outlives a change of video, so it is applied to each new element.
    this.showControls(this.controls);
  }

  /** Without controls the user cannot play, pause or seek. */
  showControls(flag: boolean): void {
    this.controls = flag;
    if (!this.video) return;
    const { element } = this.video;
    const isNative = flag && !this.onVideoControl;
    element.controls = isNative;
    element.style.pointerEvents = isNative ? 'auto' : 'none';
    this.onVideoControl?.(flag ? element : undefined);
  }

  pauseVideo(): void {
    this.video?.player.stop();
  }

  followVideo(): void {
    this.video?.player.follow();
  }

  /** Synchronises all players with the state, after the history has been read. */
  followAll(): void {
    const { music } = this.core.state.outline;
    // Players whose music has left the outline go first. `addMusic` skips those that exist, so
    // this method can be repeated.
    for (const id of this.music.keys()) if (!music.has(id)) this.removeMusic(id);
    for (const id of music.keys()) {
      this.addMusic(id);
      // Has no effect on a player that was just added, because its metadata is still missing; it
      // follows by itself once that has loaded.
      this.followMusic(id);
    }
    this.followVideo();
  }

  addMusic(id: string): void {
    const entry = this.core.state.outline.music.get(id);
    if (!entry || this.music.has(id)) return;
    const element = new Audio();
    element.preload = 'auto';
    this.load(element, entry.url);
    // Invisible, but the recording finds its sound there.
    this.layer.append(element);
    const player = new SyncedPlayer(element, {
      reports: this.reports,
      media: () => this.core.state.outline.music.get(id)?.media,
      onStatus: (status) =>
        this.events.emit('TEB_AUDIO_STATUS_CHANGED', {
          id,
          status,
          progress: element.currentTime,
          duration: Number.isFinite(element.duration) ? element.duration : 0,
        }),
      onOwn: (state, time) =>
        this.core.act({ action: 702, el: id, state, time }, { isShared: this.audioSync }),
    });
    this.music.set(id, player);
  }

  removeMusic(id: string): void {
    this.music.get(id)?.destroy();
    this.music.delete(id);
  }

  followMusic(id: string): void {
    this.music.get(id)?.follow();
  }

  /**
   * Sends nothing itself: the element's "play" event makes the player tell the others, if the
   * common state was not "play" already.
   */
  playMusic(id: string): void {
    // Failures are reported as a status.
    void this.musicElement(id)
      ?.play()
      .catch(() => {});
  }

  /**
   * Goes through the player's `stop`, not the element's `pause`, because a "pause" event in a
   * hidden page is not passed on to the others.
   */
  pauseMusic(id: string): void {
    this.music.get(id)?.stop();
  }

  musicElement(id: string): HTMLMediaElement | undefined {
    return this.music.get(id)?.element;
  }

  record(id: string): ElementRecord {
    const url = this.core.state.outline.music.get(id)?.url ?? '';
    return { elementId: id, url, type: 'audio', boardId: this.core.state.page().id };
  }

  retry(): void {
    this.video?.player.retry();
    for (const player of this.music.values()) player.retry();
  }

  drawOn(context: CanvasRenderingContext2D, width: number, height: number): void {
    const element = this.video?.element;
    if (!element || element.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
    // Black shows where the film doesn't fill the area: 640 by 480 drawn on 1600 by 900 becomes
    // 1200 by 900, with bars of 200 on both sides.
    context.fillStyle = '#000';
    context.fillRect(0, 0, width, height);
    drawWhole(context, element, element.videoWidth, element.videoHeight, width, height);
  }

  destroy(): void {
    this.showVideo(undefined);
    for (const id of [...this.music.keys()]) this.removeMusic(id);
  }

  /**
   * Rooms pass https addresses, but the local server speaks http only. Its files are loaded with CORS, so that
   * snapshots can include them; other servers may not support it.
   */
  private load(element: HTMLMediaElement, url: string): void {
    const { server } = this.core.access;
    // Compares host and port but not the protocol. A relative address can't be parsed and is used
    // as it is.
    const isOurs = URL.canParse(url) && new URL(url).host === new URL(server).host;
    if (isOurs) element.crossOrigin = 'anonymous';
    element.src = isOurs ? url.replace(/^https?:\/\/[^/]+/i, server) : url;
  }
}
