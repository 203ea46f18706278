import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { AvMember } from '../../../tests/support/av-member';
import { bundleForPage, startTestPages, type TestPages } from '../../../tests/support/pages';
import { NEWS, TencentRooms } from '../../../tests/support/tencent-rooms';
import { AppScene, RoleType } from '../constants';

/**
 * Exists only in the page, where the bundled script defines it; here it is just a type.
 */
declare const cloud: typeof import('../../../tests/support/tencent-av');
declare let member: AvMember;

const { TRTCRoleAnchor: anchor, TRTCRoleAudience: audience } = RoleType;
const ENTRY = {
  appId: 1400100001,
  roomId: 5,
  userId: 'lu_ben',
  userSig: 'a-secret-signature',
  scene: AppScene.TRTCAppSceneLIVE,
};

let pages: TestPages;
let page: Page;
/**
 * Requested hosts and console lines gather over all tests, so later checks see those of earlier
 * tests, too.
 */
const hosts: string[] = [];
const lines: string[] = [];
beforeAll(async () => {
  // Not awaited yet, so the bundle is built while the pages start.
  const script = bundleForPage('tests/support/tencent-av.ts', 'cloud');
  pages = await startTestPages();
  page = await pages.open();
  // Has to be in place before the script is added, or early requests could slip past it.
  await page.route(/^https:/, (route) => {
    hosts.push(new URL(route.request().url()).hostname);
    return route.abort();
  });
  page.on('console', (line) => lines.push(`${line.type()} ${line.text()}`));
  await page.addScriptTag({ content: await script });
});
beforeEach(() => page.evaluate(() => void (member = cloud.createMember())));
afterAll(() => pages.close());

test('an entry without a network fails with the known code, and no secret or statistics go out', async () => {
  const heard = await page.evaluate(async (entry) => {
    const [entered] = await member.enter(entry);
    return { entered, error: await member.next('onError') };
  }, ENTRY);
  // The message must end in digits and commas, so codes are let through and the SDK's texts are
  // not.
  expect(heard).toEqual({ entered: -3301, error: [-3301, expect.stringMatching(/: [\d, ]+$/)] });
  expect(lines.join('\n')).not.toContain(ENTRY.userSig);
  expect(hosts.filter((host) => !host.startsWith('schedule.'))).toEqual([]);
});

test('what happens in the room is told as in all others', async () => {
  const rooms = await TencentRooms.open(page);
  // Functions handed to the page lose their surroundings, so name and values travel as arguments.
  const next = (name: string, values?: unknown[]) =>
    page.evaluate(([name, values]) => member.next(name as 'onError', values), [name, values] as const);
  const send = (text: string) => page.evaluate((text) => member.engine.sendCustomCmdMsg(1, text), text);

  await page.evaluate((entry) => member.enter(entry), { ...ENTRY, role: audience });
  await next('onRemoteUserEnterRoom', ['lt_anna']);
  await page.evaluate((role) => member.engine.switchRole(role), anchor);
  await next('onSwitchRole', [0]);
  expect(await send('up')).toBe(true);

  const [camera, screen, sound] = [1, 4, 8];
  // One bit for each thing published: 1, 4 and 8 together make 13.
  const flag = camera | screen | sound;
  rooms.tell(NEWS.published, { userList: [{ userId: 'lt_anna', srcTinyId: 'anna', flag }] });
  await next('onUserSubStreamAvailable', ['lt_anna', 1]);
  // The text goes in as base64 and has to come out decoded, with the sender's `srcTinyId` turned
  // back into the user.
  rooms.tell(NEWS.command, { srcTinyId: 'anna', cmdId: 2, streamSeq: 5, msg: btoa('hello') });
  await next('onRecvCustomCmdMsg', ['lt_anna', 2, 5, 'hello']);

  rooms.setReachable(false);
  await next('onTryToReconnect');
  // A command during the break is refused, not kept for later.
  expect(await send('lost')).toBe(false);
  rooms.setReachable(true);
  await next('onConnectionRecovery');
  rooms.tell(NEWS.removed, { reason: 'room_disband' });
  expect(await next('onExitRoom')).toEqual([2]);
});

test('the SDK takes our pictures and sound, and every change of them', async () => {
  const found = await page.evaluate(async (entry) => {
    const { Sdk } = cloud;
    // Bound, because `create` is called below without its class.
    const create = Sdk.create.bind(Sdk);
    let client = create();
    // Catches the client that the room makes for itself, so the test can look at the tracks inside
    // it.
    Sdk.create = () => (client = create());
    // Lets the entry succeed without a cloud; the rest of the SDK works as usual on the page's
    // devices.
    Sdk.prototype.enterRoom = async () => {};
    await cloud.platform.prepare();
    const { engine } = member;
    // Polls, as the SDK raises nothing to wait for here; a condition that never holds ends with
    // the test's time limit.
    const until = async (isTrue: () => boolean) => {
      while (!isTrue()) await new Promise((resolve) => setTimeout(resolve, 20));
    };
    const widthOf = (streamType: 'main' | 'sub') =>
      client.getVideoTrack({ streamType: streamType as never })?.getSettings().width ?? 0;

    engine.startLocalPreview(null);
    engine.startLocalAudio();
    engine.startScreenCapture(null, 2);
    await member.enter(entry);
    await until(() => widthOf('main') > 0 && widthOf('sub') > 0 && client.getAudioTrack() !== null);
    const camera = client.getVideoTrack();
    engine.setBeautyStyle(1, 5, 5, 0);
    // Another track object shows that the changed picture has replaced the one before.
    await until(() => client.getVideoTrack() !== camera);
    engine.setVideoEncoderParam({ videoResolution: 2, videoFps: 15, videoBitrate: 100 });
    await until(() => widthOf('main') === 320);
    // Replaced copies get stopped, so this makes sure that the ones in use were not among them.
    const states = [client.getVideoTrack(), client.getAudioTrack()].map((track) => track?.readyState);

    engine.stopScreenCapture();
    engine.stopLocalAudio();
    await until(() => widthOf('sub') === 0 && client.getAudioTrack() === null);
    return { states, errors: member.count('onError') };
  }, ENTRY);
  expect(found).toEqual({ states: ['live', 'live'], errors: 0 });
  // Failures to send are only written as warnings, so without this check they would go unnoticed.
  expect(lines.filter((line) => line.startsWith('warning'))).toEqual([]);
});
