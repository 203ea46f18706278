/*
 * Shows one screen track in a single picture view, fitted whole instead of filling the view. The
 * view and the track come separately, by start and refresh.
 */
import { VideoFillMode, VideoStreamType } from '../constants';
import type { EngineEventHub } from '../events';
import { PictureView } from './picture-view';

/** Shows the own shared screen in an element of the page. */
export class ScreenView {
  private readonly picture: PictureView;

  constructor(events: EngineEventHub) {
    this.picture = new PictureView({
      fillMode: VideoFillMode.TRTCVideoFillMode_Fit,
      onFirstPicture: (width, height) =>
        events.emit('onFirstVideoFrame', '', VideoStreamType.TRTCVideoStreamTypeSub, width, height),
    });
  }

  start(view: HTMLElement | null): void {
    this.picture.start(view);
  }

  refresh(track: MediaStreamTrack | undefined): void {
    this.picture.show(track);
    // The view is given up too, so the next share needs a new start.
    if (!track) this.picture.stop();
  }
}
