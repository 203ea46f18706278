// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { openLive, type FakeIm } from '../../testing/open-live';
import { rowOf } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';
import { QuestionKinds, useQuestions, type QuestionKind } from './use-questions';

/**
 * The id becomes the minute, so ids are single digits and a higher one is later: '3' was asked at
 * 10:03.
 */
const question = (id: string, more: object = {}) => ({
  comment_id: id,
  content_type: 0,
  user_id: 'u',
  type: 1,
  is_show: 1,
  created_at: `2026-12-31 10:0${id}:00`,
  ...more,
});
/**
 * A teacher's reply to question `id`. It has no time, as its id would not make a valid one.
 */
const answerTo = (id: string) =>
  question(`answer to ${id}`, {
    type: 0,
    user_type: 1,
    src_user_id: 'u',
    src_comment_id: id,
    src_type: 1,
    created_at: undefined,
  });

let im: FakeIm;

async function open(kind: QuestionKind, finish = true) {
  const page = () => ({ questions: [question('1'), question('3')], finish });
  const live = openLive({ answers: { '/_alive/client/get_questions': page } });
  im = live.im;
  const view = live.enter(() => useQuestions(ref(kind)));
  await vi.waitFor(() => expect(view.isLoaded.value).toBe(true));
  // Reads the rows anew at each call, so one function serves before and after a message.
  return () => view.rows.map(({ id }) => id);
}

test.each([
  ['all', QuestionKinds.all, ['3', '4', 'answer to 1']],
  ['open', QuestionKinds.open, ['3', '4']],
  ['answered', QuestionKinds.answered, ['1', '3', 'answer to 1']],
])('a new question and an answer in the list of %s ones', async (_name, kind, expected) => {
  const ids = await open(kind);
  const byViewer = { ...answerTo('3'), user_type: 0 };
  // By a clock that is late.
  const asked = question('4', { created_at: '2026-12-31 09:00:00' });
  // The answer to 1 is heard twice but may stand in the list once. The viewer's reply to 3 must
  // not count as an answer, so 3 stays among the open ones.
  im.hear('get_content_msg', [asked, answerTo('1'), answerTo('1'), byViewer]);
  expect(ids()).toEqual(expected);
});

test('a page of the last list that comes late is none of the new one', async () => {
  let answerLate = (_page: object) => {};
  // Keys are the type and, for a further page, the id of a row already held: '0 1' is the page
  // after question 1. A first page has an empty id, which `trim` takes away.
  const answers: Record<string, () => object> = {
    '0': () => ({ questions: [question('1')] }),
    '0 1': () => new Promise<object>((resolve) => (answerLate = resolve)),
    '1': () => ({ questions: [question('2')] }),
    '1 2': () => ({ questions: [question('5')], finish: true }),
  };
  const live = openLive({
    answers: {
      '/_alive/client/get_questions': (fields) =>
        answers[`${fields['buz_data[type]']} ${fields['buz_data[comment_id]']}`.trim()]!(),
    },
  });
  const kind = ref<QuestionKind>(QuestionKinds.all);
  const view = live.enter(() => useQuestions(kind));
  await vi.waitFor(() => expect(view.rows).toHaveLength(1));
  // Stays pending until `answerLate` is called, by which time the other kind is chosen.
  const old = view.next.load();
  kind.value = QuestionKinds.open;
  await vi.waitFor(() => expect(view.rows[0]?.id).toBe('2'));
  answerLate({ questions: [question('3', { type: 2 })], finish: true });
  await old;
  // The late page said `finish`; taking that over would end the new list before question 5 is
  // loaded.
  expect(view.isComplete.value).toBe(false);
  await view.next.load();
  expect(view.rows.map(({ id }) => id)).toEqual(['2', '5']);
});

test('a message that becomes a question stands at its time; later ones wait for their page', async () => {
  const ids = await open(QuestionKinds.open, false);
  // The update names only an id and a type, so the messages themselves must already be in the chat
  // store.
  useChatStore().add(['2', '5'].map((id) => rowOf(question(id, { type: 0 }), true)!));
  for (const comment_id of ['2', '5']) im.hear('update_msg_type', { comment_id, type: 1 });
  // Question 2, from 10:02, fits between the loaded 1 and 3. Question 5 lies beyond the last
  // loaded row while more pages are to come, so it is left to them.
  expect(ids()).toEqual(['1', '2', '3']);
  // Both ways out of the list: 2 turns back into a plain message, and 3 is withdrawn by its
  // writer.
  im.hear('update_msg_type', { comment_id: '2', type: 0 });
  im.hear('cancel_mine_msg', { user_id: 'u', comment_id: '3' });
  expect(ids()).toEqual(['1']);
});

test.each(['txIm-enter-room', 'gateway_back'] as const)(
  'missed questions come after a break: %s',
  async (back) => {
    const questions = [question('1')];
    const live = openLive({
      answers: { '/_alive/client/get_questions': () => ({ questions, finish: true }) },
    });
    const view = live.enter(() => useQuestions(ref(QuestionKinds.open)));
    await vi.waitFor(() => expect(view.rows).toHaveLength(1));
    // The answer hands out this same array, so the next request brings both questions. No message
    // announces the second, which leaves a reload as its only way in.
    questions.push(question('2'));
    live.im.hear(back);
    await vi.waitFor(() => expect(view.rows).toHaveLength(2));
  },
);
