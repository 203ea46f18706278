/*
 * Paints one frame of an artificial camera picture from the order's size, label and number. It
 * keeps nothing between calls: the ball's place follows from the given time alone.
 */
import type { DrawOrder } from './messages';

const COLORS = ['#2f6fd0', '#2a9d6e', '#c2571f'];
/**
 * Gives a hue from 0 to 359 that stays the same for a text; "a" gives (7 * 31 + 97) % 360 = 314.
 */
const hashOf = (text: string) =>
  [...text].reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) % 360, 7);

/** Draws a test picture: user id, clock and a moving ball. */
export function drawCamera(context: OffscreenCanvasRenderingContext2D, order: DrawOrder, now: Date): void {
  const { width, height, label, number } = order;
  const unit = height / 18;
  context.fillStyle = `hsl(${hashOf(label)} 35% 28%)`;
  context.fillRect(0, 0, width, height);

  const turn = ((now.getTime() % 4000) / 4000) * 2 * Math.PI;
  // Numbers count from 1, and number 4 gets the first colour again.
  context.fillStyle = COLORS[(number - 1) % COLORS.length]!;
  context.beginPath();
  // The end angle 7 is more than a full turn, so the circle is closed.
  context.arc(
    width / 2 + Math.cos(turn) * width * 0.38,
    height / 2 + Math.sin(turn) * height * 0.34,
    unit * 2,
    0,
    7,
  );
  context.fill();

  context.fillStyle = '#ffffff';
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.font = `600 ${unit * 2.4}px sans-serif`;
  context.fillText(label, width / 2, height / 2 - unit * 1.6, width * 0.94);
  context.font = `${unit * 2}px monospace`;
  context.fillText(now.toTimeString().slice(0, 8), width / 2, height / 2 + unit * 1.6);
}
