export const PEN_COLOURS = {
  red: '#ff2700',
  yellow: '#ffeb00',
  blue: '#1472FF',
  white: '#fff',
  black: '#000',
  green: '#2FCE63',
  background: 'rgba(225, 225, 225, 0)',
} as const;

/** For shops without a skin of their own. */
export const ROOM_COLOURS = {
  titleBackground: 'rgba(40, 42, 51, 1)',
  videoBackground: 'rgba(32, 33, 41, 1)',
  mainBackground: 'rgba(24, 25, 31, 1)',
} as const;
