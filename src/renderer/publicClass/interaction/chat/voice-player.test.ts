// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openLive } from '../../testing/open-live';
import { rowOf, type ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { hearVoices, useVoicePlayer } from './voice-player';

/** Plays at once what it is given, unless it is broken. */
class FakeAudio extends EventTarget {
  /**
   * The latest instance, through which a test reaches the element that the player made for itself.
   */
  static last: FakeAudio;
  static isBroken = false;
  src = '';
  currentTime = 0;
  paused = true;
  constructor() {
    super();
    FakeAudio.last = this;
  }
  /**
   * Resolves even when broken: only the missing "playing" event shows that no sound came, so the
   * player's time limit has to notice it.
   */
  async play() {
    this.paused = false;
    if (!FakeAudio.isBroken) this.dispatchEvent(new Event('playing'));
  }
  pause() {
    this.paused = true;
    this.dispatchEvent(new Event('pause'));
  }
  end() {
    this.paused = true;
    this.dispatchEvent(new Event('ended'));
  }
}

const voice = (id: string, kind = 3, host = 'files.velmora.example'): ChatRow =>
  rowOf({ comment_id: id, content_type: kind, more_info: { url: `https://${host}/${id}.mp3` } }, true)!;

// `Audio` is replaced before a test first uses the player, which creates its element during setup.
// Tab 1 is the chat, without which new voices wouldn't start by themselves.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('Audio', FakeAudio);
  FakeAudio.isBroken = false;
  openLive({ room: { current_tab: 1 } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('after a voice follows the next one, after the last a new one, until somebody pauses', () => {
  const [first, text, second, third] = [voice('a'), voice('t', 0), voice('b'), voice('c')];
  // A viewer's voice from a foreign host isn't played unasked.
  const elsewhere = voice('x', 3, 'tracker.test');
  // It has no address, as while it is being sent, and is passed over as well.
  const unsent = rowOf({ comment_id: 'u', content_type: 3, user_type: 1 }, true)!;
  useChatStore().add([first, text, elsewhere, unsent, second]);
  const player = useVoicePlayer();
  player.toggle(first);
  FakeAudio.last.end();
  expect(player.state).toMatchObject({ id: 'b', isPlaying: true });
  // Nothing follows "b" in the chat, so the player now waits for the next voice to come.
  FakeAudio.last.end();
  hearVoices([third]);
  expect(player.state).toMatchObject({ id: 'c', isPlaying: true });
  // Pressing the voice that plays pauses it and ends the waiting, so "d" doesn't start.
  player.toggle(third);
  hearVoices([voice('d')]);
  expect(player.state).toMatchObject({ id: 'c', isPlaying: false });
});

test.each([
  ['never begins', true],
  ['breaks off', false],
])('a voice that %s can be tried again', (_what, isBroken) => {
  FakeAudio.isBroken = isBroken;
  const player = useVoicePlayer();
  player.toggle(voice('a'));
  // Starts the time limit anew, whether sound had begun or not.
  FakeAudio.last.dispatchEvent(new Event('waiting'));
  expect(player.state.isLoading).toBe(true);
  // Exactly the player's limit for a start.
  vi.advanceTimersByTime(20_000);
  expect(player.state).toMatchObject({ isLoading: false, isPlaying: false });
});
