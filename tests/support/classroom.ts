import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import type { PageName } from '@common/pages';
import { pageAt, startProgram } from './client';
import { inTime } from './until';

/** Several clients start at once, perhaps on a busy machine. */
const OPENING_MS = 120_000;
const VIEWERS = 'Pages: DevTools: ';

export interface Classroom {
  /** Address of its platform. */
  platform: string;
  /** An open window of a member: `page('teacher', 'bigClass')`. */
  page(member: string, name: PageName): Promise<Page>;
  /** Ends a member's client at once, as a crash does. */
  kill(member: string): Promise<void>;
  /** Asks a test hook of the platform. */
  hook(name: string, body?: object): Promise<any>;
  end(): Promise<void>;
}

export interface Live extends Classroom {
  viewers: Page[];
}

/** A class whose members are in the room, each in a client of their own; arguments as in the README. */
export const openClassroom = async (...args: string[]): Promise<Classroom> =>
  (await openGroup('classroom', args)).group;

/** A live whose teachers are in the room. */
export async function openLive(...args: string[]): Promise<Live> {
  const { group, script } = await openGroup('live', args);
  const browser = await chromium.connectOverCDP((await script.line(VIEWERS)).slice(VIEWERS.length));
  const pages = browser.contexts().flatMap((context) => context.pages());
  return { ...group, viewers: pages.filter((page) => page.url().includes('/alive/')) };
}

async function openGroup(command: 'classroom' | 'live', args: string[]) {
  const program = fileURLToPath(new URL(`../../scripts/${command}.mjs`, import.meta.url));
  const script = startProgram(program, '--headless', '--built', ...args);
  try {
    await inTime('all members are in the room', script.line('Ready'), OPENING_MS);
  } catch (error) {
    script.process.kill();
    throw error;
  }
  const platform = (await script.line('Platform: ')).slice('Platform: '.length);
  const memberOf = async (name: string) =>
    /process (\d+), DevTools: (\S+)/.exec(await script.line(`${name}: `))!.slice(1) as [string, string];
  const group: Classroom = {
    platform,
    page: async (member, name) => pageAt((await memberOf(member))[1], name),
    kill: async (member) => void process.kill(Number((await memberOf(member))[0]), 'SIGKILL'),
    async hook(name, body) {
      const request = body && { method: 'POST', body: JSON.stringify(body) };
      return (await fetch(`${platform}/local/test/${name}`, request)).json();
    },
    async end() {
      script.process.kill();
      await script.ended;
    },
  };
  return { group, script };
}

const DEVICE_TEST = ['能听到', '能看到', '能看到', '完成'];

async function pressAll(page: Page, names: string[]): Promise<void> {
  for (const name of names) await page.getByRole('button', { name, exact: true }).dispatchEvent('click');
}

/** It covers a live at each visit. */
export const passDeviceTest = (page: Page) => pressAll(page, DEVICE_TEST);

/** The guide and the device test cover the room at a first visit. */
export const passWelcome = (page: Page) => pressAll(page, ['跳过', ...DEVICE_TEST]);
