import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build, type Plugin } from 'esbuild';
import { Window } from 'happy-dom';
import type { FaultyNetwork } from './faulty-network';

const ROOT = fileURLToPath(new URL('../../../..', import.meta.url));

/** Globals that stand in a page and not in Node, or are its own for each page. */
const GLOBALS = [
  'window self globalThis document location navigator localStorage sessionStorage fetch WebSocket console',
  'setTimeout clearTimeout setInterval clearInterval Node Element HTMLElement SVGElement ShadowRoot Event',
  'CustomEvent MouseEvent KeyboardEvent PointerEvent MutationObserver ResizeObserver IntersectionObserver',
  'getComputedStyle matchMedia devicePixelRatio CSSStyleSheet requestAnimationFrame cancelAnimationFrame Image',
  'Audio screen addEventListener removeEventListener dispatchEvent',
]
  .join(' ')
  .split(' ');

const quietConsole = (tellError: (...words: unknown[]) => void) =>
  new Proxy({}, { get: (_console, name) => (name === 'error' ? tellError : () => {}) });

/** Timers that end with their page. */
function ownTimers() {
  const running = new Set<NodeJS.Timeout>();
  let isClosed = false;
  const add = (timer: NodeJS.Timeout) => {
    running.add(timer);
    return timer;
  };
  const clear = (timer: NodeJS.Timeout) => {
    running.delete(timer);
    clearTimeout(timer);
  };
  return {
    globals: {
      setTimeout(act: (...values: unknown[]) => void, ms?: number, ...values: unknown[]) {
        if (isClosed) return undefined;
        const timer = setTimeout(() => {
          running.delete(timer);
          act(...values);
        }, ms);
        return add(timer);
      },
      setInterval: (act: () => void, ms?: number) => (isClosed ? undefined : add(setInterval(act, ms))),
      clearTimeout: clear,
      clearInterval: clear,
    },
    close() {
      isClosed = true;
      running.forEach(clear);
    },
  };
}

/**
 * Stands for every view, and shows nothing. Its page answers dialogs in `window.answerDialog`; one that nobody
 * answers is closed.
 */
const emptyView = (name: string) => `export default {
  inheritAttrs: false,
  setup(_props, { attrs, expose }) {
    const ask = () => (window.answerDialog ?? (() => attrs.onHide?.()))('${name}', attrs);
    expose({ show: ask, hide() {} });
    if (attrs.onAnswer) setTimeout(ask);
    return () => null;
  },
}`;

/** Views show nothing here; their rules live in composables. Of what is loaded later only `lazy` is there. */
const withoutViews = (lazy: readonly string[]): Plugin => ({
  name: 'without-views',
  setup(builder) {
    builder.onResolve({ filter: /^\.\/page-texts$/ }, ({ resolveDir }) => ({
      path: join(resolveDir, 'zh/index.ts'),
    }));
    builder.onResolve({ filter: /./ }, ({ path, kind }) => {
      const isLeftOut = /\?(url|worker)$/.test(path) || (kind === 'dynamic-import' && !lazy.includes(path));
      return isLeftOut ? { path, namespace: 'left-out' } : undefined;
    });
    builder.onLoad({ filter: /./, namespace: 'left-out' }, () => ({ contents: 'export default undefined' }));
    builder.onLoad({ filter: /\.vue$/ }, ({ path }) => ({ contents: emptyView(basename(path, '.vue')) }));
    builder.onLoad({ filter: /\.css$/ }, () => ({ contents: '' }));
  },
});

/**
 * Loads a page's script as often as it is called, each time with modules and globals of its own: so several
 * members live in one process.
 */
export async function loadPages<Exports>(entry: string, lazy: readonly string[]) {
  const { outputFiles } = await build({
    entryPoints: [entry],
    absWorkingDir: ROOT,
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'page',
    platform: 'browser',
    target: 'node20',
    tsconfig: `${ROOT}/tsconfig.json`,
    define: { __VUE_OPTIONS_API__: 'false', __VUE_PROD_DEVTOOLS__: 'false' },
    plugins: [withoutViews(lazy)],
    logLevel: 'error',
  });
  const run = new Function(...GLOBALS, `${outputFiles[0]!.text}\nreturn page;`);

  return (
    network: FaultyNetwork,
    tellError: (...words: unknown[]) => void,
    url = 'http://localhost/',
  ): LoadedPage<Exports> => {
    const window = new Window({ url });
    const timers = ownTimers();
    const own = { fetch: network.fetch, WebSocket: network.socketClass(), console: quietConsole(tellError) };
    Object.assign(window, own, timers.globals);
    const values = GLOBALS.map((name) => {
      if (/^(window|self|globalThis)$/.test(name)) return window;
      const value = Reflect.get(window, name);
      return /EventListener$|^dispatchEvent$/.test(name) ? value.bind(window) : value;
    });
    return {
      window,
      exports: run(...values) as Exports,
      close() {
        timers.close();
        network.close();
      },
    };
  };
}

interface LoadedPage<Exports> {
  window: Window;
  exports: Exports;
  /** As a closed window: nothing of it runs on. */
  close(): void;
}
