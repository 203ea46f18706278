// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { LocalStore } from '../settings';
import { setPageStage } from '../testing/page-stage';
import { KeptDrafts } from './kept-drafts';

// `KeptDrafts` asks its room check again on each call, so changing `room` is enough to move the
// same object to another room.
test('a draft waits for its writer in its room, and the oldest one goes at last', () => {
  setPageStage();
  let room = 'r0';
  const drafts = new KeptDrafts<{ room: string; text: string }>('liveDraft', (draft) => draft.room === room);
  const enter = (unionId: string, to: string) => {
    LocalStore.setData({ unionId });
    room = to;
    return drafts.own()?.text;
  };
  // As a former version has left it.
  LocalStore.setData({ liveDraft: { room, text: 'old' } });
  expect(enter('un_1', 'r0')).toBe('old');
  drafts.keep({ room, text: 'a' });
  expect(enter('un_2', 'r0')).toBeUndefined();
  drafts.keep({ room, text: 'b' });
  expect(enter('un_1', 'r1')).toBeUndefined();
  expect(enter('un_1', 'r0')).toBe('a');
  // Takes away only what `un_1` wrote in r0; the 'b' of `un_2` lies in the same room under another
  // account and stays.
  drafts.keep(undefined);
  expect(enter('un_1', 'r0')).toBeUndefined();
  expect(enter('un_2', 'r0')).toBe('b');

  // New drafts go in front and ten are kept: the tenth pass makes eleven with 'b', which stands
  // last and drops out, while the one from r1 just stays.
  for (let next = 1; next <= 10; next += 1) {
    enter('un_1', `r${next}`);
    drafts.keep({ room, text: 'c' });
  }
  expect([enter('un_2', 'r0'), enter('un_1', 'r1')]).toEqual([undefined, 'c']);
});
