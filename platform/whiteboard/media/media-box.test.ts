// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { BoardCore } from '../core';
import { BoardEventQueue } from '../events';
import type { BoardFile } from '../model/outline';
import { MediaBox } from './media-box';

test('whoever brings controls of his own gets the video while it may be played, and no native buttons', () => {
  const film: BoardFile = {
    id: 'f1',
    kind: 'video',
    title: 'a.mp4',
    url: 'http://files/a.mp4',
    pages: [],
    currentPage: '',
  };
  // Holds what `MediaBox` reads for a video: the server, to compare with the file's host, and the
  // file itself, whose missing `media` leaves the player nothing to follow.
  const core = { access: { server: 'http://cloud' }, state: { outline: { files: new Map([['f1', film]]) } } };
  const layer = document.createElement('div');
  const control = vi.fn();
  const box = new MediaBox(core as unknown as BoardCore, layer, new BoardEventQueue(), control);
  box.showVideo(film);
  const video = layer.querySelector('video')!;
  box.showControls(false);
  box.showControls(true);
  expect(video.controls).toBe(false);
  box.showVideo(undefined);
  // The first call comes from `showVideo` itself, which applies the current flag to the new
  // element; the last one withdraws the removed element.
  expect(control.mock.calls).toEqual([[video], [undefined], [video], [undefined]]);
});
