import { MAIN_TO_PAGE, PAGE_TO_MAIN, type PageSettings } from '../wire';
import { createMessages } from './messages';
import { fileUrl } from './files';
import { reportView } from './view';

/** Given by the main process around this script. */
declare const shellSettings: PageSettings;

const globals = window as unknown as Record<string, unknown>;
const post = globals[PAGE_TO_MAIN] as ((text: string) => void) | undefined;
// Frames inside the page, and the page's own code, get no way round the `shell` object.
delete globals[PAGE_TO_MAIN];

if (post && window.top === window && location.origin === shellSettings.origin) {
  const token = Array.from(crypto.getRandomValues(new Uint8Array(32)), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('');
  const messages = createMessages(post, token);
  const { send, sendSync, sendTo, on, once, off } = messages;

  Object.defineProperty(window, 'shell', {
    value: Object.freeze({
      can: Object.freeze(shellSettings.can),
      send,
      sendSync,
      sendTo,
      on,
      once,
      off,
      fileUrl: (source: string | File) => fileUrl(source, shellSettings.fileKey),
    }),
  });
  Object.defineProperty(window, MAIN_TO_PAGE, { value: messages.receive });

  messages.report({ kind: 'begun', token });
  addEventListener('DOMContentLoaded', () => messages.report({ kind: 'loaded' }));
  reportView(messages.report);
}
