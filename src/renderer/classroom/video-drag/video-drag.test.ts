/*
 * Takes tiles through the store's limit and back, checking the meaning of each drag together with
 * the number of tiles left outside.
 */
import { expect, test } from 'vitest';
import { DropTarget, PointerPlace } from './board-tiles';
import { videoDragStore } from './video-drag-store';

const { inside, outside } = PointerPlace;

test('a drag is known by where it begins and ends, and six tiles are the most', () => {
  videoDragStore.replaceAll(['1', '2', '3', '4', '5']);
  // Were the empty list taken over, the first drag would end with one tile instead of six.
  videoDragStore.replaceAll([]);
  const drags: [string, PointerPlace, PointerPlace, DropTarget, number][] = [
    ['6', inside, outside, DropTarget.toBoard, 6],
    ['7', inside, outside, DropTarget.overflow, 6],
    ['6', outside, outside, DropTarget.outsideNormalDrag, 6],
    ['6', outside, inside, DropTarget.toPlatform, 5],
    ['5', inside, inside, DropTarget.insideNormalDrag, 4],
  ];
  // Order matters: each drag starts from the tiles that the previous one left.
  for (const [id, down, up, meaning, size] of drags) {
    expect([videoDragStore.classify(id, down, up), videoDragStore.size]).toEqual([meaning, size]);
  }
});
