import type { App, ComponentPublicInstance } from 'vue';
import { maskSecrets } from '@common/masking';
import { BridgeBase } from '../bridge/bridge-base';

type Fields = Record<string, unknown>;

interface CaptureOptions {
  /** The source of the report: "manual exception", "manual data" … */
  logger?: string;
  extra?: Fields | (() => Fields);
}

const MINUTE_MS = 60_000;
const MAXIMUM_A_MINUTE = 20;
const LONGEST_TEXT = 200;

const ipc = new BridgeBase();
let sentTimes: number[] = [];
const sentCauses = new Set<string>();

/** Replaces nested values by their size: components can reference whole stores and lists. */
function outline(record: Fields): Fields {
  return Object.fromEntries(
    Object.entries(record).map(([name, value]) => {
      if (Array.isArray(value)) return [name, `list of ${value.length}`];
      if (typeof value === 'object' && value !== null)
        return [name, `record of ${Object.keys(value).length}`];
      return [name, typeof value === 'string' ? value.slice(0, LONGEST_TEXT) : value];
    }),
  );
}

/** Against endless loops. */
function isWithinLimit(): boolean {
  const now = performance.now();
  sentTimes = sentTimes.filter((time) => now - time < MINUTE_MS);
  if (sentTimes.length >= MAXIMUM_A_MINUTE) return false;
  sentTimes.push(now);
  return true;
}

/** Writes an error into the log and sends it to the error monitoring, within the limit. Never throws. */
export function captureException(error: unknown, options?: CaptureOptions): void {
  if (!isWithinLimit()) return;
  try {
    ipc.consoleLog(error);
  } catch (failure) {
    console.warn('An error was not logged', failure);
  }
  void send(error, options);
}

/** True once the error monitoring has it. */
async function send(error: unknown, { logger = 'page', extra = {} }: CaptureOptions = {}): Promise<boolean> {
  try {
    const { name, message, stack } = error instanceof Error ? error : new Error(textOf(error));
    const fields = outline(typeof extra === 'function' ? extra() : extra);
    const report = { name, message, stack, page: location.pathname, logger, extra: fields };
    return await fetch(ipc.getServiceAddress('errorMonitor'), {
      method: 'POST',
      body: JSON.stringify(maskSecrets(report)),
      keepalive: true,
    })
      // Unread responses use up the page's keepalive quota, and further requests would fail.
      .then((response) => response.arrayBuffer())
      .then(
        () => true,
        () => false,
      );
  } catch (failure) {
    console.warn('An error was not reported', failure);
    return false;
  }
}

/** For tasks that are repeated: the log gets each failure, the error monitoring each cause once. */
export function captureCause(error: Error): void {
  // A function's name in the stack differs with its caller.
  const [, place = ''] = /\n +at .*?([^\s(]+:\d+:\d+)/.exec(error.stack ?? '') ?? [];
  const cause = `${error} ${place}`;
  ipc.consoleLog(error);
  if (sentCauses.has(cause) || !isWithinLimit()) return;
  sentCauses.add(cause);
  void send(error, { logger: 'caught' }).then((isSent) => isSent || sentCauses.delete(cause));
}

function textOf(value: unknown): string {
  return typeof value === 'object' && value !== null ? JSON.stringify(maskSecrets(value)) : String(value);
}

function componentOf(instance: ComponentPublicInstance | null): Fields {
  return { component: instance?.$options.name ?? instance?.$options.__name ?? '', ...instance?.$props };
}

let reportViewError: App['config']['errorHandler'];

/**
 * Global error handler: reports uncaught errors, those of views with their component and with what `describe` tells
 * of the page.
 */
export function startErrorMonitor(app: App, describe = (): Fields => ({})): void {
  window.addEventListener('error', (event) => captureException(event.error ?? event.message));
  window.addEventListener('unhandledrejection', (event) => captureException(event.reason));
  reportViewError = (error, instance, place) => {
    console.error(error);
    const extra = () => ({ ...describe(), place, ...componentOf(instance) });
    captureException(error, { logger: 'view', extra });
  };
  monitorViews(app);
}

/** For dialogs, menus and toasts, which are Vue apps of their own. */
export function monitorViews(app: App): void {
  app.config.errorHandler = reportViewError;
}
