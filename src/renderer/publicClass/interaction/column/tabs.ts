/*
 * Builds the entries of the menus that narrow down the chat, the students and the questions. Each
 * call makes its list anew from the store and the room as they are then, and translates at that
 * moment. A list that is kept therefore shows neither a later change of the room nor of the
 * language.
 */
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

/**
 * Without a title of its own, the key of the label serves for both.
 */
const choice = (value: number, label: TextKey, title = label): Choice => ({
  value,
  label: t(label),
  title: t(title),
});

/** Enterprise lives, and some others, show only who is muted. */
const hasOnlineList = () => !usePublicClassStore().isDaviv && useRoomModule().roomInfo.is_online_on === 1;

export function chatChoices(): Choice[] {
  const { isDaviv } = usePublicClassStore();
  // Labels follow this value, titles follow `isDaviv` alone. With `isDaviv` false and
  // `is_online_on` 0, the teachers' entry has the label `l_host` and the title `l_tutorsChat`.
  const hasHost = !hasOnlineList();
  return [
    choice(ChatFilters.all, 'l_allChat', 'l_discuss'),
    choice(ChatFilters.teachers, hasHost ? 'l_host' : 'l_tutorsChat', isDaviv ? 'l_host' : 'l_tutorsChat'),
    choice(
      ChatFilters.viewers,
      hasHost ? 'l_audient' : 'l_studentsChat',
      isDaviv ? 'l_audient' : 'l_studentContent',
    ),
  ];
}

export function studentChoices(): Choice[] {
  if (hasOnlineList()) {
    return [choice(StudentKinds.online, 'l_onlineStudents'), choice(StudentKinds.muted, 'c_mute')];
  }
  // Without the online list, `StudentKinds.online` is no choice at all.
  return [choice(StudentKinds.muted, usePublicClassStore().isDaviv ? 'l_mute' : 'l_FOR')];
}

export const questionChoices = (): Choice[] => [
  choice(QuestionKinds.all, 'l_allQ', 'l_QA'),
  choice(QuestionKinds.open, 'l_notAnswered'),
  choice(QuestionKinds.answered, 'l_answered'),
];
