// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { ref } from 'vue';
import { createPage } from '@foundation/services';
import { enterView, setPageStage } from '@foundation/testing/page-stage';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { useBoardRecovery } from './use-board-recovery';

const [LOADED, FAILED] = [2, 4];

test('courseware that fails is loaded again three times, then the user decides, until it is there', () => {
  setPageStage();
  const refresh = vi.fn();
  const board = Object.assign(new TinyEventEmitter(), { off: () => {}, refresh });
  const quorvoBoard = Object.assign(new TinyEventEmitter(), { initFinished: true, board });
  const log = { recordError: vi.fn(async () => {}) };
  const services = Object.assign(new TinyEventEmitter(), { quorvoBoard, log });
  const { failureStatus, refreshManually } = enterView(
    () => useBoardRecovery(ref(null)),
    createPage({ ipc: {} as never, services }),
  );
  const tell = (status: number) => board.emit('TEB_IMAGE_STATUS_CHANGED', status, { fid: 'pdf' });

  quorvoBoard.emit('fileChanged', { fid: 'pdf' });
  for (let count = 0; count < 4; count++) tell(FAILED);
  // What a refresh brings last: the file is the same.
  quorvoBoard.emit('fileChanged', { fid: 'pdf' });
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([3, 2]);

  refreshManually();
  expect([refresh.mock.calls.length, failureStatus.value]).toEqual([4, 0]);
  for (let count = 0; count < 4; count++) tell(FAILED);
  expect(failureStatus.value).toBe(2);
  tell(LOADED);
  expect(failureStatus.value).toBe(0);
});
