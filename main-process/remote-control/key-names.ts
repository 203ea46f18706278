/**
 * Builds the table in which Robot looks up the key name for its driver. Runs of neighbouring codes
 * are computed, here 65 to 90 for a to z, and the rest are listed singly. A code without an entry,
 * such as 16, taps nothing.
 */
const letters = Array.from({ length: 26 }, (_, index) => [65 + index, String.fromCharCode(97 + index)]);
const digits = Array.from({ length: 10 }, (_, index) => [48 + index, String(index)]);
const numpad = Array.from({ length: 10 }, (_, index) => [96 + index, `numpad${index}`]);
/**
 * Names count from one: 112 is f1 and 123 is f12.
 */
const functions = Array.from({ length: 12 }, (_, index) => [112 + index, `f${index + 1}`]);

/** Key codes of browsers → names of keys that can be tapped; modifiers alone cannot. */
export const KEY_NAMES: Readonly<Record<number, string>> = {
  ...Object.fromEntries([...letters, ...digits, ...numpad, ...functions]),
  8: 'backspace',
  9: 'tab',
  13: 'enter',
  19: 'pause',
  20: 'capslock',
  27: 'escape',
  32: 'space',
  33: 'pageup',
  34: 'pagedown',
  35: 'end',
  36: 'home',
  37: 'left',
  38: 'up',
  39: 'right',
  40: 'down',
  44: 'printscreen',
  45: 'insert',
  46: 'delete',
  106: 'multiply',
  107: 'add',
  109: 'subtract',
  110: 'decimal',
  111: 'divide',
  186: 'semicolon',
  187: 'equal',
  188: 'comma',
  189: 'minus',
  190: 'period',
  191: 'slash',
  192: 'grave',
  219: 'bracketleft',
  220: 'backslash',
  221: 'bracketright',
  222: 'apostrophe',
};
