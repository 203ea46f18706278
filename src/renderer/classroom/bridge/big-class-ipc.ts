import type { CloseType } from '@common/channels';
import type { Placement } from '@common/geometry';
import { createChannelOf, type PageName, type SubWindowName } from '@common/pages';
import type { RecordingCommand, RecordingCommands } from '@common/recording-messages';
import type { Flag, LessonRecord } from '@common/records';
import { LocalStore } from '@foundation/settings/local-store';
import type { RelayedToast } from './class-page-messages';
import { BridgeBase } from '@foundation/bridge/bridge-base';

/** Echo cancellation of the big class: off or on, and how strong. */
export interface EchoCancellation {
  enable: 0 | 1;
  level: 30 | 60 | 100;
}

/** The lesson that was entered; the class adds what everybody is forbidden. */
export interface StoredLesson extends LessonRecord {
  global_forbid_microphone?: Flag;
  global_forbid_board?: Flag;
}

const CREATION_PATIENCE_MS = 5000;

export class BigClassIpc extends BridgeBase {
  private readonly creationTimers = new Map<SubWindowName, ReturnType<typeof setTimeout>>();

  createRenderes(name: PageName): void {
    this.send(createChannelOf(name), 'bigClass');
  }

  getLocale(): string {
    return this.request('getLocale');
  }

  getInitData() {
    return LocalStore.getData('role', 'avatar');
  }

  /** The course home stores it before it opens the window. */
  getLessonData(): StoredLesson {
    return LocalStore.getRecord<StoredLesson>('bigClass') ?? ({} as StoredLesson);
  }

  /** Merges the fields into the stored lesson and returns the whole. */
  setLessonData(fields: Partial<StoredLesson>): StoredLesson {
    const lesson = { ...this.getLessonData(), ...fields };
    LocalStore.setData({ bigClass: JSON.stringify(lesson) });
    return lesson;
  }

  getAECConfig(): EchoCancellation | null {
    return LocalStore.getRecord<EchoCancellation>('AECConfig') ?? null;
  }

  /** Takes the close guard away first: main would only ask the page again. */
  closeBigClass(type: CloseType = 'close'): void {
    this.changeBigClassCloseFlag(0);
    this.send('close', { name: 'bigClass', type });
  }

  /** 1: a close of the window is refused and the page is asked instead. */
  changeBigClassCloseFlag(flag: 0 | 1): void {
    LocalStore.setData({ isDisableCloseBigClass: flag });
  }

  saveRealUserId(id: string): void {
    LocalStore.setData({ real_user_id: id });
  }

  isOpenStudyLog(): boolean {
    return Boolean(this.getLocalConfig('isOpenStudyLog').isOpenStudyLog);
  }

  handleKickedOut(): void {
    this.send('kickedOutTip');
  }

  handleAssistantKickedOut(): void {
    this.send('updatedAssistantTip');
  }

  /** Logs when the sub-window hasn't reported itself by `subModuleCreated` in time. */
  createSubModule(name: SubWindowName, placement?: Placement): void {
    this.send(createChannelOf(name), placement);
    if (this.creationTimers.has(name)) return;
    const timer = setTimeout(() => {
      this.creationTimers.delete(name);
      this.consoleLog(`【窗口】创建失败----name:${name},msg:窗口超时创建`, 'info');
    }, CREATION_PATIENCE_MS);
    this.creationTimers.set(name, timer);
  }

  subModuleCreated(name: SubWindowName): void {
    clearTimeout(this.creationTimers.get(name));
    this.creationTimers.delete(name);
  }

  sendToStatusBarWindow(toast: RelayedToast): void {
    this.sendToTargetWindow('bigClassScreenShareStatusBar', 'on-toast', toast);
  }

  /** Discussion and members' list leave the page free as long as it is wanted. */
  makeRoom(isWanted: boolean): void {
    this.send('makeRoom', isWanted);
  }

  screenShareStart(): void {
    this.send('big-class-screen-share-start');
  }

  /** True while the user shares a whole screen and others may control it; without it `robot` does nothing. */
  allowRemoteControl(allowed: boolean): void {
    this.send('allowRemoteControl', allowed);
  }

  canBeControlled(): boolean {
    return this.request('canBeControlled');
  }

  /** Keeps the machine awake; the returned id ends it. */
  startPreventAppSuspension(kind = 'prevent-app-suspension'): number {
    return this.request('powerStart', kind);
  }

  stopPreventAppSuspension(id: number): void {
    this.request('powerStop', id);
  }

  private sendToShareRecordWindow(command: RecordingCommand): void {
    this.sendToWindowId(LocalStore.getSingleData('shareRecordWindowId'), 'shareRecord', command);
  }

  startShareRecord(liveType: number): void {
    this.sendToShareRecordWindow({ type: 'start', data: { liveType } });
  }

  stopShareRecord(): void {
    this.sendToShareRecordWindow({ type: 'stop', data: {} });
  }

  closeShareRecordMic(flag: Flag | boolean): void {
    this.sendToShareRecordWindow({ type: 'closeShareRecordMic', data: { flag } });
  }

  getMacAudioPlugin(): void {
    this.sendToShareRecordWindow({ type: 'getMacAudioPlugin', data: {} });
  }

  installMacAudio(): void {
    this.sendToShareRecordWindow({ type: 'installMacAudio', data: {} });
  }

  /** Members whose sound goes into the recording. */
  sendUserAudioAvailable(users: { uid: string; available: boolean }[]): void {
    this.sendToShareRecordWindow({ type: 'sendUserAudioAvailable', data: { users } });
  }

  setCurrentMicDevice(micId: string): void {
    this.sendToShareRecordWindow({ type: 'setCurrentMicDevice', data: { micId } });
  }

  /** The recording follows this window or screen; without one it follows the class window. */
  switchWindow(source: RecordingCommands['switchWindow'] = {}): void {
    this.sendToShareRecordWindow({ type: 'switchWindow', data: source });
  }
}

export const bigClassIpc = new BigClassIpc();
