/*
 * Runs one test platform and lets users of a class work on its whiteboard, either through a real
 * page or by plain requests to the board's addresses. Both ways first put the user into the
 * class's lesson in the platform's data and then sign for them, so a class needs no setup before
 * its first use. The platform, the browser pages and the bundled page script are shared by all
 * classes until the room is closed.
 */
import type { Page } from 'playwright-core';
import { isStudentId } from '@common/member-ids';
import { BIG_CLASS_APP_ID } from '../../platform/local-cloud/app-ids';
import { startTestPlatform, type TestPlatform } from '../../platform/local-cloud/test-platform';
import { boardAddress, boardHeaders } from '../../platform/whiteboard/sync/history';
import { bundleForPage, startTestPages } from './pages';

/** Real pages with boards on a platform of their own. */
export interface BoardRoom {
  platform: TestPlatform;
  /** The page's `member` is the one that has entered. */
  enter(classId: string, userId: string, options?: EnterOptions): Promise<Page>;
  /** Records of a client that has no board here go into the class's history. */
  write(classId: string, userId: string, records: object[]): Promise<void>;
  /** Gives the picture's address. */
  upload(classId: string, userId: string, picture: Uint8Array<ArrayBuffer>): Promise<string>;
  close(): Promise<void>;
}

export interface EnterOptions {
  isOnline?: boolean;
  /** CSS pixels */
  width?: number;
  height?: number;
}

export async function openBoardRoom(): Promise<BoardRoom> {
  const platform = await startTestPlatform();
  const pages = await startTestPages();
  const script = await bundleForPage('tests/support/board-member.ts', 'support');
  const { origin: server, services } = platform.cloud;
  const { lessons } = services.world.data;

  /** Signs in a member of the board's class, "lu_0_2" or "lt_0_1". */
  function sign(classId: string, userId: string): string {
    // A class seen for the first time becomes a copy of lesson 1001, which must therefore exist.
    // The copy is shallow, so it needs a `people` array of its own; otherwise new members would
    // land in the template's list too.
    const { people } = (lessons[classId] ??= { ...lessons['1001']!, id: '0', room_id: classId, people: [] });
    // "lu_0_2" splits into "lu", "0" and "2", so its `unionid` is "2"; an id needs all three
    // parts.
    people.push({ unionid: userId.split('_')[2]!, role: isStudentId(userId) ? 1 : 0 });
    return services.signatures.sign(BIG_CLASS_APP_ID, userId);
  }

  const accessOf = (classId: string, userId: string) => ({
    server,
    classId,
    appId: BIG_CLASS_APP_ID,
    userId,
    signature: sign(classId, userId),
  });
  return {
    platform,
    // The default size has the ratio given to the board below: 880 / 400 = 2.2 = 11 / 5. Another
    // ratio here makes the container differ from the board's shape.
    async enter(classId, userId, { isOnline = true, width = 880, height = 400 } = {}) {
      const style = `width:${width}px;height:${height}px`;
      const page = await pages.open({
        script,
        html: `<!doctype html><body style="margin:0"><div id="content" style="${style}"></div>`,
      });
      const settings = {
        id: 'content',
        classId,
        sdkAppId: Number(BIG_CLASS_APP_ID),
        userId,
        userSig: sign(classId, userId),
        server,
        styleConfig: { config: { ratio: '11:5' } },
      };
      // Waits until the board has its history and a frame has passed, so the caller gets a page
      // that is ready to use. `member` and `board` go on `window` because later evaluations cannot
      // see this function's variables.
      await page.evaluate(
        async ([own, online]) => {
          const scope = window as any;
          scope.member = await scope.support.enterBoard(own, online);
          scope.board = scope.member.board;
        },
        [settings, isOnline] as const,
      );
      return page;
    },
    async write(classId, userId, records) {
      const access = accessOf(classId, userId);
      const body = JSON.stringify({ records });
      await fetch(`${boardAddress(access)}/records`, { method: 'POST', headers: boardHeaders(access), body });
    },
    async upload(classId, userId, picture) {
      const access = accessOf(classId, userId);
      // The picture's type comes last so that it wins over any content type among the board's
      // headers.
      const headers = { ...boardHeaders(access), 'content-type': 'image/png' };
      const answer = await fetch(`${boardAddress(access)}/files`, { method: 'POST', headers, body: picture });
      return (await answer.json()).url;
    },
    async close() {
      // Pages go first, as their boards still talk to the platform.
      await pages.close();
      await platform.close();
    },
  };
}

/** Draws with the mouse from point to point. */
export async function drag(page: Page, points: [number, number][], steps = 8): Promise<void> {
  // The way to the first point is made with the button up, so it draws nothing. Three points give
  // two strokes of 8 moves each; a single point is just a click, and an empty list fails.
  const [first, ...rest] = points;
  await page.mouse.move(...first!);
  await page.mouse.down();
  for (const point of rest) await page.mouse.move(...point, { steps });
  await page.mouse.up();
}
