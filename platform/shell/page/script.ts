/*
 * Sets up the page's end of the connection to main. Only a top-level document of the expected
 * origin that was given the binding goes further: it gets the `shell` object for page code and two
 * functions for main to call. Then it reports its start and installs watchers, whose findings go
 * out through the same `report`. Whatever needs the parsed document waits for DOMContentLoaded.
 */
import {
  MAIN_TO_PAGE,
  PAGE_TO_MAIN,
  SERVICES_TO_PAGE,
  type PageSettings,
  type ServiceSettings,
} from '../wire';
import { disableBrowserDefaults, disableZoom } from './browser-defaults';
import { fileUrl } from './files';
import { createKeys } from './keys';
import { watchLeaving } from './leaving';
import { createMessages } from './messages';
import { behaveAsTitleBar, keepFingersOnTitleBar, moveByTitleBar } from './title-bar';
import { watchUnlock } from './unlock';
import { reportView } from './view';
import { createWakeLock } from './wake-lock';

/** Given by the main process around this script. */
declare const shellSettings: PageSettings;

const globals = window as unknown as Record<string, unknown>;
const post = globals[PAGE_TO_MAIN] as ((text: string) => void) | undefined;
// Remove the raw binding, so that page code and frames can only use the `shell` object.
delete globals[PAGE_TO_MAIN];

function randomToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  // Two digits per byte, so 10 becomes `0a` and the token always has 64 characters.
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

function completeHead(): void {
  const { title, icon, fileKey } = shellSettings;
  if (!document.title) document.title = title;
  // `~=` matches one word of the list, so `shortcut icon` counts as well. An icon of the page's
  // own wins.
  if (!icon || document.querySelector('link[rel~="icon"]')) return;
  const link = document.createElement('link');
  link.rel = 'icon';
  link.href = fileUrl(icon, fileKey);
  document.head.append(link);
}

if (post && window.top === window && location.origin === shellSettings.origin) {
  const token = randomToken();
  // These three stay in this script; only the rest becomes part of `shell`.
  const { report, receive, takeAnswers, ...messages } = createMessages(post, token);
  const keys = createKeys((accelerator) => report({ kind: 'shortcut', accelerator }));
  const wakeLock = createWakeLock();

  Object.defineProperty(window, 'shell', {
    value: Object.freeze({
      ...messages,
      can: Object.freeze(shellSettings.can),
      fileUrl: (source: string | File) => fileUrl(source, shellSettings.fileKey),
    }),
  });
  // Properties defined this way can be neither overwritten nor deleted by page code.
  Object.defineProperty(window, MAIN_TO_PAGE, { value: receive });
  Object.defineProperty(window, SERVICES_TO_PAGE, {
    value({ shortcuts, awake, answers }: ServiceSettings) {
      keys.listenFor(shortcuts);
      wakeLock.set(awake);
      if (answers) takeAnswers(answers);
    },
  });

  // Gives main the token that later requests carry, after the functions main calls are in place.
  report({ kind: 'begun', token });
  watchLeaving((address) => report({ kind: 'leave', address }));
  disableBrowserDefaults();
  watchUnlock(() => report({ kind: 'unlocked' }));
  moveByTitleBar((x, y) => report({ kind: 'drag', x, y }));
  behaveAsTitleBar(() => report({ kind: 'title-double-click' }));
  addEventListener('DOMContentLoaded', () => {
    completeHead();
    // In some windows the browser doesn't wait for these two if they are added before the page is there.
    disableZoom();
    keepFingersOnTitleBar();
    report({ kind: 'loaded' });
  });
  // Comes after the listener above, so its own check at DOMContentLoaded already sees the title
  // from `completeHead`.
  reportView(report);
}
