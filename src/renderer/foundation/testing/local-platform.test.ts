/*
 * Runs the foundation's bundled code in a browser page against a local cloud server that is
 * started for these tests. The tests share one page, one server and one data folder, so the login
 * and the server's journal carry over from test to test. Code runs in the page through
 * `page.evaluate`, and a test then checks what it returned or what the journal recorded.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startLocalCloud, type LocalCloud } from '../../../../platform/local-cloud/server';
import { bundleForPage, startTestPages, type TestPages } from '../../../../tests/support/pages';
import type * as Foundation from './page-entry';

/**
 * Exists only inside the page, where the bundle defines it, so it can be used only in functions
 * given to `page.evaluate`.
 */
declare const foundation: typeof Foundation;

let dataFolder: string;
let cloud: LocalCloud;
let pages: TestPages;
let page: Page;

interface JournalEntry {
  path: string;
  fields: Record<string, any>;
}

async function journal(path: string): Promise<JournalEntry[]> {
  const response = await fetch(`${cloud.origin}/local/test/journal`);
  const entries = (await response.json()) as JournalEntry[];
  return entries.filter((entry) => entry.path === path);
}

beforeAll(async () => {
  dataFolder = await mkdtemp(join(tmpdir(), 'foundation-'));
  // Not awaited yet, so that bundling goes on while the server and the pages start; opening the
  // page waits for it.
  const script = bundleForPage('src/renderer/foundation/testing/page-entry.ts', 'foundation');
  // Port 0 conventionally asks the system for a free port, so addresses are built from
  // `cloud.origin`.
  cloud = await startLocalCloud({ port: 0, dataFolder, testMode: true });
  pages = await startTestPages();
  page = await pages.open({ script: await script });
  // The function runs in the page and can't see this module's variables, so the origin is handed
  // over as an argument.
  await page.evaluate((platform) => {
    // The setting is JSON text. Its id 1001 returns as `lesson_id` in the test of the reports.
    const bigClass = JSON.stringify({ id: '1001', app_id: 'demoshop' });
    foundation.installFakeShell({ config: { platform }, settings: { language: 'en', bigClass } });
  }, cloud.origin);
});
afterAll(async () => {
  // A start that failed halfway leaves later variables unset; `?.` still lets the rest be closed
  // and the folder removed.
  await pages?.close();
  await cloud?.close();
  await rm(dataFolder, { recursive: true, force: true });
});

test('a page logs in, is known afterwards, and learns why it is refused', async () => {
  const answers = await page.evaluate(async () => {
    const { HttpClient, LocalStore, failureText } = foundation;
    const http = new HttpClient('entrance');
    const login = (password: string) =>
      http.post<{ token: string }>('open/qv.big_class.login', { phone: '13800000001', type: 2, password });
    const refusal = await login('wrong').catch(failureText);
    // Must come before the next request, which passes no fields and so depends on the stored
    // login.
    LocalStore.setData(await login('demo1234'));
    const user = await http.post<object>('open/qv.big_class.wechat.training_login');
    return { refusal, user };
  });
  expect(answers).toMatchObject({
    refusal: 'Wrong phone number or password',
    user: { unionid: 'un_t1', is_teacher: 1 },
  });
});

test('a lesson command arrives with its lists, and its answer is given back', async () => {
  const path = 'base/qv.big_class.get_conf';
  // Prepares the server's answer for this path, so it has to finish before the page sends the
  // command.
  await fetch(`${cloud.origin}/local/test/next`, {
    method: 'POST',
    body: JSON.stringify({ path, code: 0, data: { enable_double_stream: 1 } }),
  });
  const config = await page.evaluate((asked) => {
    const fields = { app_id: 'demoshop', grey_key_set: ['bclass_trtc_render_mode', 'enable_double_stream'] };
    return foundation.BigClassHttp.post(asked, fields);
  }, path);
  expect(config).toEqual({ enable_double_stream: 1 });
  expect((await journal(path))[0]!.fields).toMatchObject({
    app_id: 'demoshop',
    grey_key_set: ['bclass_trtc_render_mode', 'enable_double_stream'],
  });
});

test('every kind of report arrives', async () => {
  await page.evaluate(() => {
    foundation.installAnalytics();
    window.sensors!.track('view_page', { page_id: 'test' });
    foundation.captureException(new Error('Broken view'));
    foundation.bigClassKpiReport({ step: { name: 'login' } }, { kpi_key: 'imInit' });
    foundation.reportError(foundation.ErrorTypes.IM, { code: 6014 });
  });
  // The page doesn't wait for its reports, so the journal is read again until it matches or
  // `waitFor` gives up. Arrays must also agree in length, so a report that arrives twice fails the
  // test.
  const arrived = (path: string, fields: object[]) =>
    vi.waitFor(async () => {
      expect((await journal(path)).map((entry) => entry.fields)).toMatchObject(fields);
    });
  await arrived('local/analytics', [{ event: 'view_page', properties: { page_id: 'test' } }]);
  await arrived('local/monitor', [{ message: 'Broken view' }]);
  await arrived('report/alive_information', [
    { kpi_key: 'imInit', params: { lesson_id: '1001', step: { name: 'login' } } },
  ]);
  await arrived('log/qv.big_class.log.error_report', [{ error_type: '10000', is_front: '1' }]);
});
