/*
 * Connects the staff of a class through one kind of custom message. Incoming messages are handed
 * to the reaction named after their action, if there is one and the user is staff; tellStaff sends
 * in the same form. Small lookups for members and the teacher's presence complete it.
 */
import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, type ClassMessages } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import type { MemberRecord } from '@common/records';
import { useClassroom } from '../../page';

/** Questions that another's class action answers. */
export const CLASS_QUESTION = 'close-after-class';

type ClassAction = ClassMessages[typeof Kinds.NOTIFICATION_TEACHER_MSG];
/**
 * Each reaction receives the data of its own action, and callers name just the actions they care
 * about.
 */
type Reactions = {
  [Name in ClassAction['action']]?: (data: Extract<ClassAction, { action: Name }>, senderId: string) => void;
};

/** Messages between teachers and assistants about the class's begin, end and extension. */
export function useColleagues(reactions: Reactions) {
  const { quorvoMsg, user } = useClassroom().services;
  const memberOf = (userId: string) => findMember(useUsersModule().users, userId);

  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.NOTIFICATION_TEACHER_MSG}`, ({ data, userId }) => {
      // The cast is needed because TypeScript cannot tie the looked-up function to the action of
      // this very message.
      const react = reactions[data.action] as ((data: ClassAction, senderId: string) => void) | undefined;
      if (user.isStaff()) react?.(data, userId);
    }),
  );

  return {
    memberOf,
    /** The list may not be there yet. */
    ownMember(): Readonly<MemberRecord> {
      const self = usePersonalInfoModule();
      return memberOf(self.getSelfUserId) ?? (self.getUserInfo as MemberRecord);
    },
    tellStaff: (data: ClassAction) => quorvoMsg.sentCustomMsg({ type: Kinds.NOTIFICATION_TEACHER_MSG, data }),
    // A teacher counts as present for himself, without a look at the store.
    isTeacherOnline: () => user.isTeacherRole() || Boolean(useClassGlobalModule().getNewTeacher?.is_online),
  };
}
