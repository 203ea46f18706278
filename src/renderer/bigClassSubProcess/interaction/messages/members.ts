import { useClassGlobalModule, useUsersModule, findMember, type Members } from '@classroom/store';

const ASSISTANT_MARK = 'la';
const TEACHER_MARK = 'lt';

export const isTeacherId = (userId: string): boolean =>
  Boolean(userId) && userId === useClassGlobalModule().teacher.user_id;
export const isAssistantId = (userId: string): boolean => userId.startsWith(ASSISTANT_MARK);
/** Whether the id is an assistant's or a teacher's, also one's who isn't the class's first. */
export const isStaffId = (userId: string): boolean =>
  isAssistantId(userId) || userId.startsWith(TEACHER_MARK);

export const isMutedId = (userId: string): boolean =>
  Boolean(findMember(useUsersModule().users as Members, userId)?.is_forbid_words);
