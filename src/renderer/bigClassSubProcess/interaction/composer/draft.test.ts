/*
 * Pins down how a draft's parts become an outgoing message, and when there is none.
 */
import { expect, test } from 'vitest';
import type { DraftPart } from '@foundation/chat';
import { toOutgoing } from './draft';

const text = (words: string): DraftPart => ({ kind: 'text', text: words });
const li: DraftPart = { kind: 'mention', userId: 'lu_1', name: 'Li' };
const picture: DraftPart = { kind: 'picture', address: 'data:image/png;base64,AA==', name: 'a.png' };

test('nothing but spaces and line ends is no message', () => {
  expect(toOutgoing({ parts: [text(' \n '), text('\n')] })).toBeUndefined();
});

test('mentions are part of the text, and everybody is called once', () => {
  const message = toOutgoing({ parts: [text('Ask '), li, text(' or '), li, picture, text(' <now>\n')] });
  // The picture splits the text in two, and the plain text joins both pieces with a line end and
  // leaves the picture out. Li is mentioned twice but listed once; the last line end is dropped,
  // and the angle brackets are escaped.
  expect(message).toEqual({
    allContent: [
      { type: 100, content: 'Ask @Li or @Li', name: '' },
      { type: 101, content: picture.kind === 'picture' && picture.address, name: 'a.png' },
      { type: 100, content: ' &lt;now&gt;', name: '' },
    ],
    pureTextContent: 'Ask @Li or @Li\n &lt;now&gt;',
    atUserList: ['lu_1'],
    quote: undefined,
  });
});
