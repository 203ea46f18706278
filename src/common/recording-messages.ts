import type { Flag } from './records';

type NoData = Record<string, never>;

/** What the class window orders of the page that records it: kind → data. */
export interface RecordingCommands {
  /** Whether the class's room is a call or a live scene; clouds want all its members to enter it alike. */
  start: { liveType: number };
  stop: NoData;
  destroy: NoData;
  closeShareRecordMic: { flag: Flag | boolean };
  setCurrentMicDevice: { micId: string };
  /** Whose sound goes into the recording. */
  sendUserAudioAvailable: { users: { uid: string; available: boolean }[] };
  /** The screen or window that is shared; none of it: the class window. */
  switchWindow: { type?: number; sourceId?: string; sourceName?: string };
  getMacAudioPlugin: NoData;
  installMacAudio: NoData;
}

export type RecordingCommand = {
  [Kind in keyof RecordingCommands]: { type: Kind; data: RecordingCommands[Kind] };
}[keyof RecordingCommands];

/** What the recording page answers: channel → kinds. */
export interface RecordingAnswers {
  shareRecord: 'startShareRecordSuccess' | 'startShareRecordFail';
  canUseShareRecord: 'startShareRecordSuccess' | 'canUseShareRecord';
  needToInstallShareRecordPlugin: 'macAudioExist' | 'macAudioInExist';
  macAudio:
    | 'installMacAudioSuccess'
    | 'openMacAudioFail'
    | 'installMacAudioWithoutPermission'
    | 'installMacAudioFail';
}

export interface RecordingAnswer<Channel extends keyof RecordingAnswers> {
  type: RecordingAnswers[Channel];
  data: NoData;
}
