import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import type { PageName } from '@common/pages';
import { pageAt, startProgram } from './client';
import { inTime } from './until';

/** Several clients start at once, perhaps on a busy machine. */
const OPENING_MS = 120_000;
const SCRIPT = fileURLToPath(new URL('../../scripts/classroom.mjs', import.meta.url));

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

/** A class whose members are in the room, each in a client of their own; arguments as in the README. */
export async function openClassroom(...args: string[]): Promise<Classroom> {
  const script = startProgram(SCRIPT, '--headless', '--built', ...args);
  try {
    await inTime('all members are in the room', script.line('Ready'), OPENING_MS);
  } catch (error) {
    script.process.kill();
    throw error;
  }
  const platform = (await script.line('Platform: ')).slice('Platform: '.length);
  const memberOf = async (name: string) =>
    /process (\d+), DevTools: (\S+)/.exec(await script.line(`${name}: `))!.slice(1) as [string, string];
  return {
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
}

/** The guide and the device test cover the room at a first visit. */
export async function passWelcome(page: Page): Promise<void> {
  for (const name of ['跳过', '能听到', '能看到', '能看到', '完成']) {
    await page.getByRole('button', { name, exact: true }).dispatchEvent('click');
  }
}
