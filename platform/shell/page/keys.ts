const isMac = navigator.userAgent.includes('Mac');
const MODIFIERS = ['Control', 'Alt', 'Shift', 'Command'];

const KEY_NAMES: Record<string, string> = {
  Esc: 'Escape',
  Plus: '+',
  Left: 'ArrowLeft',
  Right: 'ArrowRight',
  Up: 'ArrowUp',
  Down: 'ArrowDown',
  Space: ' ',
};

/** Normal form of an accelerator such as "CommandOrControl+Shift+A". */
function unified(accelerator: string): string {
  const parts = accelerator
    .split('+')
    .map((part) => (/^(CommandOrControl|CmdOrCtrl)$/.test(part) ? (isMac ? 'Command' : 'Control') : part));
  const name = parts.pop()!;
  const key = KEY_NAMES[name] ?? name;
  return [...MODIFIERS.filter((modifier) => parts.includes(modifier)), key].join('+');
}

function pressedKeys(event: KeyboardEvent): string {
  // With input methods and non-Latin layouts `key` is no letter, so the physical `code` counts.
  const hidden = !/^[a-z]$/i.test(event.key) && /^Key[A-Z]$/.test(event.code);
  const key = hidden ? event.code.slice(3) : event.key.length === 1 ? event.key.toUpperCase() : event.key;
  const held = [event.ctrlKey, event.altKey, event.shiftKey, event.metaKey];
  return [...MODIFIERS.filter((_modifier, index) => held[index]), key].join('+');
}

/** Keys by which a browser would print, reload or leave a page, or open windows of its own. */
const BROWSER_KEYS = new Set(
  [
    ...'RNTWPSOUJHFGDL=-0'.split('').map((key) => `CommandOrControl+${key}`),
    // On a German keyboard and beside the digits it needs no Shift.
    'CommandOrControl+Plus',
    ...['R', 'N', 'T', 'W', 'I', 'J', 'C', 'Plus'].map((key) => `CommandOrControl+Shift+${key}`),
    ...['F1', 'F3', 'F5', 'F6', 'F7', 'F11', 'F12', 'Alt+Left', 'Alt+Right'],
  ].map(unified),
);

/** Reports registered shortcuts and cancels the browser's own. */
export function createKeys(pressed: (accelerator: string) => void): { listenFor(shortcuts: string[]): void } {
  let wanted = new Map<string, string>();
  addEventListener(
    'keydown',
    (event) => {
      const keys = pressedKeys(event);
      const accelerator = wanted.get(keys);
      if (accelerator && !event.repeat) pressed(accelerator);
      if (accelerator || BROWSER_KEYS.has(keys)) event.preventDefault();
    },
    { capture: true },
  );
  return {
    listenFor(shortcuts) {
      wanted = new Map(shortcuts.map((accelerator) => [unified(accelerator), accelerator]));
    },
  };
}
