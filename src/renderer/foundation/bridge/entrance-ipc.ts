/*
 * Gives the entrance window its commands to the main process and its access to the stored login
 * and lesson. Commands go out through the inherited `send`, while login data and the chosen record
 * go to `LocalStore`, where another window can read them. The record has to be stored before its
 * room opens, as `createRenderes` passes on no lesson.
 */
import { createChannelOf, type PageName } from '@common/pages';
import type { LessonRecord, LiveRecord } from '@common/records';
import { LocalStore } from '../settings/local-store';
import { BridgeBase } from './bridge-base';

export class EntranceIpc extends BridgeBase {
  /** Opens a room; the entrance hides once the new window shows. */
  createRenderes(name: PageName): void {
    this.send(createChannelOf(name), 'entrance');
  }

  setLoginData(role: number | undefined, token: string, avatar: string, unionid: string): void {
    LocalStore.setData({ role, token, avatar, unionid });
  }

  getLoginData() {
    return LocalStore.getData('token', 'role', 'unionid');
  }

  getUnionid(): string | undefined {
    return LocalStore.getSingleData('unionid');
  }

  /**
   * `role` stays stored, so `getLoginData` can still return one after this.
   */
  clearLoginData(): void {
    LocalStore.clearData('token', 'avatar', 'real_user_id', 'unionid');
  }

  setClientRole(role: number): void {
    LocalStore.setData({ role });
  }

  /** Stores the chosen lesson or live for its room window. */
  setLessonData(kind: 'bigClass', lesson: LessonRecord): void;
  setLessonData(kind: 'publicClass', live: LiveRecord): void;
  /**
   * The overloads tie each kind to its record, which is what the cast below relies on. A live also
   * leaves its user's id and a flag such as `u_7_1700000000000`, made of that id and the time in
   * milliseconds.
   */
  setLessonData(kind: 'bigClass' | 'publicClass', record: LessonRecord | LiveRecord): void {
    if (kind === 'bigClass') {
      LocalStore.setData({ bigClass: JSON.stringify(record) });
      return;
    }
    const { user_id } = record as LiveRecord;
    LocalStore.setData({
      publicClass: JSON.stringify(record),
      real_user_id: user_id,
      liveStreamFlag: `${user_id}_${Date.now()}`,
    });
  }

  checkForUpdate(feed: string): void {
    this.send('checkForUpdate', feed);
  }

  closeClient(): void {
    this.send('closeClient');
  }

  resizeWindow(size: 'big' | 'normal'): void {
    this.send('resizeWindow', 'entrance', size);
  }

  openDebugMenu(): void {
    this.send('openDebugMenu');
  }
}

export const entranceIpc = new EntranceIpc();
