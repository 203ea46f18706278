/*
 * Keeps one picture per user and kind, and asks the room for it only while it is of use. Starting
 * subscribes with the size on the page; the first frame then hands the picture to the visibility
 * tracker, whose reports switch the subscription off and on and renew its width. Turning drawing
 * off pauses the videos and ends the subscriptions of pictures that have arrived. Tracks come in
 * through refresh, which must be called when a user's tracks change.
 */
import { VideoFillMode, VideoStreamType } from '../constants';
import type { RenderParams } from '../contract';
import type { EngineEventHub } from '../events';
import type { MediaRoom } from '../media-room';
import { shownWidth, ViewVisibility } from './visibility';
import { PictureView } from './picture-view';

type PictureKind = 'video' | 'sub';

interface Watched {
  userId: string;
  kind: PictureKind;
  streamType: VideoStreamType;
  picture: PictureView;
  /**
   * True from the first frame after a start. Until then neither visibility nor drawing ends the
   * subscription, or that first frame might not come.
   */
  hasPicture: boolean;
}

const kindOf = (type: VideoStreamType): PictureKind =>
  type === VideoStreamType.TRTCVideoStreamTypeSub ? 'sub' : 'video';

/** Shows the others' cameras and screens in elements of the page. */
export class RemoteViews {
  private readonly watched = new Map<string, Watched>();
  /**
   * Kept apart from the watched pictures, so params may be set before a start and outlast a stop.
   */
  private readonly params = new Map<string, RenderParams>();
  private readonly visibility = new ViewVisibility((...change) => this.visibilityChanged(...change));
  private drawing = true;

  constructor(
    private readonly events: EngineEventHub,
    private readonly room: MediaRoom,
  ) {}

  start(userId: string, view: HTMLElement | null, streamType: VideoStreamType): void {
    const kind = kindOf(streamType);
    const key = `${kind} ${userId}`;
    const entry = this.watched.get(key) ?? this.create(userId, kind, streamType);
    this.watched.set(key, entry);
    if (entry.streamType !== streamType) this.setStreamType(userId, streamType);
    entry.hasPicture = false;
    this.visibility.forget(entry.picture.element);
    entry.picture.start(view);
    // Measured only now that the video is in the view. A 300 by 200 view at one device pixel per
    // CSS pixel gives 355.6 from its height, rounded up to 400; without a view it is 0.
    const width = shownWidth(entry.picture.element);
    this.room.subscribePicture(userId, kind, { on: view !== null, small: isSmall(streamType), width });
    this.refresh(userId);
  }

  stop(userId: string, streamType: VideoStreamType): void {
    const kind = kindOf(streamType);
    const entry = this.watched.get(`${kind} ${userId}`);
    if (!entry) return;
    this.watched.delete(`${kind} ${userId}`);
    this.visibility.forget(entry.picture.element);
    entry.picture.stop();
    // Lets go of the track, which stop alone leaves in the video element.
    entry.picture.show(undefined);
    this.room.subscribePicture(userId, kind, { on: false });
  }

  /** Big or small camera picture. */
  setStreamType(userId: string, streamType: VideoStreamType): void {
    const entry = this.watched.get(`video ${userId}`);
    if (entry) entry.streamType = streamType;
    this.room.subscribePicture(userId, 'video', { small: isSmall(streamType) });
  }

  setParams(userId: string, streamType: VideoStreamType, params: RenderParams): void {
    const key = `${kindOf(streamType)} ${userId}`;
    this.params.set(key, { ...this.params.get(key), ...params });
    this.watched.get(key)?.picture.setParams(params);
  }

  /** Shows the user's current tracks. */
  refresh(userId: string): void {
    for (const kind of ['video', 'sub'] as const) {
      this.watched.get(`${kind} ${userId}`)?.picture.show(this.room.track(userId, kind));
    }
  }

  setDrawing(drawing: boolean): void {
    this.drawing = drawing;
    for (const entry of this.watched.values()) {
      if (drawing) entry.picture.play();
      else entry.picture.pause();
      if (entry.hasPicture) this.room.subscribePicture(entry.userId, entry.kind, { on: drawing });
    }
  }

  destroy(): void {
    for (const { userId, streamType } of [...this.watched.values()]) this.stop(userId, streamType);
    this.visibility.destroy();
  }

  private create(userId: string, kind: PictureKind, streamType: VideoStreamType): Watched {
    const picture = new PictureView({
      fillMode: kind === 'sub' ? VideoFillMode.TRTCVideoFillMode_Fit : VideoFillMode.TRTCVideoFillMode_Fill,
      onFirstPicture: (width, height) => {
        // Set before follow, which may report at once and would be ignored by visibilityChanged
        // otherwise.
        entry.hasPicture = true;
        this.visibility.follow(picture.element);
        this.events.emit('onFirstVideoFrame', userId, entry.streamType, width, height);
      },
    });
    const entry: Watched = { userId, kind, streamType, picture, hasPicture: false };
    picture.setParams(this.params.get(`${kind} ${userId}`) ?? {});
    // A picture created while drawing is off must wait for setDrawing before it plays.
    if (!this.drawing) picture.pause();
    return entry;
  }

  /** Unsubscribes pictures that nobody sees, once they have arrived: a view may be hidden when one starts. */
  private visibilityChanged(element: HTMLElement, seen: boolean, width: number): void {
    const entry = [...this.watched.values()].find(({ picture }) => picture.element === element);
    // With drawing off, a view scrolled into sight must not bring the subscription back.
    if (!entry?.hasPicture || !this.drawing) return;
    this.room.subscribePicture(entry.userId, entry.kind, seen ? { on: true, width } : { on: false });
  }
}

const isSmall = (type: VideoStreamType) => type === VideoStreamType.TRTCVideoStreamTypeSmall;
