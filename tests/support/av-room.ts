import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { startLocalCloud, type LocalCloud } from '../../platform/local-cloud/server';
import type { AvAccount, AvMember } from './av-member';
import { bundleForPage, startTestPages, type TestPages } from './pages';

declare const av: typeof import('./av-member');
declare let member: AvMember;
declare let account: AvAccount;

const APP_ID = 1400100001;

/** Pages with an engine each, against the real hub. In a page, `member` and `account` are its own. */
export class AvRoomPages {
  private readonly opened: Page[] = [];

  private constructor(
    private readonly folder: string,
    readonly cloud: LocalCloud,
    private readonly pages: TestPages,
    private readonly script: string,
  ) {}

  static async start(switches: string[] = []): Promise<AvRoomPages> {
    const folder = await mkdtemp(join(tmpdir(), 'av-'));
    const [cloud, pages, script] = await Promise.all([
      startLocalCloud({ port: 0, dataFolder: folder, testMode: true }),
      startTestPages(switches),
      bundleForPage('tests/support/av-member.ts', 'av'),
    ]);
    return new AvRoomPages(folder, cloud, pages, script);
  }

  /** A page with an engine that has not entered yet. */
  async open(roomId: number, userId: string, options: Partial<AvAccount> = {}): Promise<Page> {
    const page = await this.pages.open({ script: this.script });
    this.opened.push(page);
    const userSig = this.cloud.services.signatures.sign(String(APP_ID), userId);
    await page.evaluate(
      async (given) => {
        account = given;
        member = await av.AvMember.create(given);
      },
      { address: this.cloud.origin, appId: APP_ID, roomId, userId, userSig, ...options },
    );
    return page;
  }

  /** A page whose engine is in the room, with camera and microphone on. */
  async enter(roomId: number, userId: string, options: Partial<AvAccount> = {}): Promise<Page> {
    const page = await this.open(roomId, userId, options);
    await page.evaluate(async () => {
      member.engine.startLocalPreview(av.addView('own'));
      member.engine.startLocalAudio();
      await member.enter(account);
    });
    return page;
  }

  /** Ends all members: pictures of the last test need not run beside the next. */
  async clear(): Promise<void> {
    await Promise.all(this.opened.splice(0).map((page) => page.context().close()));
  }

  async steer(order: object): Promise<void> {
    const answer = await fetch(`${this.cloud.origin}/local/test/av`, {
      method: 'POST',
      body: JSON.stringify(order),
    });
    if (!answer.ok) throw new Error(await answer.text());
  }

  async look(): Promise<{ journal: Record<string, string[]> }> {
    const answer = await fetch(`${this.cloud.origin}/local/test/av`);
    return (await answer.json()) as { journal: Record<string, string[]> };
  }

  async close(): Promise<void> {
    await this.pages.close();
    await this.cloud.close();
    await rm(this.folder, { recursive: true });
  }
}
