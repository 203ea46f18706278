import { VideoFillMode, VideoMirrorType } from '../constants';
import type { RenderParams } from '../contract';

/** The picture of each view: a view never holds two. */
const occupants = new WeakMap<HTMLElement, PictureView>();

interface PictureViewOptions {
  fillMode: VideoFillMode;
  /** After each start, once the view shows a picture. */
  onFirstPicture(width: number, height: number): void;
}

/** A video element that can be moved between views. */
export class PictureView {
  private readonly video = document.createElement('video');
  private view: HTMLElement | null = null;
  private track: MediaStreamTrack | undefined;
  private params: RenderParams;
  private pictureMirrored = false;
  private awaited = false;
  private still = false;

  constructor(private readonly options: PictureViewOptions) {
    this.params = { fillMode: options.fillMode, mirrorType: VideoMirrorType.TRTCVideoMirrorType_Disable };
    const { video } = this;
    video.muted = true;
    video.playsInline = true;
    video.disablePictureInPicture = true;
    Object.assign(video.style, { display: 'block', width: '100%', height: '100%' });
    video.addEventListener('loadeddata', () => this.reportPicture());
    // The browser pauses videos that are removed from the page; a view may be put back with its video.
    new IntersectionObserver(() => this.run()).observe(video);
    this.applyParams();
  }

  get element(): HTMLVideoElement {
    return this.video;
  }

  /** Puts the video back as the first child when the page has removed it from the view. */
  start(view: HTMLElement | null): void {
    if (this.view && this.view !== view) occupants.delete(this.view);
    this.view = view;
    this.awaited = view !== null;
    if (!view) return this.video.remove();
    const before = occupants.get(view);
    if (before !== this) before?.stop();
    occupants.set(view, this);
    if (view.firstChild !== this.video) view.prepend(this.video);
    this.run();
    // The picture may be there already, but events never come in the caller's own turn.
    setTimeout(() => this.reportPicture());
  }

  stop(): void {
    if (this.view) occupants.delete(this.view);
    this.view = null;
    this.awaited = false;
    this.video.remove();
  }

  show(track: MediaStreamTrack | undefined, pictureMirrored = false): void {
    this.pictureMirrored = pictureMirrored;
    this.applyParams();
    if (this.track === track) return;
    this.track = track;
    this.awaited = this.view !== null;
    this.video.srcObject = track ? new MediaStream([track]) : null;
    this.run();
  }

  setParams(params: RenderParams): void {
    this.params = { ...this.params, ...params };
    this.applyParams();
  }

  pause(): void {
    this.still = true;
    this.video.pause();
  }

  play(): void {
    this.still = false;
    this.run();
  }

  private run(): void {
    if (this.still || !this.track || !this.view) return;
    // Rejects when the track changes again before playback has begun.
    this.video.play().catch(() => {});
  }

  private applyParams(): void {
    const { fillMode, mirrorType } = this.params;
    const mirrored = (mirrorType === VideoMirrorType.TRTCVideoMirrorType_Enable) !== this.pictureMirrored;
    this.video.style.objectFit = fillMode === VideoFillMode.TRTCVideoFillMode_Fit ? 'contain' : 'cover';
    this.video.style.transform = mirrored ? 'scaleX(-1)' : '';
  }

  private reportPicture(): void {
    const { video } = this;
    if (!this.awaited || !this.track || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
    this.awaited = false;
    this.options.onFirstPicture(video.videoWidth, video.videoHeight);
  }
}
