// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { SendRequest } from '@classroom/chat';
import { useStudentModule } from '@classroom/store';
import { HttpFailure } from '@foundation/http';
import { openClass, OWN_ID } from '../../testing/open-class';
import { useMessageSends } from './use-message-sends';

/**
 * The tests use code 1 for a check that says no and -11 for one that got no answer; the two lead
 * to different answers to the writer.
 */
const refused = (code: number) => new HttpFailure({ url: '', msg: 'No', code });

function enterChat(
  log: Partial<Record<'checkStudentSpeak' | 'sensitiveFilter', () => Promise<unknown>>> = {},
) {
  // Counts up for text and custom messages alike, so a message created anew would show a different
  // `realId` from the one before.
  let lastId = 0;
  const createTextMsg = (content: string) => {
    const realId = String(++lastId);
    const qvMsg = { id: `a-b-${realId}`, realId, userId: OWN_ID, type: 1, content };
    return { qvMsg, txMsg: {}, sendConut: 0 };
  };
  const quorvoMsg = {
    createTextMsg,
    // Takes its ids from a text message, then puts one payload object into both records.
    createCustomMsg({ type, data }: { type: number; data: object }) {
      const { qvMsg, ...message } = createTextMsg('');
      const payload = { data: JSON.stringify(data) };
      return { ...message, qvMsg: { ...qvMsg, type, payload }, txMsg: { payload } };
    },
    sentTextMsgUsingMessage: vi.fn(),
    sentCustomMsgUsingMessage: vi.fn(),
  };
  const message = {
    checkStudentSpeak: () => Promise.resolve(),
    sensitiveFilter: () => Promise.resolve(),
    saveMessage: vi.fn(() => Promise.resolve()),
    ...log,
  };
  const { services, shell, enter } = openClass({
    role: 1,
    services: { quorvoMsg, message },
    shell: { settings: { currentWindowIds: { bigClassInteraction: 9 } } },
  });
  // What the window with id 9 was told, each as channel and values, such as `['afterSubmitted',
  // 1]`.
  const answers = () =>
    shell.sent.filter(({ to }) => to === 9).map(({ channel, values }) => [channel, ...values]);
  return { ...enter(useMessageSends), quorvoMsg: services.quorvoMsg, message, answers };
}

/**
 * Has no mention, quote or picture, so it goes out as a plain text message. The deadline lies five
 * seconds ahead to outlast the checks.
 */
const draft = (fields: Partial<SendRequest> = {}): SendRequest => ({
  allContent: [{ type: 100, content: 'Hello', name: '' }],
  pureTextContent: 'Hello',
  atUserList: [],
  sendId: 1,
  deadline: Date.now() + 5000,
  ...fields,
});

test('a message that could not go out is sent again as the same one, and once', async () => {
  const { send, resend, quorvoMsg, message, answers } = enterChat();
  const chat = useStudentModule();
  await send(draft());
  expect(answers()).toEqual([['afterSubmitted', 1]]);
  const [line] = chat.discussMsgList;
  // Failure is reported by an event, not by the call that sends; it sets the line to state 1 and
  // leaves the message ready for another try.
  quorvoMsg.emit('sendTextFail', line);
  expect(chat.discussMsgList[0]!.state).toBe(1);

  await resend({ ...line! } as never);
  const sent = quorvoMsg.sentTextMsgUsingMessage.mock.calls;
  expect(sent).toHaveLength(2);
  // Identity matters here, not equality: a rebuilt message would have a new `realId`.
  expect(sent[1]![0]).toBe(sent[0]![0]);
  quorvoMsg.emit('sendTextSuccess', line);
  // The second press of a double click.
  await resend({ ...line! } as never);
  // The success event has set the state to 2, so `resend` returns before it sends anything.
  expect(sent).toHaveLength(2);
  expect(chat.discussMsgList.map(({ state }) => state)).toEqual([2]);
  expect(message.saveMessage).toHaveBeenCalledOnce();
});

test.each([
  ['forbidden words', { sensitiveFilter: () => Promise.reject(refused(1)) }, 'sensitiveWord'],
  ['a check without an answer', { sensitiveFilter: () => Promise.reject(refused(-11)) }, 'failed'],
  ['a muted student', { checkStudentSpeak: () => Promise.reject(refused(1)) }, 'notAllowed'],
])('%s: nothing goes out, and the writer learns why', async (_what, log, type) => {
  const { send, quorvoMsg, answers } = enterChat(log);
  await send(draft());
  expect(quorvoMsg.sentTextMsgUsingMessage).not.toHaveBeenCalled();
  // The answer may hold more fields: forbidden words also bring back the content.
  expect(answers()).toMatchObject([['sendMsgFail', { sendId: 1, type }]]);
});

test('whoever was muted meanwhile cannot send a failed message again', async () => {
  const checkStudentSpeak = vi.fn(() => Promise.resolve());
  const { send, resend, quorvoMsg } = enterChat({ checkStudentSpeak });
  await send(draft());
  const [line] = useStudentModule().discussMsgList;
  quorvoMsg.emit('sendTextFail', line);
  // The first check has passed already, so only the one made by `resend` is refused.
  checkStudentSpeak.mockRejectedValue(refused(1));
  await resend({ ...line! } as never);
  expect(quorvoMsg.sentTextMsgUsingMessage).toHaveBeenCalledOnce();
  expect(useStudentModule().discussMsgList[0]!.state).toBe(1);
});

test('a large picture can be quoted, a long text cannot', async () => {
  // The upload goes on.
  const measure = vi.fn(() => new Promise(() => {}));
  vi.stubGlobal('createImageBitmap', measure);
  const { send, answers } = enterChat();
  const quoteOf = (type: number, content: string) => ({
    ...{ srcId: 'a-b-9', srcUserId: 'lu_1', srcUserName: 'Li' },
    srcContent: JSON.stringify([{ type, content, name: '' }]),
  });
  // Both quotes hold 50,000 characters and differ only in kind: 101 is a picture and passes, 100
  // is a text and is refused.
  await send(draft({ quote: quoteOf(101, `data:image/png;base64,${'A'.repeat(50_000)}`) }));
  await send(draft({ quote: quoteOf(100, 'A'.repeat(50_000)), sendId: 2 }));
  expect(answers()).toMatchObject([
    ['afterSubmitted', 1],
    ['sendMsgFail', { sendId: 2, type: 'tooLong' }],
  ]);
  // Until then the upload needs the page, which goes with the test.
  await vi.waitFor(() => expect(measure).toHaveBeenCalled(), 10_000);
});

test('a text that its writer has back does not go out late', async () => {
  const { send, quorvoMsg } = enterChat();
  // One millisecond too late is enough, although both checks pass.
  await send(draft({ deadline: Date.now() - 1 }));
  expect(quorvoMsg.sentTextMsgUsingMessage).not.toHaveBeenCalled();
});
