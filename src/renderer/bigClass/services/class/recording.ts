import { watch } from 'vue';
import type { Flag } from '@common/records';
import { bigClassIpc } from '@classroom/bridge';
import { useOperateAuthModule, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { leaveTrace } from '@foundation/http';
import { SystemInfo } from '@foundation/settings';
import { classCommands } from '../class-commands';
import type { UserService } from '../user-service';

/** Timeout for the recording window, which may have crashed. */
const ANSWER_MS = 20_000;
/** A recording that breaks off again and again is left to the user. */
const MOST_RESTARTS = 3;
const RESTART_SPAN_MS = 30_000;

export type RecordOutcome = 'startRecordSuccess' | 'startRecordFail' | 'startRecordFailNever';

interface Parts {
  local: boolean;
  cloud: boolean;
}

/** Records the class in the cloud and, where the shop has it, by the recording window of this client. */
export class Recording {
  /** The recording window may be used. */
  canUseShareRecord = false;
  private parts: Parts | undefined;
  private running: Promise<RecordOutcome | undefined> | undefined;
  private prepared: Promise<void> | undefined;
  private restarts: number[] = [];

  constructor(
    private readonly user: UserService,
    /** The recording window has stopped recording and could not go on. */
    private readonly onLost: () => void,
  ) {}

  /** Started here and not stopped. */
  get isRunning(): boolean {
    return Boolean(this.parts || this.running);
  }

  /** Asks once; a question that failed is repeated when the recording starts. */
  init(): Promise<void> {
    this.prepared ??= this.prepare().catch((error) => {
      this.prepared = undefined;
      throw error;
    });
    return this.prepared;
  }

  private async prepare(): Promise<void> {
    const { can_use_local_record: canUse } = await classCommands.canUseLocalRecord();
    if (!canUse || !this.user.isTeacherRole()) return;
    this.canUseShareRecord = true;
    bigClassIpc.registerIpcEvent('canUseShareRecord', ({ type }) => {
      if (type === 'startShareRecordSuccess') bigClassIpc.closeShareRecordMic(isOwnMicForbidden());
      else if (type === 'canUseShareRecord') void this.restartLocal();
    });
    watch(isOwnMicForbidden, (isForbidden) => bigClassIpc.closeShareRecordMic(isForbidden));
  }

  /** The recording window has come back after a crash, or its recording has broken off. */
  private async restartLocal(): Promise<void> {
    const { parts } = this;
    if (this.running) bigClassIpc.startShareRecord(this.user.getLiveType());
    if (this.running || !parts?.local) return;
    const now = performance.now();
    this.restarts = [...this.restarts.filter((at) => now - at < RESTART_SPAN_MS), now];
    const mayRestart = this.restarts.length <= MOST_RESTARTS;
    parts.local = false;
    const started = mayRestart && this.startLocal();
    const onPodium = useOperateAuthModule().getNewOnPlatformList;
    bigClassIpc.sendUserAudioAvailable(
      onPodium.map((one) => ({ uid: one.user_id, available: !one.is_forbid_microphone })),
    );
    parts.local = await started;
    if (!parts.local && this.parts === parts) this.onLost();
  }

  /** Undefined when this client doesn't record, or does so already. A second call repeats what has failed. */
  async start(method?: 'resume'): Promise<RecordOutcome | undefined> {
    const { is_open_assistant_start: mayStart } = usePersonalInfoModule().getUserInfo;
    if (!this.user.isTeacherRole() && mayStart !== 1) return undefined;
    if (this.parts?.local && this.parts.cloud) return undefined;
    if (this.running) return this.running;
    const running: Promise<RecordOutcome | undefined> = this.startParts(
      method,
      () => this.running !== running,
    ).finally(() => {
      if (this.running === running) this.running = undefined;
    });
    this.running = running;
    return running;
  }

  private async startParts(
    method: 'resume' | undefined,
    isStopped: () => boolean,
  ): Promise<RecordOutcome | undefined> {
    const before = this.parts;
    const [local, cloud] = await Promise.all([
      before?.local || this.startLocalIfUsed(isStopped),
      before?.cloud ||
        succeeds(method === 'resume' ? classCommands.resumeRecord() : classCommands.startRecord()),
    ]);
    if (isStopped()) return undefined;
    if (!before || (local && cloud)) this.parts = { local, cloud };
    if (local && cloud) return 'startRecordSuccess';
    return before ? 'startRecordFailNever' : 'startRecordFail';
  }

  /** True as well where the shop records in the cloud only. */
  private async startLocalIfUsed(isStopped: () => boolean): Promise<boolean> {
    await this.init().catch(leaveTrace);
    return !this.canUseShareRecord || (!isStopped() && this.startLocal());
  }

  private startLocal(): Promise<boolean> {
    return new Promise((resolve) => {
      const finish = (isRunning: boolean) => {
        clearTimeout(timer);
        stop();
        resolve(isRunning);
      };
      const timer = setTimeout(() => finish(false), ANSWER_MS);
      const stop = bigClassIpc.registerIpcEvent('shareRecord', ({ type }) => {
        if (type === 'startShareRecordSuccess') finish(true);
        else if (type === 'startShareRecordFail') finish(false);
      });
      bigClassIpc.startShareRecord(this.user.getLiveType());
    });
  }

  /** Only what this client records. */
  stopLocal(): void {
    this.parts = undefined;
    this.running = undefined;
    if (this.canUseShareRecord) bigClassIpc.stopShareRecord();
  }

  async stop(method?: 'pause'): Promise<void> {
    this.stopLocal();
    if (!this.user.isStaff()) return;
    await (method === 'pause' ? classCommands.pauseRecord() : classCommands.stopRecord());
  }

  /** macOS needs a plug-in to record the computer's own sound. */
  needsPlugin(): Promise<boolean> {
    const isNeeded = SystemInfo.isMac() && this.user.isTeacherRole() && this.canUseShareRecord;
    if (!isNeeded) return Promise.resolve(false);
    return new Promise((resolve) => {
      const finish = (isMissing: boolean) => {
        clearTimeout(timer);
        stop();
        resolve(isMissing);
      };
      const timer = setTimeout(() => finish(false), ANSWER_MS);
      const stop = bigClassIpc.registerIpcEvent('needToInstallShareRecordPlugin', ({ type }) =>
        finish(type === 'macAudioInExist'),
      );
      bigClassIpc.getMacAudioPlugin();
    });
  }

  installPlugin(): void {
    if (SystemInfo.isMac()) bigClassIpc.installMacAudio();
  }
}

function isOwnMicForbidden(): boolean {
  const own = findMember(useUsersModule().users, usePersonalInfoModule().getSelfUserId);
  return Boolean(own?.is_forbid_microphone satisfies Flag | undefined);
}

const succeeds = (request: Promise<unknown>) =>
  request.then(
    () => true,
    () => false,
  );
