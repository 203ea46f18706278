import { ClipUpload } from '@platform/recording';
import type { AvEngine } from '@platform/av-engine';
import type { AppScene } from '@platform/av-engine/constants';
import { ClassPicture } from './class-picture';
import { ClassRoom } from './class-room';
import { getRecorderUser, type LessonIds } from './recorder-api';
import { settingsOf, type RecordingConfiguration } from './recording-settings';
import { shareRecordBridge as bridge } from './share-record-bridge';

/** A crash loses the last piece. */
const PIECE_MS = 1000;
/** VP9 sharpens a page that stands still, so that its small print can be read. VP8 can be recorded everywhere. */
const FORMATS = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus'];
const SOUND_BITRATE = 64_000;
/** Players can only seek to key frames. */
const KEY_FRAME_INTERVAL_MS = 5000;

/** Newer than the standard types. */
type Options = MediaRecorderOptions & { videoKeyFrameIntervalDuration?: number };

export interface RecordingOrder {
  lesson: LessonIds;
  /** Scene of the class's room. */
  liveType: AppScene;
  configuration: RecordingConfiguration;
  engine: AvEngine;
  /** The recording has failed, or another client's has taken its place. */
  onEnded(isReplaced: boolean): void;
}

/** Clips of which the server lacks pieces. */
let unfinished = 0;

function countUnfinished(change: 1 | -1): void {
  unfinished += change;
  bridge.recordingUpload(unfinished > 0);
}

/** One clip, from entering the room to the last uploaded piece. */
export class Recording {
  /** Initially true: the teacher may already share a screen. */
  private isShareFollowed = true;

  private constructor(
    private readonly room: ClassRoom,
    private readonly picture: ClassPicture,
    private readonly recorder: MediaRecorder,
  ) {
    room.onShare = () => this.choosePicture();
    this.choosePicture();
  }

  /** Resolves when the recorder runs. */
  static async start({
    lesson,
    liveType,
    configuration,
    engine,
    onEnded,
  }: RecordingOrder): Promise<Recording> {
    const user = await getRecorderUser(lesson);
    const settings = settingsOf(configuration);
    const picture = new ClassPicture(settings, (...wish) => bridge.getClassPicture(...wish));
    const room = new ClassRoom(engine, () => onEnded(true));
    try {
      await Promise.all([room.enter(user, liveType), picture.start()]);
    } catch (error) {
      room.leave();
      picture.stop();
      throw error;
    }

    const options: Options = {
      mimeType: FORMATS.find((format) => MediaRecorder.isTypeSupported(format)),
      videoBitsPerSecond: settings.videoBitrate,
      audioBitsPerSecond: SOUND_BITRATE,
      videoKeyFrameIntervalDuration: KEY_FRAME_INTERVAL_MS,
    };
    const recorder = new MediaRecorder(new MediaStream([picture.track, room.sound]), options);
    const upload = new ClipUpload({
      server: bridge.getServiceAddress('realTime'),
      channelId: user.channel_id,
      async account() {
        const { user_id, user_sign } = await getRecorderUser(lesson);
        return { userId: user_id, userSig: user_sign };
      },
      onRefused(message) {
        bridge.recordLog({ msg: 'upload refused', message }, 'error');
        onEnded(false);
      },
      onFull: (isFull) => bridge.sendToBigClassWindow('recordingSpace', isFull ? 'full' : 'free'),
    });
    recorder.ondataavailable = ({ data }) => upload.add(data);
    recorder.onerror = (event) => {
      bridge.recordLog({ msg: 'recorder failed', error: String((event as ErrorEvent).error) }, 'error');
      onEnded(false);
    };
    // After the last piece, also when the recorder fails.
    recorder.onstop = () => void upload.done().then(() => countUnfinished(-1));
    recorder.start(PIECE_MS);
    countUnfinished(1);
    return new Recording(room, picture, recorder);
  }

  /** False records the class window even while a screen is shared. */
  followShare(isFollowed: boolean): void {
    this.isShareFollowed = isFollowed;
    this.choosePicture();
  }

  muteTeacher(muted: boolean): void {
    this.room.muteTeacher(muted);
  }

  /** The last piece is still being uploaded when this returns. */
  stop(): void {
    if (this.recorder.state !== 'inactive') this.recorder.stop();
    this.room.leave();
    this.picture.stop();
  }

  private choosePicture(): void {
    this.picture.share(this.isShareFollowed ? this.room.sharedScreen : undefined);
  }
}
