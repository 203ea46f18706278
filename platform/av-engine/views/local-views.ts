/*
 * Gives each use of the camera a picture of its own, so the preview and the test can run side by
 * side. Starting places the video and then opens the camera for that use; the track itself is put
 * in by refresh, which has to be called when the camera's picture changes.
 */
import { VideoFillMode, VideoMirrorType, VideoStreamType } from '../constants';
import type { RenderParams } from '../contract';
import type { EngineEventHub } from '../events';
import type { Camera, CameraUser } from '../media/camera';
import { PictureView } from './picture-view';

const USERS: CameraUser[] = ['preview', 'test'];

/** Shows the own camera in elements of the page: the preview and the device test. */
export class LocalViews {
  private readonly pictures: Record<CameraUser, PictureView>;

  constructor(
    private readonly camera: Camera,
    events: EngineEventHub,
  ) {
    const create = () =>
      new PictureView({
        fillMode: VideoFillMode.TRTCVideoFillMode_Fill,
        onFirstPicture: (width, height) =>
          events.emit('onFirstVideoFrame', '', VideoStreamType.TRTCVideoStreamTypeBig, width, height),
      });
    this.pictures = { preview: create(), test: create() };
    // A picture view starts unmirrored, so mirroring is switched on here and stays until other
    // params arrive.
    this.setParams({ mirrorType: VideoMirrorType.TRTCVideoMirrorType_Enable });
  }

  start(user: CameraUser, view: HTMLElement | null): void {
    this.pictures[user].start(view);
    this.camera.open(user);
  }

  stop(user: CameraUser): void {
    this.pictures[user].stop();
    this.camera.close(user);
  }

  refresh(): void {
    for (const user of USERS) {
      // The camera's own mirroring is passed along so that the view does not flip such a picture a
      // second time.
      this.pictures[user].show(this.camera.pictureFor(user)?.track, this.camera.isMirrored);
    }
  }

  setParams(params: RenderParams): void {
    for (const user of USERS) this.pictures[user].setParams(params);
  }

  setDrawing(drawing: boolean): void {
    for (const user of USERS) {
      if (drawing) this.pictures[user].play();
      else this.pictures[user].pause();
    }
  }
}
