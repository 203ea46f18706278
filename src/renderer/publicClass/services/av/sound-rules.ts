import { ref, watch, watchEffect } from 'vue';
import type { AvEngine } from '@platform/av-engine';
import { isOwn, useMulTeachersModule, useRoomModule, useStatusBarModule } from '../../store';

const LINKED = 3;
const STUDENT = 2;

/** Who is heard: the one place that derives it from the stage and from who has switched his microphone on. */
export class SoundRules {
  /** The device test needs the own sound whoever hears it. */
  private readonly isTested = ref(false);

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
    return useMulTeachersModule().onStage || this.isTested.value;
  }

  test(isRunning: boolean): void {
    this.isTested.value = isRunning;
  }

  private hear(): void {
    const teachers = useMulTeachersModule();
    const { isRoundTable, roomInfo } = useRoomModule();
    const others = (userId: string) => !isOwn(userId);
    // One presents: who looks on hears the live by its stream, if at all.
    if (!isRoundTable && teachers.getOnlineUsers.length >= 2) {
      for (const { user_id } of teachers.getOnlineUsers) {
        if (others(user_id)) this.engine.muteRemoteAudio(user_id, true);
      }
      return;
    }
    for (const user of teachers.getConnectedUsers) {
      const { user_id, mic_on, on_stage, role_type, connect_state } = user;
      if (!others(user_id)) continue;
      const isThere =
        Number(role_type) === STUDENT ? Number(connect_state) === LINKED : Number(on_stage) === 1;
      const isAlwaysHeard =
        user_id === roomInfo.round_table_main_user_id || user_id === teachers.getScreenSharingUser?.user_id;
      this.engine.muteRemoteAudio(user_id, !isAlwaysHeard && !(isThere && Number(mic_on) === 1));
    }
  }
}
