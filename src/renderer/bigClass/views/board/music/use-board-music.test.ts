// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useBoardModule } from '@classroom/store';
import { toast } from '@foundation/ui';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass } from '../../../testing/open-class';
import { musicName, useBoardMusic } from './use-board-music';

/**
 * The same numbers as in `MusicStatus`.
 */
const [FAILED, LOADING, LOADED, PLAYED] = [1, 2, 3, 4];

function enter() {
  let elements: string[] = [];
  const board = {
    setAudioVolume: vi.fn(),
    muteAudio: () => {},
    seekAudio: () => {},
    playAudio: vi.fn(),
    refresh: vi.fn(),
  };
  // `initFinished` has to be true, or the regular check for lost music would do nothing.
  const quorvoBoard = Object.assign(new TinyEventEmitter(), {
    initFinished: true,
    board,
    // The id stands behind the first "=", so `musicName` gives it back and `shown()` can be
    // compared with ids.
    getElementList: () =>
      elements.map((elementId) => ({ elementId, url: `https://files/1.mp3?n=${elementId}` })),
  });
  const { enter: enterRoom, messages } = openClass({ services: { quorvoBoard } });
  const music = enterRoom(useBoardMusic);
  return {
    music,
    board,
    has: (...ids: string[]) => (elements = ids),
    tell: (id: string, progress = 0, status = PLAYED) =>
      quorvoBoard.emit('audioStatusChanged', { id, status, progress, duration: 100 }),
    close: (elementId: string) => messages.receive(Kinds.CLOSE_MUSIC_MSG, { elementId }),
    shown: () => useBoardModule().getMusicName,
  };
}

// The clock is faked before `enter`, so that the interval of the lost check runs on it.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('the player shows what the board has, whenever the others’ messages come', () => {
  const { has, tell, close, shown } = enter();
  has('first');
  tell('first');
  has('second');
  tell('second');
  // This closing comes late: the second music already plays, so only `closedId` changes.
  close('first');
  expect(shown()).toBe('second');

  // A board that begins anew doesn't know its music at first.
  has();
  // One round of the lost check, which finds the element gone and forgets the music.
  vi.advanceTimersByTime(3000);
  expect(shown()).toBe('');
  has('second');
  tell('second');
  expect(shown()).toBe('second');

  close('second');
  // The element is still on the board, but a late report of a closed music must not bring it back.
  tell('second');
  expect(shown()).toBe('');
});

test('a place that was chosen ahead stays shown until the music has come there', () => {
  const { has, tell, music } = enter();
  has('a');
  tell('a', 30);
  music.seek(0.8);
  // Once it is there, another teacher may take it back.
  const shown = [31, 80, 20].map((progress) => {
    // 31 of 100 seconds is 0.31, behind the chosen 0.8, and is ignored. At 80 the music has
    // arrived, so the 20 after it is followed.
    tell('a', progress);
    return music.position.value;
  });
  expect(shown).toEqual([0.8, 0.8, 0.2]);
});

test('music that can’t be loaded is tried three times more, then at the next press', () => {
  const { has, tell, music, board } = enter();
  const said = vi.spyOn(toast, 'error');
  has('a');
  // Failures one to three each refresh the board; the fourth pauses and shows the toast. LOADING
  // in between does not set the count back, only LOADED or another music does.
  for (let time = 1; time <= 4; time++) {
    tell('a', 0, LOADING);
    tell('a', 0, FAILED);
  }
  expect([board.refresh.mock.calls.length, said.mock.calls.length, music.state.value]).toEqual([
    3,
    1,
    'paused',
  ]);
  // After the last failure a press starts the count anew, refreshes a fourth time and then plays.
  music.toggle();
  expect([board.refresh.mock.calls.length, board.playAudio.mock.calls]).toEqual([4, [['a']]]);
});

test('music of a board that was made anew is as loud as before', () => {
  const { has, tell, music, board } = enter();
  has('a');
  tell('a');
  music.sound.setVolume(0.2);
  // Drops the calls made by the music's begin and by `setVolume`, so that only the one for LOADED
  // is counted.
  board.setAudioVolume.mockClear();
  tell('a', 0, LOADED);
  expect(board.setAudioVolume).toHaveBeenCalledExactlyOnceWith('a', 0.2);
});

// A name that can't be decoded, like "100%", is taken as it stands. Without a "?" the general name
// is used, even if the address has a "=".
test.each([
  ['https://files/a.mp3?quorvoName=%E6%99%A8%E5%85%89', '晨光'],
  ['https://files/a.mp3?quorvoName=100%', '100%'],
  ['https://files/a.mp3?quorvoName=', '音频文件'],
  ['https://files/a=b.mp3', '音频文件'],
])('the music at %s is called %s', (address, name) => {
  expect(musicName(address)).toBe(name);
});
