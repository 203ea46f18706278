/**
 * Maps pen names to CSS colours; `background` is fully transparent (alpha 0).
 */
export const PEN_COLOURS = {
  red: '#ff2700',
  yellow: '#ffeb00',
  blue: '#1472FF',
  white: '#fff',
  black: '#000',
  green: '#2FCE63',
  background: 'rgba(225, 225, 225, 0)',
} as const;
