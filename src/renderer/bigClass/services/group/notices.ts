import type { Flag } from '@common/records';

/** An administrator's changes to a running lesson. */
export interface LessonEdit {
  isUpdateStartTime?: boolean | Flag;
  /** Seconds. */
  beforeTime?: number;
  endTime?: number;
  isUpdatePlatformUser?: boolean | Flag;
  currentPlatformUser?: 0 | 1 | 2 | 3 | 4;
  stopTime?: string;
}

/** Events by which the back end tells the room what happened; by their `stateType`. */
export interface NoticeEvents {
  'user-leave-room': [notice: { userId: string }];
  /** A member's new total, and the change that it counts last. */
  'reward-stored': [notice: { userId: string; reward: number; changeId: string }];
  'handle-update-nickname': [notice: { lesson_user_id: string; new_nickname: string }];
  'handle-update-nickname-switch': [status: number];
  /** Extensions left. */
  'class-delay-tips': [delayTimes: number];
  /** In five minutes, without a question. */
  'class-ends-soon': [];
  'class-class-over': [];
  'get-scan-picture': [address: string];
  'admin-edit-lesson-info': [notice: LessonEdit];
  /** Ids of the members that must leave. */
  'admin-edit-assistant-info': [notice: { userIds: string[] }];
  'admin-edit-teacher-info': [notice: { teacher_ids: string[] }];
}

type Notice = Record<string, unknown>;
type Told = { [Name in keyof NoticeEvents]: [name: Name, ...values: NoticeEvents[Name]] }[keyof NoticeEvents];

const EVENTS: Record<string, (notice: Notice, ownRealId: string) => Told | undefined> = {
  is_online: (notice) => ['user-leave-room', notice as { userId: string }],
  reward: ({ userId, reward, changeId }) => [
    'reward-stored',
    { userId: String(userId), reward: Number(reward) || 0, changeId: String(changeId) },
  ],
  update_nickname: (notice) => [
    'handle-update-nickname',
    notice as { lesson_user_id: string; new_nickname: string },
  ],
  update_nickname_switch: (notice) => [
    'handle-update-nickname-switch',
    Number(notice.global_update_nickname_switch),
  ],
  delay_tips: (notice) => ['class-delay-tips', Number(notice.delayTimes)],
  ends_soon: () => ['class-ends-soon'],
  class_over: () => ['class-class-over'],
  scan_to_picture: ({ userId, pictureUrl }, ownRealId) =>
    userId === ownRealId && typeof pictureUrl === 'string' ? ['get-scan-picture', pictureUrl] : undefined,
  platform_user: (notice) => ['admin-edit-lesson-info', notice as LessonEdit],
  assistant_teacher: (notice) => ['admin-edit-assistant-info', notice as { userIds: string[] }],
  teacher: (notice) => ['admin-edit-teacher-info', notice as { teacher_ids: string[] }],
};

/** Undefined for notices that concern nobody here. */
export function readNotice(text: string, ownRealId: string): Told | undefined {
  try {
    const notice: Notice | null = JSON.parse(text);
    const type = String(notice?.stateType);
    return notice && Object.hasOwn(EVENTS, type) ? EVENTS[type]!(notice, ownRealId) : undefined;
  } catch {
    return undefined;
  }
}
