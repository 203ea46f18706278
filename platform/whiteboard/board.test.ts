import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startLocalCloud, type LocalCloud } from '../local-cloud/server';
import { bundleForPage, startTestPages, type TestPages } from '../../tests/support/pages';

const APP = '1400000001';
const dataFolder = mkdtempSync(join(tmpdir(), 'board-'));
let cloud: LocalCloud;
let pages: TestPages;
let script: string;

beforeAll(async () => {
  cloud = await startLocalCloud({ port: 0, dataFolder, testMode: true });
  pages = await startTestPages();
  script = await bundleForPage('platform/whiteboard/index.ts', 'whiteboard');
});

afterAll(async () => {
  await pages.close();
  await cloud.close();
  rmSync(dataFolder, { recursive: true, force: true });
});

/** A member's page with a board; records go where `deliver` takes them, as the room's messages do. */
async function openBoard(
  classId: string,
  userId: string,
  deliver: (from: string, record: unknown) => void = () => {},
): Promise<Page> {
  const page = await pages.open({
    script,
    html: '<!doctype html><body style="margin:0"><div id="content" style="width:880px;height:400px"></div>',
  });
  page.on('pageerror', (error) => expect.fail(`${userId}: ${error.message}`));
  await page.exposeFunction('deliver', (record: unknown) => deliver(userId, record));
  await page.evaluate(
    (settings) =>
      new Promise<void>((ready) => {
        const scope = window as any;
        scope.events = [];
        const board = new scope.whiteboard.TEduBoard(settings);
        scope.board = board;
        board.on('TEB_SYNCDATA', (record: unknown) => scope.deliver(record));
        for (const name of [
          'TEB_GOTOBOARD',
          'TEB_SWITCHFILE',
          'TEB_GOTOSTEP',
          'TEB_ADDBOARD',
          'TEB_WARNING',
        ]) {
          board.on(name, (...values: unknown[]) => scope.events.push([name, ...values]));
        }
        board.on('TEB_HISTROYDATA_SYNCCOMPLETED', ready);
      }),
    {
      id: 'content',
      classId,
      sdkAppId: APP,
      userId,
      userSig: cloud.services.signatures.sign(APP, userId),
      server: cloud.origin,
      styleConfig: { config: { ratio: '11:5' } },
    },
  );
  return page;
}

async function drag(page: Page, points: [number, number][]): Promise<void> {
  const [first, ...rest] = points;
  await page.mouse.move(...first!);
  await page.mouse.down();
  for (const point of rest) await page.mouse.move(...point, { steps: 8 });
  await page.mouse.up();
}

const stateOf = (page: Page) => page.evaluate(() => (window as any).board.getState());
const pixelsOf = (page: Page) =>
  page.evaluate(async () => {
    const { board } = window as any;
    return new Promise<string>((done) => {
      board.on('TEB_SNAPSHOT', ({ image }: { image: string }) => done(image));
      board.snapshot();
    });
  });

test('two people who draw at once, and one who comes late, see the same board', async () => {
  const members = new Map<string, Page>();
  // Messages take their time and reach members in different orders.
  const deliver = (from: string, record: unknown) => {
    for (const [userId, page] of members) {
      if (userId === from) continue;
      setTimeout(
        () => void page.evaluate((value) => (window as any).board.addSyncData(value), record),
        userId === 'lt_1' ? 5 : 60,
      );
    }
  };
  members.set('lt_1', await openBoard('901', 'lt_1', deliver));
  members.set('lu_2', await openBoard('901', 'lu_2', deliver));
  const [teacher, student] = [...members.values()] as [Page, Page];
  await student.evaluate(() => (window as any).board.setBrushColor('#0000ff'));

  await Promise.all([
    drag(teacher, [
      [100, 100],
      [500, 300],
      [700, 100],
    ]),
    drag(student, [
      [100, 300],
      [400, 100],
      [700, 300],
    ]),
  ]);
  await teacher.evaluate(() => (window as any).board.setToolType(6));
  await drag(teacher, [
    [200, 50],
    [300, 200],
  ]);
  await drag(student, [
    [50, 50],
    [60, 350],
  ]);
  await student.evaluate(() => (window as any).board.undo());
  await expect
    .poll(async () => JSON.stringify(await stateOf(student)) === JSON.stringify(await stateOf(teacher)))
    .toBe(true);

  const late = await openBoard('901', 'lu_3');
  const wanted = await stateOf(teacher);
  expect(wanted.boards[0].elements).toHaveLength(3);
  expect(await stateOf(late)).toEqual(wanted);
  expect(await pixelsOf(late)).toBe(await pixelsOf(teacher));
  expect(await pixelsOf(student)).toBe(await pixelsOf(teacher));
});

test('clearing spares what others draw at that moment, and can be undone', async () => {
  const records: unknown[] = [];
  const teacher = await openBoard('902', 'lt_1', (_from, record) => records.push(record));
  const student = await openBoard('902', 'lu_2');
  await drag(teacher, [
    [100, 100],
    [300, 300],
  ]);
  await drag(student, [
    [400, 100],
    [600, 300],
  ]);
  await teacher.evaluate(() => (window as any).board.clear());
  await expect.poll(() => records.length).toBeGreaterThan(2);
  await student.evaluate((all) => all.forEach((one) => (window as any).board.addSyncData(one)), records);

  const left = (await stateOf(student)).boards[0].elements;
  expect(left).toHaveLength(1);
  await teacher.evaluate(() => (window as any).board.undo());
  expect((await stateOf(teacher)).boards[0].elements).toHaveLength(1);
});

test('pages and files: events come after the call, the new board inside it', async () => {
  const page = await openBoard('903', 'lt_1');
  const result = await page.evaluate(async () => {
    const { board, events } = window as any;
    const added = board.addBoard();
    const inside = events.map(([name]: [string]) => name);
    const fid = board.addTranscodeFile({
      title: 'a.pptx',
      url: 'http://x/h5/index.html',
      pages: 3,
      resolution: '',
    });
    await new Promise((done) => setTimeout(done, 50));
    events.length = 0;
    board.nextBoard();
    board.nextStep();
    const before = events.length;
    await new Promise((done) => setTimeout(done, 50));
    const turned = events.map(([name]: [string]) => name);
    const info = board.getFileInfo(fid);
    const again = board.addTranscodeFile({ title: 'a.pptx', url: 'http://x/h5/index.html', pages: 3 });
    board.deleteFile(fid);
    return { added, inside, before, turned, info, same: again === fid, after: board.getCurrentFile() };
  });
  expect(result.added).toMatch(/^[0-9a-f]{8}#DEFAULT$/);
  expect(result.inside).toEqual(['TEB_ADDBOARD']);
  expect(result.before).toBe(0);
  expect(result.turned).toEqual(['TEB_GOTOBOARD', 'TEB_GOTOSTEP', 'TEB_GOTOSTEP']);
  expect(result.info).toMatchObject({ currentPageIndex: 1, pageCount: 3, slideStepData: [1, 1, 1] });
  expect(result.same).toBe(true);
  expect(result.after).toBe('#DEFAULT');
});

test('a stranger neither reads nor writes the history', async () => {
  const headers = { 'x-board-app': APP, 'x-board-user': 'lt_1', 'x-board-signature': '9999999999.00' };
  const address = `${cloud.origin}/local/board/901/records`;
  expect((await fetch(address, { headers })).status).toBe(403);
  expect((await fetch(address, { method: 'POST', headers, body: '{"records":[]}' })).status).toBe(403);
});
