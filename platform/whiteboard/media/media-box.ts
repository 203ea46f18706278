import type { BoardCore } from '../core';
import type { BoardEventQueue, ElementRecord } from '../events';
import type { BoardFile } from '../model/state';
import { loadableAddress, SyncedPlayer } from './player';

/** The video of a video file and the music of the whole board. */
export class MediaBox {
  videoSync = true;
  audioSync = true;
  private controls = true;
  private video?: { fid: string; player: SyncedPlayer };
  private readonly music = new Map<string, SyncedPlayer>();

  constructor(
    private readonly core: BoardCore,
    private readonly layer: HTMLElement,
    private readonly events: BoardEventQueue,
  ) {}

  showVideo(file: BoardFile | undefined): void {
    if (file?.id === this.video?.fid) return;
    this.video?.player.destroy();
    this.video = undefined;
    if (!file) return;
    const element = document.createElement('video');
    element.style.cssText = 'position:absolute;inset:0;width:100%;height:100%;background:#000';
    element.setAttribute('controlslist', 'nodownload nofullscreen');
    element.disablePictureInPicture = true;
    element.src = loadableAddress(file.url);
    this.layer.append(element);
    const player = new SyncedPlayer(element, {
      onStatus: (status) => this.events.emit('TEB_VIDEO_STATUS_CHANGED', { status, fileId: file.id }),
      onOwn: (state, time) =>
        this.core.act(
          { action: 701, fid: file.id, state, time },
          { isShared: this.core.dataSync && this.videoSync },
        ),
    });
    this.video = { fid: file.id, player };
    this.showControls(this.controls);
    if (file.media) player.follow(file.media);
  }

  /** Without controls the member watches only. */
  showControls(flag: boolean): void {
    this.controls = flag;
    const element = this.video?.player.element;
    if (!element) return;
    element.controls = flag;
    element.style.pointerEvents = flag ? 'auto' : 'none';
  }

  pauseVideo(): void {
    this.video?.player.element.pause();
  }

  followVideo(fid: string): void {
    const media = this.core.state.files.get(fid)?.media;
    if (this.video?.fid === fid && media) this.video.player.follow(media);
  }

  addMusic(id: string): void {
    const entry = this.core.state.music.get(id);
    if (!entry || this.music.has(id)) return;
    const element = new Audio(loadableAddress(entry.url));
    element.preload = 'auto';
    this.music.set(
      id,
      new SyncedPlayer(element, {
        onStatus: (status) =>
          this.events.emit('TEB_AUDIO_STATUS_CHANGED', {
            id,
            status,
            progress: element.currentTime,
            duration: Number.isFinite(element.duration) ? element.duration : 0,
          }),
        onOwn: (state, time) =>
          this.core.act(
            { action: 702, el: id, state, time },
            { isShared: this.core.dataSync && this.audioSync },
          ),
      }),
    );
  }

  removeMusic(id: string): void {
    this.music.get(id)?.destroy();
    this.music.delete(id);
  }

  followMusic(id: string): void {
    const media = this.core.state.music.get(id)?.media;
    if (media) this.music.get(id)?.follow(media);
  }

  musicElement(id: string): HTMLMediaElement | undefined {
    return this.music.get(id)?.element;
  }

  record(id: string): ElementRecord {
    return {
      elementId: id,
      url: this.core.state.music.get(id)?.url ?? '',
      type: 'audio',
      boardId: this.core.state.page().id,
    };
  }

  /** Loads again what has failed. */
  retry(): void {
    const elements = [...this.music.values(), ...(this.video ? [this.video.player] : [])];
    for (const { element } of elements) if (element.error) element.load();
  }

  drawOn(context: CanvasRenderingContext2D, width: number, height: number): void {
    const element = this.video?.player.element;
    if (element instanceof HTMLVideoElement && element.readyState >= 2) {
      context.drawImage(element, 0, 0, width, height);
    }
  }

  destroy(): void {
    this.video?.player.destroy();
    this.video = undefined;
    for (const id of [...this.music.keys()]) this.removeMusic(id);
  }
}
