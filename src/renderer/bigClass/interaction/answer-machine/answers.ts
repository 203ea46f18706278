/*
 * Holds the fixed values and pure calculations that the question tools share, with no state of
 * their own. Options and answers are plain strings throughout: letters for a choice question, '1'
 * and '0' for true or false, turned into signs just for display. Picking, comparing, counting and
 * clock texts all work on copies, so lists handed in from the store stay unchanged.
 */
import type { DeepReadonly } from 'vue';
import type { AnswerQuestion, AnswerResponse } from '@classroom/store/business/answer-machine';
import { padTwo } from '@foundation/utilities/time';

export type ShownQuestion = DeepReadonly<AnswerQuestion>;
export type AnswerTab = 'statistics' | 'details';

export const CHOICE_QUESTION = 0;
export const JUDGE_QUESTION = 1;
export type QuestionType = typeof CHOICE_QUESTION | typeof JUDGE_QUESTION;

export const FIRST_LETTERS = ['A', 'B', 'C', 'D'];
export const JUDGE_ITEMS = ['1', '0'];
export const LETTER_LIMITS = { least: 2, most: 6 };

export const TIMES = [
  { label: '30s', value: 30 },
  { label: '60s', value: 60 },
  { label: '2min', value: 120 },
  { label: '5min', value: 300 },
];

/** Most students that the message to the room names: its size is limited. */
export const MOST_SENT_IDS = 200;

const SIGNS: Record<string, string> = { 1: '✓', 0: '✕' };

export const itemText = (questionType: number, item: string): string =>
  questionType === JUDGE_QUESTION ? (SIGNS[item] ?? '') : item;

export const answerText = ({ questionType, answer }: { questionType: number; answer: readonly string[] }) =>
  answer.map((item) => itemText(questionType, item)).join('');

/** A choice question has any number of answers, true or false has one. */
export function choose(questionType: number, chosen: readonly string[], item: string): string[] {
  // A new pick replaces the old one here; picking the chosen item again keeps it, while a choice
  // question would drop it.
  if (questionType === JUDGE_QUESTION) return [item];
  return chosen.includes(item) ? chosen.filter((one) => one !== item) : [...chosen, item];
}

/**
 * Order does not count but repeats do: ['B', 'A'] equals ['A', 'B'], while ['A', 'A'] differs from
 * ['A'].
 */
export const isSameAnswer = (one: readonly string[], other: readonly string[]): boolean =>
  one.toSorted().join() === other.toSorted().join();

/** Rounds up: "00:30" is shown until the first second has passed. */
export function clockText(milliseconds: number): string {
  // 29,001 ms give 30 and so "00:30"; a time that is already negative gives "00:00".
  const seconds = Math.ceil(Math.max(0, milliseconds) / 1000);
  return `${padTwo(Math.floor(seconds / 60))}:${padTwo(seconds % 60)}`;
}

export function statisticsOf(question: ShownQuestion, responses: readonly AnswerResponse[]) {
  const counts = new Map(question.answerItems.map((item) => [item, 0]));
  for (const item of responses.flatMap(({ answer }) => answer)) {
    const count = counts.get(item);
    // Items that are not among the question's options have no entry and are skipped.
    if (count !== undefined) counts.set(item, count + 1);
  }
  // Bars are measured against the most chosen item, so counts of 3 and 1 give 100 and 33 percent.
  // The 1 prevents a division by zero while nobody has answered.
  const most = Math.max(1, ...counts.values());
  // The list of ids may have been cut for sending, so the separate count goes first.
  const online = question.onLineUserCount ?? question.onLineUserIds.length;
  const right = responses.filter(({ answerIsRight }) => answerIsRight).length;
  return {
    bars: [...counts].map(([item, count]) => ({ item, count, percent: Math.round((100 * count) / most) })),
    // Students who have entered since then can answer, too.
    onlineCount: Math.max(online, responses.length),
    accuracy: responses.length > 0 ? Math.round((100 * right) / responses.length) : 0,
  };
}
