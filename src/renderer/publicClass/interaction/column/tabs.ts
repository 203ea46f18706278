import { t, type TextKey } from '@foundation/language';
import { usePublicClassStore, useRoomModule } from '../../store';
import { ChatFilters } from '../chat/chat-store';
import { QuestionKinds } from '../questions/use-questions';

/** Values of the room's `messageTabIndex`. */
export const Tabs = { chat: 0, questions: 1, students: 2 } as const;

export const StudentKinds = { online: 1, muted: 2 } as const;
export type StudentKind = (typeof StudentKinds)[keyof typeof StudentKinds];

export interface Choice {
  value: number;
  /** In the menu, and on the tab once it is chosen. */
  label: string;
  title: string;
}

const choice = (value: number, label: TextKey, title = label): Choice => ({
  value,
  label: t(label),
  title: t(title),
});

export function chatChoices(): Choice[] {
  const { isDaviv } = usePublicClassStore();
  const isPlain = !isDaviv && Number(useRoomModule().roomInfo.is_online_on);
  return [
    choice(ChatFilters.all, 'l_allChat', 'l_discuss'),
    choice(ChatFilters.teachers, isPlain ? 'l_tutorsChat' : 'l_host'),
    choice(ChatFilters.viewers, isPlain ? 'l_studentsChat' : 'l_audient'),
  ];
}

/** Enterprise lives, and those without a list of viewers, show only who is muted. */
export function studentChoices(): Choice[] {
  const hasOnline = !usePublicClassStore().isDaviv && Number(useRoomModule().roomInfo.is_online_on) === 1;
  const muted = choice(StudentKinds.muted, 'l_muted');
  return hasOnline ? [choice(StudentKinds.online, 'l_onlineStudents'), muted] : [muted];
}

export const questionChoices = (): Choice[] => [
  choice(QuestionKinds.all, 'l_allQ', 'l_QA'),
  choice(QuestionKinds.open, 'l_notAnswered'),
  choice(QuestionKinds.answered, 'l_answered'),
];
