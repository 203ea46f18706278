import { watch, watchEffect } from 'vue';
import { RoleTypes } from '@common/live-messages';
import type { AvEngine } from '@platform/av-engine';
import { isOwn, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';

/** Decides who is heard, from the stage and the switches of the microphones; nothing else does. */
export class SoundRules {
  /** What the engine was told last about each member. It remembers that, also while somebody is away. */
  private readonly muted = new Map<string, boolean>();

  constructor(
    private readonly engine: AvEngine,
    /** Opens the microphone, or closes it. */
    capture: (isOn: boolean) => void,
  ) {
    const teachers = useMulTeachersModule();
    const bar = useStatusBarModule();
    watch(() => this.isCaptured, capture);
    // "Muted" is volume 0: the stream goes on, so that speaking again has no gap.
    watchEffect(() => engine.setAudioCaptureVolume(this.isCaptured && bar.micOn ? 100 : 0));
    watch([() => teachers.getConnectedUsers, () => teachers.getOnlineUsers], () => this.hear());
  }

  get isCaptured(): boolean {
    return useMulTeachersModule().onStage;
  }

  private hear(): void {
    const { getOnlineUsers, getConnectedUsers, getScreenSharingUser } = useMulTeachersModule();
    const { isRoundTable, roomInfo } = useRoomModule();
    const mute = (userId: string, isMuted: boolean) => {
      if (isOwn(userId) || this.muted.get(userId) === isMuted) return;
      this.muted.set(userId, isMuted);
      this.engine.muteRemoteAudio(userId, isMuted);
    };
    const isAlwaysHeard = (userId: string) =>
      userId === roomInfo.round_table_main_user_id || userId === getScreenSharingUser?.user_id;
    // One presents: who looks on hears the live by its stream, if at all.
    const areTeachersHeard = isRoundTable || getOnlineUsers.length < 2;
    for (const { user_id, on_stage } of getOnlineUsers) {
      const isOnStage = on_stage === 1 || isAlwaysHeard(user_id);
      if (!areTeachersHeard || !isOnStage) mute(user_id, true);
    }
    for (const { user_id, mic_on, role_type } of getConnectedUsers) {
      if (!areTeachersHeard && role_type !== RoleTypes.student) continue;
      mute(user_id, !isAlwaysHeard(user_id) && mic_on !== 1);
    }
  }
}
