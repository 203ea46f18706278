// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { BlockedText, type ChatMessage } from '../../services/chat/records';
import { openLive, OWN_ID } from '../../testing/open-live';
import { rowOf } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';
import { DraftPictures } from './draft-pictures';
import { storedDraft } from './draft-store';
import { partsOfMarkup } from './markup-parts';
import { Outbox } from './outbox';
import { refusalOf, segmentsOf } from './segments';
import { useComposer } from './use-composer';

const text = (words: string) => ({ kind: 'text', text: words }) as const;
const picture = (address = 'blob:a') => ({ kind: 'picture', address, name: '' }) as const;
/**
 * Gives no reason for a refusal by itself, so each case below changes just the field it is about.
 */
const plain = { isOnline: true, isQuestion: false, isReply: false, needsReply: false };

test.each([
  ['an empty field', [], plain, 'l_enterMessageSend'],
  ['blanks alone', [text(' \n')], plain, 'l_enterMessageSend'],
  ['500 letters', [text('a'.repeat(500)), picture()], plain, undefined],
  ['501 letters', [text('a'.repeat(501))], plain, 'l_send_text_max_500'],
  ['six pictures', Array.from({ length: 6 }, () => picture()), plain, 'l_send_pic_max_5'],
  ['a text without a network', [text('a')], { ...plain, isOnline: false }, 'l_networkErrorTextFail'],
  ['an answer to nothing', [text('a')], { ...plain, needsReply: true }, 'l_selectReply'],
  ['a picture as an answer', [picture()], { ...plain, isReply: true }, 'l_use_img_replay'],
  ['a question with a picture', [text('a'), picture()], { ...plain, isQuestion: true }, 'l_use_img_ask'],
])('%s', (_what, parts, purpose, refusal) => {
  // The parts go through `segmentsOf` first, so blanks alone are trimmed to nothing and count as
  // an empty field. The limits themselves still pass: 500 letters do, 501 don't.
  expect(refusalOf(segmentsOf(parts), purpose)).toBe(refusal);
});

test('pasted markup keeps its words and pictures, and nothing else', () => {
  // Each piece tries one rule: silent elements, words within a line, blocks inside blocks, a web
  // picture, a file of this computer, and an address that is neither, which leaves its `alt`.
  const markup = `<style>p{}</style>
    <p onclick="x()">one <b>two</b></p>
    <div><p>three</p></div>four<img src="https://a.example/1.png">
    <img src="file:///c:/secret.png" alt="five"><script>six()</script><img src="javascript:seven()" alt="eight">`;
  // 'three' and 'four' stay in one text, since no picture stands between them, and the two nested
  // blocks end in a single line end. The local picture keeps no address, and its 'five' is
  // dropped.
  expect(partsOfMarkup(markup)).toEqual([
    text('one two\nthree\nfour'),
    picture('https://a.example/1.png'),
    picture(''),
    text('eight'),
  ]);
});

/**
 * One entry for each sending, in order. Once the list is empty, a sending succeeds at once.
 */
let answers: (() => Promise<void>)[];
let sent: ChatMessage[];
const giveBack = vi.fn();
let live: ReturnType<typeof openLive>;
let outbox: Outbox;
const STORED = 'https://a.example/1.png';

beforeEach(() => {
  answers = [];
  sent = [];
  giveBack.mockClear();
  live = openLive({
    services: {
      roomOptions: { userId: OWN_ID },
      uploads: { upload: async () => STORED },
      quorvoTim: {
        async sendNormalIm(message) {
          // Noted before the answer is awaited, so `sent` also holds the messages whose sending
          // fails.
          sent.push(message);
          await answers.shift()?.();
        },
      },
    },
  });
  // Made anew from the services of the live just opened, so nothing unsent is carried from one
  // test to the next.
  outbox = new Outbox(live.services, giveBack);
});
const states = () => useChatStore().rows.map(({ state }) => state);

test('a text that did not arrive bears a mark and can be sent again', async () => {
  answers = [() => Promise.reject(new Error('No network'))];
  outbox.send([text('a'), text('b')], false, rowOf({ comment_id: 'q', content_type: 0, user_id: 'u' }, true));
  // Checked without waiting: both rows stand in the chat before `send` returns.
  expect(states()).toEqual(['sending', 'sending']);
  await vi.waitFor(() => expect(states()).toEqual(['failed', undefined]));
  // The reply goes with 'a' alone. For 'b' `is_reply` is null, which reads as undefined here.
  expect(sent.map(({ is_reply }) => is_reply?.src_comment_id)).toEqual(['q', undefined]);
  const [failed] = useChatStore().rows;
  outbox.sendAgain(failed!);
  await vi.waitFor(() => expect(states()).toEqual([undefined, undefined]));
  // Sending again keeps the id, so no second row appears. `sent` now holds 'a', 'b' and 'a' once
  // more.
  expect(sent.at(-1)).toMatchObject({ comment_id: failed!.id, content: 'a' });
});

test('a text outlives the window until it has arrived, also when only its answer was lost', async () => {
  answers = [() => Promise.reject(new Error('No answer'))];
  const element = document.createElement('div');
  const { send } = live.enter(() => useComposer(ref(element)));
  element.textContent = 'a';
  await send();
  await vi.waitFor(() => expect(states()).toEqual(['failed']));
  // `storeDraft` joins the unsent texts and the field with line ends, so a single 'a' shows that
  // the text isn't counted twice.
  expect(storedDraft()).toEqual([text('a')]);
  const { find, rows } = useChatStore();
  // Plays the room showing the message after all. `unsentTexts` counts a text only while its row
  // has a state, so clearing the state is enough to empty the stored draft.
  find(rows[0]!.id)!.state = undefined;
  await vi.waitFor(() => expect(storedDraft()).toEqual([]));
});

test('pictures can be dropped onto the field; dragged words are left to the browser', () => {
  const { allowFiles } = live.enter(() => useComposer(ref(document.createElement('div'))));
  // A browser takes an element for a drop target when its `dragover` is prevented, so
  // `defaultPrevented` tells whether the field claims the drag. Without `cancelable` it would stay
  // false.
  const isClaimed = ['Files', 'text/plain'].map((type) => {
    const event = new Event('dragover', { cancelable: true });
    allowFiles(Object.assign(event, { dataTransfer: { types: [type] } }) as never);
    return event.defaultPrevented;
  });
  expect(isClaimed).toEqual([true, false]);
});

test('a clipboard that holds markup alone gives its text', () => {
  const inserted = vi.fn();
  // The spy takes the place of `execCommand`, so the test sees what would be inserted without an
  // editor that works.
  vi.stubGlobal('document', Object.assign(document, { execCommand: inserted }));
  const { paste } = live.enter(() =>
    useComposer(ref(document.body.appendChild(document.createElement('div')))),
  );
  // Any type but markup gives an empty text, as if the copying program had left no plain words.
  const getData = (type: string) => (type === 'text/html' ? '<p>one <b>two</b></p>' : '');
  paste({ clipboardData: { getData, files: [] }, preventDefault() {} } as never);
  expect(inserted).toHaveBeenCalledWith('insertHTML', false, expect.stringContaining('one two'));
});

test('a lost answer is no failure once the room has shown the message', async () => {
  answers = [
    async () => {
      // The row loses its state before the error comes, as when the room has brought the message
      // back. The outbox then finds a row without a mark and leaves it so.
      useChatStore().rows[0]!.state = undefined;
      throw new Error('No answer');
    },
  ];
  outbox.send([text('a')], false, undefined);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  await Promise.resolve();
  expect(states()).toEqual([undefined]);
});

test('the copies of pictures go: of deleted ones with the draft, of sent ones once the stored one is shown', async () => {
  const released = vi.spyOn(URL, 'revokeObjectURL');
  const drafted = new DraftPictures();
  const [kept, deleted] = ['a', 'b'].map((words) => drafted.add(new Blob([words], { type: 'image/png' })));
  const segments = segmentsOf([picture(kept)]);
  // The outbox reads an object URL back by `fetch` before it uploads, so this has to answer with a
  // picture.
  vi.stubGlobal('fetch', async () => new Response(new Blob(['a'], { type: 'image/png' })));
  let show = () => {};
  // `loaded` sets `onload` on the image it makes. Keeping the call in `show` lets the test choose
  // when the stored picture can be seen.
  vi.stubGlobal('Image', function Picture(this: { onload(): void }) {
    show = () => this.onload();
  });
  outbox.send(segments, false, undefined);
  // The address in `segments` now belongs to its message; what is left in the draft is released at
  // once.
  drafted.leave(segments);
  expect(released.mock.calls).toEqual([[deleted]]);
  await vi.waitFor(() => expect(states()).toEqual([undefined]));
  // The message has arrived, but the stored picture hasn't loaded yet, so the row still needs the
  // copy.
  expect(useChatStore().rows[0]?.picture?.small).toBe(kept);
  show();
  await vi.waitFor(() => expect(released.mock.calls).toEqual([[deleted], [kept]]));
  expect(useChatStore().rows[0]?.picture).toEqual({ small: STORED, full: STORED });
  vi.unstubAllGlobals();
});

test('a text that the word check refuses comes back, unless the chat shows what is wrong with it', async () => {
  // The first refusal names no words, the second names two. So 'a' leaves the chat and is given
  // back, while 'b' stays with its words joined as 'x、y'.
  answers = [[], ['x', 'y']].map((words) => () => Promise.reject(new BlockedText(words)));
  outbox.send([text('a'), text('b')], false, undefined);
  await vi.waitFor(() =>
    expect(giveBack.mock.calls).toEqual([[{ text: 'a', isQuestion: false, repliesTo: undefined }]]),
  );
  const shown = useChatStore().rows.map((row) => [row.text, row.state, row.blockedWords]);
  expect(shown).toEqual([['b', undefined, 'x、y']]);
});
