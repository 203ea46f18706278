import type { Flag } from './records';

type NoData = Record<string, never>;

/** Orders of the class window to the page that records it: kind → data. */
export interface RecordingCommands {
  /** Whether the class's room is a call or a live scene; clouds want all its members to enter it alike. */
  start: { liveType: number };
  stop: NoData;
  destroy: NoData;
  closeShareRecordMic: { flag: Flag | boolean };
  setCurrentMicDevice: { micId: string };
  /** Members whose sound goes into the recording. */
  sendUserAudioAvailable: { users: { uid: string; available: boolean }[] };
  /** The screen or window that is shared; none of it: the class window. */
  switchWindow: { type?: number; sourceId?: string; sourceName?: string };
  getMacAudioPlugin: NoData;
  installMacAudio: NoData;
}

export type RecordingCommand = {
  [Kind in keyof RecordingCommands]: { type: Kind; data: RecordingCommands[Kind] };
}[keyof RecordingCommands];

/** Answers of the recording page: channel → kinds. */
export interface RecordingAnswers {
  shareRecord: 'startShareRecordSuccess' | 'startShareRecordFail';
  canUseShareRecord: 'startShareRecordSuccess' | 'canUseShareRecord';
  needToInstallShareRecordPlugin: 'macAudioExist' | 'macAudioInExist';
  recordingSpace: 'full' | 'free';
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
