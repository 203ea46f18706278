import type { ShellStartOptions } from '../contract';
import { PAGE_HOST, PAGE_ORIGIN, type PagePort } from './page-port';

/** Switches that hold a list: a second one of the same name would replace the first. */
const LISTS = ['--host-resolver-rules', '--disable-features', '--enable-features'];

/** The browser warns of some of these switches in each window. */
export const NO_WARNINGS = '--test-type';

function joinLists(switches: string[]): string[] {
  const joined = new Map<string, string>();
  for (const text of switches) {
    const [name = '', ...rest] = text.split('=');
    const before = joined.get(name);
    const isList = LISTS.includes(name) && before !== undefined;
    joined.set(name, isList ? `${before},${rest.join('=')}` : text);
  }
  return [...joined.values()];
}

/** Without them the browser does not start, or not on the right display. */
export function systemSwitches({ headless }: Pick<ShellStartOptions, 'headless'>): string[] {
  if (process.platform !== 'linux') return [];
  return [
    // Wayland lets no program place its windows.
    ...(!headless && process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
    // The browser refuses to run as root with its sandbox.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ];
}

/** Linux has an environment variable for it, see `languageVariables`. */
function languageSwitches(language: string | undefined): string[] {
  if (!language || process.platform === 'linux') return [];
  return process.platform === 'darwin' ? ['-AppleLanguages', `(${language})`] : [`--lang=${language}`];
}

export const languageVariables = (language: string | undefined): NodeJS.ProcessEnv =>
  language ? { LANGUAGE: language.replace('-', '_') } : {};

export function switchesOf(options: ShellStartOptions, profile: string, pages: PagePort): string[] {
  return joinLists([
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    `--app=${PAGE_ORIGIN}${pages.startPath}`,
    `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${pages.port}`,
    ...languageSwitches(options.language),
    NO_WARNINGS,
    '--no-first-run',
    '--no-default-browser-check',
    // The profile holds nothing for the system's key ring, which would ask the user to unlock it.
    '--password-store=basic',
    '--js-flags=--expose-gc',
    '--max-active-webgl-contexts=32',
    '--autoplay-policy=no-user-gesture-required',
    // A live goes on in minimised and covered windows.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    '--disable-features=WebRtcHideLocalIpsWithMdns',
    // Media keys and headset buttons would pause the videos and music of a class.
    '--disable-features=HardwareMediaKeyHandling',
    // This feature compiles module scripts anew in each window, past the cache of compiled code.
    '--disable-features=BackgroundResourceFetch',
    ...(options.disableGpu ? ['--disable-gpu'] : []),
    // Without a size its screen would be too small for any room.
    ...(options.headless ? ['--headless', '--screen-info={1920x1080}'] : []),
    ...systemSwitches(options),
    ...(options.debugPort === undefined ? [] : [`--remote-debugging-port=${options.debugPort}`]),
    ...(options.switches ?? []),
  ]);
}
