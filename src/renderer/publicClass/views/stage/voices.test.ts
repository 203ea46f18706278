// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { afterEach, expect, test, vi } from 'vitest';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../bridge';
import { useVoiceLevel } from './use-voices';

afterEach(() => vi.useRealTimers());

test('a microphone shows its own level, and none once nobody reports any more', () => {
  vi.useFakeTimers();
  setPageStage({}, { settings: { real_user_id: 'me' } });
  setActivePinia(createPinia());
  const quorvoTrtc = new TinyEventEmitter<{ volumes: [levels: ReadonlyMap<string, number>] }>();
  const page = createPage({ ipc: publicClassIpc, services: { quorvoTrtc } });
  const { own, student } = enterView(
    () => ({ own: useVoiceLevel('me'), student: useVoiceLevel('student') }),
    page,
  );
  const levels = () => [own.value, student.value];
  // The engine gives the own sound no name.
  quorvoTrtc.emit(
    'volumes',
    new Map([
      ['', 42],
      ['student', 88],
    ]),
  );
  expect(levels()).toEqual([40, 90]);
  quorvoTrtc.emit('volumes', new Map([['', 42]]));
  expect(levels()).toEqual([40, 0]);
  vi.advanceTimersByTime(1000);
  expect(levels()).toEqual([0, 0]);
});
