import type { Size } from '@common/geometry';
import type { LessonRecord } from '@common/records';
import type { RecordingAnswer, RecordingAnswers } from '@common/recording-messages';
import { BridgeBase, type ReceivedMessages } from '@foundation/bridge';
import { LocalStore } from '@foundation/settings';

class ShareRecordBridge extends BridgeBase {
  getLessonData(): Partial<LessonRecord> {
    return LocalStore.getRecord<LessonRecord>('bigClass') ?? {};
  }

  sendToBigClassWindow<Channel extends keyof RecordingAnswers>(
    channel: Channel,
    type: RecordingAnswers[Channel],
  ): void {
    const values: [RecordingAnswer<Channel>] = [{ type, data: {} }];
    this.sendToTargetWindow('bigClass', channel, ...(values as unknown as ReceivedMessages[Channel]));
  }

  /** Capture of the class window as JPEG; undefined when it has not changed, unless `evenUnchanged`. */
  getClassPicture(largest: Size, evenUnchanged: boolean): Uint8Array<ArrayBuffer> | undefined {
    return this.request('classPicture', largest, evenUnchanged);
  }

  /** The client ends only when the server has the whole recording. */
  recordingUpload(isRunning: boolean): void {
    this.send('recordingUpload', isRunning);
  }

  recordLog(fields: object, level: 'info' | 'error' = 'info'): void {
    this.consoleLog(fields, level, 'record');
  }
}

export const shareRecordBridge = new ShareRecordBridge();
