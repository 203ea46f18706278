// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ref } from 'vue';
import { BoardTools } from '@foundation/board';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { openClass } from '../../../testing/open-class';
import { BoardActions } from '../board-actions';
import { useBoardZoom } from './use-board-zoom';

// Both rows get the same events and the same found sizes, 200 and 150. Without an own turn the
// hook takes over what it finds; with one it writes back 100, the size it had before.
test.each([
  { who: 'another teacher', isOwn: false, scales: [200, 150] },
  { who: 'this one', isOwn: true, scales: [100, 100] },
])('the size of the board is up to who turns the page or opens a file: $who', ({ isOwn, scales }) => {
  let scale = 100;
  const setBoardScale = (percent: number) => (scale = percent);
  const quorvoBoard = Object.assign(new TinyEventEmitter(), {
    initFinished: true,
    board: { setBoardScale, getToolType: () => 1 },
    // A page turn writes the size through the inner board and a new file through the service, so
    // both setters change the same variable.
    getBoardScale: () => scale,
    setBoardScale,
    setType: () => {},
  });
  const zoom = openClass({ services: { quorvoBoard } }).enter(() => useBoardZoom(ref(null)));
  // Makes "slides" the known file. Without it the hook would ignore the later `gotoBoard` for
  // "slides", and "pdf" would pass for the first file instead of another one.
  quorvoBoard.emit('fileChanged', { fid: 'slides' });

  const show = (event: string, found: number, ...values: unknown[]) => {
    if (isOwn) quorvoBoard.emit('boardDataUpdated', { value: { actions: [{ action: BoardActions.SHOWN }] } });
    // The page is magnified already when its event comes: after a short break much arrives at once.
    scale = found;
    quorvoBoard.emit(event, ...values);
    return [scale, zoom.boardScale.value];
  };
  expect(show('gotoBoard', 200, '2#slides', 'slides')).toEqual([scales[0], scales[0]]);
  expect(show('fileChanged', 150, { fid: 'pdf' })).toEqual([scales[1], scales[1]]);
});

test('a board that an assistant makes small again is drawn on, not moved', () => {
  let tool: number = BoardTools.zoom;
  const quorvoBoard = Object.assign(new TinyEventEmitter(), {
    initFinished: true,
    board: { getToolType: () => tool },
    getBoardScale: () => 100,
    setType: (type: number) => void (tool = type),
  });
  openClass({ services: { quorvoBoard } }).enter(() => useBoardZoom(ref(null)));
  // Set a second time because the hook has already swapped the tool for the pen when it first read
  // the size of 100. Only so does the pen below prove that the sync event was followed.
  tool = BoardTools.zoom;
  quorvoBoard.emit('boardSyncDataUpdated', { actions: [{ action: BoardActions.ZOOMED }] });
  expect(tool).toBe(BoardTools.pen);
});
