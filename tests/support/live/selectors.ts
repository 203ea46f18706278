/** Where a live's host presses. */
export const HOST = {
  start: '.live-button button',
  camera: '.side-bar > .entry:nth-child(1)',
  board: '.side-bar > .entry:nth-child(3)',
  firstPage: '.page-tile .page',
};
