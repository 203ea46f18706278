import type { Size } from '@common/geometry';
import type { LessonRecord } from '@common/records';
import { BridgeBase, type MessagesBetweenPages } from '@foundation/bridge';
import { LocalStore } from '@foundation/settings';

type ReplyChannel = 'canUseShareRecord' | 'shareRecord' | 'needToInstallShareRecordPlugin' | 'macAudio';

export class ShareRecordBridge extends BridgeBase {
  getLessonData(): Partial<LessonRecord> {
    return LocalStore.getRecord<LessonRecord>('bigClass') ?? {};
  }

  sendToBigClassWindow(channel: ReplyChannel, type: string, data: object = {}): void {
    const values: MessagesBetweenPages['macAudio'] = [{ type, data }];
    this.sendToTargetWindow('bigClass', channel, ...values);
  }

  /** Capture of the class window as JPEG; undefined when it has not changed, unless `evenUnchanged`. */
  getClassPicture(largest: Size, evenUnchanged: boolean): Uint8Array<ArrayBuffer> | undefined {
    return this.request('classPicture', largest, evenUnchanged);
  }

  recordLog(fields: object, level: 'info' | 'error' = 'info'): void {
    this.consoleLog(fields, level, 'record');
  }
}

export const shareRecordBridge = new ShareRecordBridge();
