// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useBoardModule, usePersonalInfoModule } from '@classroom/store';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useBoardMusic } from './use-board-music';

const PLAYED = 4;

/**
 * Sets up a page whose board and messages are plain emitters. `has` only replaces what the board
 * holds and tells nobody; `tell` and `close` send the events. A test therefore calls `has` first,
 * so that the new element is found when its event arrives.
 */
function enter() {
  setPageStage();
  setActivePinia(createPinia());
  usePersonalInfoModule().initUserInfo({ role: 0 });
  let elements: string[] = [];
  const board = { setAudioVolume: () => {}, muteAudio: () => {}, seekAudio: vi.fn() };
  const quorvoBoard = Object.assign(new TinyEventEmitter(), {
    initFinished: true,
    board,
    // Read at each call, so a later `has` counts at once. The file is the same for each element;
    // only the id in the query tells them apart.
    getElementList: () =>
      elements.map((elementId) => ({ elementId, url: `https://files/1.mp3?n=${elementId}` })),
  });
  const quorvoMsg = new TinyEventEmitter();
  const services = Object.assign(new TinyEventEmitter(), { quorvoBoard, quorvoMsg });
  const music = enterView(useBoardMusic, createPage({ ipc: {} as never, services }));
  return {
    music,
    board,
    has: (...ids: string[]) => (elements = ids),
    // Out of a duration of 100, a progress of 30 is the position 0.3.
    tell: (id: string, progress = 0) =>
      quorvoBoard.emit('audioStatusChanged', { id, status: PLAYED, progress, duration: 100 }),
    close: (elementId: string) =>
      quorvoMsg.emit(`getCustomMsg-${Kinds.CLOSE_MUSIC_MSG}`, { data: { elementId } }),
    shown: () => useBoardModule().getMusicName,
  };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('the player shows what the board has, whenever the others’ messages come', () => {
  const { has, tell, close, shown } = enter();
  has('first');
  tell('first');
  has('second');
  tell('second');
  // This message comes late: the second music is already playing and must stay.
  close('first');
  expect(shown()).toBe('second');

  // A board that begins anew doesn't know its music at first.
  has();
  vi.advanceTimersByTime(3000);
  expect(shown()).toBe('');
  has('second');
  tell('second');
  expect(shown()).toBe('second');

  // The board still lists the element and reports it once more, yet closed music must not come
  // back.
  close('second');
  tell('second');
  expect(shown()).toBe('');
});

test('a place that was chosen ahead stays shown until the music has come there', () => {
  const { has, tell, music } = enter();
  has('a');
  tell('a', 30);
  music.seek(0.8);
  // 0.8 of 100 is 80. A report of 31 still comes from the old place, so 0.8 stays; 81 is past the
  // chosen one and is shown as 0.81.
  const shown = [31, 81].map((progress) => {
    tell('a', progress);
    return music.position.value;
  });
  expect(shown).toEqual([0.8, 0.81]);
});
