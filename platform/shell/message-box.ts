/*
 * Shows a question in a small window of its own and settles with the index of the pressed button.
 * The whole page is built as one HTML string, registered with the page server under its own path
 * and opened at a fixed size. Its inline script sends the pressed index through the hub. A press,
 * the closing of the window and the abort signal all settle one promise, and the first of them
 * decides. Only then is the page taken off the server and the window destroyed.
 */
import { createHash } from 'node:crypto';
import type { MessageBoxOptions, WindowOptions } from './contract';
import type { MessageHub } from './hub';
import type { PageServer } from './page-server';
import type { BrowserWindow } from './window/window';

/**
 * Apostrophes stay as they are, so escaped text fits between tags or inside double quotes, but not
 * inside single quotes.
 */
const SPECIAL: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
/**
 * One pass over the text, so the "&" of an entity made here is not escaped again: "a<b" becomes
 * "a&lt;b".
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => SPECIAL[sign]!);

const BOX_SIZE = { width: 360, height: 180 };
/** Channel on which the box's page sends the index of the pressed button, -1 for Esc. */
const BOX_CHANNEL = 'pressed';

const SCRIPT = `
  const buttons = document.querySelectorAll('button');
  for (const button of buttons) {
    button.onclick = () => shell.send('${BOX_CHANNEL}', Number(button.dataset.index));
  }
  buttons[0]?.focus();
  addEventListener('keydown', ({ key }) => key === 'Escape' && shell.send('${BOX_CHANNEL}', -1));
`;
/**
 * The hash covers the exact text between the script tags. SCRIPT must go into the page without an
 * added space or line break, or the policy blocks it and no button answers.
 */
const SCRIPT_HASH = createHash('sha256').update(SCRIPT).digest('base64');
const POLICY = `default-src 'none'; img-src 'self'; style-src 'unsafe-inline'; script-src 'sha256-${SCRIPT_HASH}'`;

/** The whole page of a message box; it needs none of the client's scripts. */
function messageBoxPage({ title, message, buttons }: MessageBoxOptions): string {
  const row = buttons
    .map((text, index) => `<button data-index="${index}">${escaped(text)}</button>`)
    .join('');
  return `<!doctype html>
<html lang="zh"><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}"><title>${escaped(title)}</title>
<style>
  html { height: 100%; font: 14px/1.55 "PingFang SC", "Microsoft YaHei UI", "Noto Sans CJK SC", system-ui, sans-serif; }
  body { box-sizing: border-box; height: 100%; margin: 0; padding: 24px; display: flex; flex-direction: column;
    background: #fff; color: #18202f; user-select: none; }
  main { flex: 1; overflow: auto; white-space: pre-line; overflow-wrap: anywhere; }
  footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 12px; padding-top: 16px; }
  button { min-width: 88px; height: 36px; padding: 0 16px; font: inherit; color: inherit; background: #fff;
    border: 1px solid #ccd3df; border-radius: 8px; }
  button:first-child { color: #fff; background: #1f63ee; border-color: #1f63ee; }
  button:hover { filter: brightness(0.94); }
  button:focus-visible { outline: 2px solid rgb(31 99 238 / 60%); outline-offset: 2px; }
</style>
<main>${escaped(message)}</main>
<footer>${row}</footer>
<script>${SCRIPT}</script>`;
}

interface BoxParts {
  hub: MessageHub;
  server: PageServer;
  open(options: WindowOptions): Promise<BrowserWindow>;
}

/** Index of the pressed button; -1 when the box was closed without one. */
export async function showMessageBox(options: MessageBoxOptions, parts: BoxParts): Promise<number> {
  const { hub, server, open } = parts;
  const { title, owner, signal } = options;
  const page = server.addPage(messageBoxPage(options));
  const fixed = { useContentSize: true, resizable: false, minimizable: false, maximizable: false };
  const box = await open({ ...BOX_SIZE, ...fixed, title, page, parent: owner });
  const pressed = await new Promise<number>((done) => {
    // Messages on other channels are ignored, and the box keeps waiting.
    hub.listen(box, (channel, [index]) => channel === BOX_CHANNEL && done(Number(index)));
    box.on('closed', () => done(-1));
    // A signal that is already aborted fires no further event, so it has to be checked as well as
    // listened to.
    if (signal?.aborted) done(-1);
    else signal?.addEventListener('abort', () => done(-1));
  });
  server.removePage(page);
  await box.destroy();
  return pressed;
}
