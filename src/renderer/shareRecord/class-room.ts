import { openCloud } from '@foundation/cloud';
import type { BridgeBase } from '@foundation/bridge';
import type { AvEngine } from '@platform/av-engine';
import { RoleType, VideoStreamType, type AppScene } from '@platform/av-engine/constants';
import { borrowBoardSound } from '@platform/recording';
import type { RecorderUser } from './recorder-api';

const ENTRY_MS = 15_000;
const LEFT_BY_ITSELF = 0;

const isTeacher = (userId: string) => userId.includes('lt_');

export async function createEngine(bridge: BridgeBase): Promise<AvEngine> {
  const platform = await openCloud(bridge).createAvPlatform();
  await platform.prepare();
  const engine = platform.createEngine();
  // The class window already plays the remote audio.
  engine.setAudioPlayoutVolume(0);
  return engine;
}

/**
 * Joins the class's audio/video room without publishing, to record all voices and the teacher's shared screen. The
 * whiteboard's sound comes from the class window.
 */
export class ClassRoom {
  /** Called when `sharedScreen` has changed. */
  onShare = () => {};
  private readonly context = new AudioContext();
  private readonly mix = this.context.createMediaStreamDestination();
  /** Prevents clipping when many people speak. */
  private readonly limiter = this.context.createDynamicsCompressor();
  /** By user id, and the players of the whiteboard by ids of their own. */
  private readonly voices = new Map<string, MediaStreamAudioSourceNode>();
  private readonly screen = document.createElement('div');
  private readonly teachers = new Set<string>();
  private isTeacherMuted = false;
  private sharer = '';
  private stopListening: (() => void)[] = [];

  constructor(
    private readonly engine: AvEngine,
    /** Called when the server has removed this user, for example because another recorder has entered. */
    private readonly onRemoved: () => void,
  ) {
    // The engine requests the shared screen in the size of its view.
    this.screen.style.cssText = 'width: 1280px; height: 720px';
    document.body.append(this.screen);
    this.limiter.connect(this.mix);
  }

  get sound(): MediaStreamTrack {
    return this.mix.stream.getAudioTracks()[0]!;
  }

  /** Only the teacher's; screens of students are visible in the class window. */
  get sharedScreen(): MediaStreamTrack | undefined {
    return this.sharer ? this.engine.getRemoteTrack(this.sharer, 'sub') : undefined;
  }

  async enter(user: RecorderUser, scene: AppScene): Promise<void> {
    const { engine } = this;
    this.listen('onUserAudioAvailable', (userId, available) => {
      if (!available) this.silence(userId);
    });
    this.listen('onFirstAudioFrame', (userId) => this.hear(userId));
    this.listen('onRemoteUserEnterRoom', (userId) => this.notice(userId));
    this.listen('onUserSubStreamAvailable', (userId, available) =>
      this.shareChanged(userId, available === 1),
    );
    this.listen('onFirstVideoFrame', () => this.onShare());
    await this.context.resume();
    this.stopListening.push(
      borrowBoardSound(
        (id, track) => this.mixIn(id, track),
        (id) => this.silence(id),
      ),
    );
    const entered = new Promise<number>((resolve) => {
      this.listen('onEnterRoom', resolve);
      setTimeout(resolve, ENTRY_MS, 0);
    });
    engine.setDefaultStreamRecvMode(true, false);
    engine.enterRoom(
      {
        sdkAppId: Number(user.sdk_app_id),
        roomId: Number(user.room_id),
        userId: user.user_id,
        userSig: user.user_sign,
        role: RoleType.TRTCRoleAnchor,
      },
      scene,
    );
    const result = await entered;
    if (result <= 0) throw new Error(`The class's room cannot be entered: ${result}`);
    this.listen('onExitRoom', (reason) => {
      if (reason !== LEFT_BY_ITSELF) this.onRemoved();
    });
  }

  muteTeacher(muted: boolean): void {
    this.isTeacherMuted = muted;
    for (const userId of this.teachers) this.engine.muteRemoteAudio(userId, muted);
  }

  leave(): void {
    this.stopListening.forEach((stop) => stop());
    if (this.sharer) this.engine.stopRemoteView(this.sharer, VideoStreamType.TRTCVideoStreamTypeSub);
    this.engine.exitRoom();
    this.screen.remove();
    void this.context.close();
  }

  private listen: AvEngine['on'] = (name, listener) => {
    this.engine.on(name, listener);
    this.stopListening.push(() => this.engine.off(name, listener));
  };

  private notice(userId: string): void {
    if (!isTeacher(userId)) return;
    this.teachers.add(userId);
    // The engine remembers who was muted in an earlier recording.
    this.engine.muteRemoteAudio(userId, this.isTeacherMuted);
  }

  private hear(userId: string): void {
    const track = this.engine.getRemoteTrack(userId, 'audio');
    this.silence(userId);
    if (track) this.mixIn(userId, track);
  }

  private mixIn(id: string, track: MediaStreamTrack): void {
    const voice = this.context.createMediaStreamSource(new MediaStream([track]));
    voice.connect(this.limiter);
    this.voices.set(id, voice);
  }

  private silence(id: string): void {
    this.voices.get(id)?.disconnect();
    this.voices.delete(id);
  }

  private shareChanged(userId: string, isSharing: boolean): void {
    if (!isTeacher(userId)) return;
    const type = VideoStreamType.TRTCVideoStreamTypeSub;
    if (isSharing) {
      this.sharer = userId;
      this.engine.startRemoteView(userId, this.screen, type);
    } else if (this.sharer === userId) {
      this.sharer = '';
      this.engine.stopRemoteView(userId, type);
      this.onShare();
    }
  }
}
