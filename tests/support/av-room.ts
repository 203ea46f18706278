import type { Page } from 'playwright-core';
import { BIG_CLASS_APP_ID } from '../../platform/local-cloud/app-ids';
import type { LocalCloudOptions } from '../../platform/local-cloud/server';
import { startTestPlatform, type TestPlatform } from '../../platform/local-cloud/test-platform';
import type { AvAccount, AvMember } from './av-member';
import { bundleForPage, startTestPages, type TestPages } from './pages';

declare const av: typeof import('./av-member');
declare let member: AvMember;
declare let account: AvAccount;

/** Pages with an engine each, against the real hub. In a page, `member` and `account` are its own. */
export class AvRoomPages {
  private readonly opened: Page[] = [];

  private constructor(
    readonly platform: TestPlatform,
    readonly pages: TestPages,
    private readonly script: string,
  ) {}

  static async start(
    switches: string[] = [],
    options: Partial<LocalCloudOptions> = {},
  ): Promise<AvRoomPages> {
    const [platform, pages, script] = await Promise.all([
      startTestPlatform(options),
      startTestPages(switches),
      bundleForPage('tests/support/av-member.ts', 'av'),
    ]);
    return new AvRoomPages(platform, pages, script);
  }

  /** A page with an engine that has not entered yet. */
  async open(roomId: number, userId: string, options: Partial<AvAccount> = {}): Promise<Page> {
    const page = await this.pages.open({ script: this.script });
    this.opened.push(page);
    const { origin, services } = this.platform.cloud;
    const userSig = services.signatures.sign(BIG_CLASS_APP_ID, userId);
    await page.evaluate(
      async (given) => {
        account = given;
        member = await av.AvMember.create(given);
      },
      { address: origin, appId: Number(BIG_CLASS_APP_ID), roomId, userId, userSig, ...options },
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

  /** Closes all pages, so that pictures of one test do not slow down the next. */
  async clear(): Promise<void> {
    await Promise.all(this.opened.splice(0).map((page) => page.context().close()));
  }

  async close(): Promise<void> {
    await this.pages.close();
    await this.platform.close();
  }
}
