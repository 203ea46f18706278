/*
 * Checks the language in which the help page answers: the query goes before the browser's header,
 * and Chinese remains when neither names a language.
 */
import { expect, test } from 'vitest';
import { startTestPlatform } from '../../test-platform';

test.each([
  ['in the language of the client that opens them', '?language=en', 'zh-CN', '<h1>Help center</h1>'],
  ['in the language of the browser, for everybody else', '', 'en-GB,en;q=0.9', '<h1>Help center</h1>'],
  ['in Chinese without any', '', '*', '<h1>帮助中心</h1>'],
])('pages are %s', async (_name, query, accepted, heading) => {
  const { cloud, close } = await startTestPlatform();
  const headers = { 'accept-language': accepted };
  expect(await (await fetch(`${cloud.origin}/local/help${query}`, { headers })).text()).toContain(heading);
  await close();
});
