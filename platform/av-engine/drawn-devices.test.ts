/*
 * Checks, in real browser pages, what the engine offers on a machine without cameras. The browser
 * is started with a device count of 0. One test expects drawn cameras that move and can be
 * switched, the other expects a warning and an empty list for an account with another address. The
 * functions given to `evaluate` run inside the page, so they use the page's globals and hand back
 * plain values for the checks here.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AvAccount, AvMember } from '../../tests/support/av-member';
import { AvRoomPages } from '../../tests/support/av-room';

/**
 * Declared for the types only: the values exist in the page, not in the test's own process.
 */
declare const av: typeof import('../../tests/support/av-member');
declare let member: AvMember;
declare let account: AvAccount;

let room: AvRoomPages;
beforeAll(async () => {
  room = await AvRoomPages.start(['--use-fake-device-for-media-stream=device-count=0']);
});
afterAll(() => room.close());

test('without cameras, drawn ones move, can be told apart and be changed while they run', async () => {
  const [page] = await Promise.all([room.enter(1, 'lu_ben'), room.enter(1, 'lt_anna')]);
  const seen = await page.evaluate(async () => {
    const { engine } = member;
    await member.next('onUserVideoAvailable', ['lt_anna', 1]);
    engine.startRemoteView('lt_anna', av.addView('lt_anna'));
    // The pictures can be compared only once the remote one is showing.
    await member.next('onFirstVideoFrame', ['lt_anna']);
    const [anna, ben] = ['lt_anna', 'own'].map(av.lookAt);
    const cameras = engine.getCameraDevicesList();
    engine.setCurrentCameraDevice(cameras[1]!.deviceId);
    // Gives the newly chosen camera half a second before movement is measured.
    await new Promise((resolve) => setTimeout(resolve, 500));
    // `differences` uses pictures taken before the switch, `moves` is measured after it. Values
    // count as different from 11 apart: 100 and 111 do, 100 and 110 do not.
    return {
      cameras: cameras.length,
      current: engine.getCurrentCameraDevice().deviceId === cameras[1]!.deviceId,
      differences: anna!.filter((value, at) => Math.abs(value - ben![at]!) > 10).length,
      moves: [await av.movement('lt_anna'), await av.movement('own')],
      problems: member.count('onError') + member.count('onWarning'),
    };
  });
  expect(seen).toMatchObject({ cameras: 3, current: true, problems: 0 });
  expect(seen.differences).toBeGreaterThan(500);
  // The smaller of the two movements is checked, so both the remote and the own picture must move.
  expect(Math.min(...seen.moves)).toBeGreaterThan(2);
});

test('on a platform for others, a missing camera is reported and not replaced', async () => {
  const page = await room.open(2, 'lt_anna');
  const seen = await page.evaluate(async () => {
    // Only the address differs from the account of the page.
    const far = await av.AvMember.create({ ...account, address: 'https://class.example' });
    far.engine.startCameraDeviceTest(av.addView('test'));
    const [code] = await far.next('onWarning');
    return { code, cameras: far.engine.getCameraDevicesList(), current: far.engine.getCurrentCameraDevice() };
  });
  // With no device and no drawn ones, the current camera is a record with empty texts, not
  // undefined.
  expect(seen).toEqual({ code: 1111, cameras: [], current: { deviceId: '', deviceName: '' } });
});
