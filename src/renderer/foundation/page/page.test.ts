/*
 * Installs a page in an app and reads it back with `usePage`. `runWithContext` lets `inject` work
 * without a component; before `app.use` it finds no page, and `usePage` throws.
 */
import { createApp } from 'vue';
import { expect, test } from 'vitest';
import { BridgeBase } from '../bridge/bridge-base';
import { createPage, usePage, type Page } from './page';

interface TestPage extends Page {
  services: { greet(): string };
}
const useTestPage = usePage<TestPage>;

test('views reach the objects of their page, and only inside of one', () => {
  const app = createApp({});
  expect(() => app.runWithContext(useTestPage)).toThrow('createPage');
  app.use(createPage<TestPage>({ ipc: new BridgeBase(), services: { greet: () => 'hello' } }));
  expect(app.runWithContext(useTestPage).services.greet()).toBe('hello');
});
