/*
 * Runs a live on a test platform, restarts its server and checks what is left of the live.
 * `startLive` prepares two teachers, a running stream and two linked students. Each test then
 * restarts the platform, lets some members return or none, and moves the clock past the time
 * allowed for returning.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestPlatform } from '../../test-platform';

const HOME = '_live_client_sever/_live_client';
const LIVE = { alive_id: 'live_1', app_id: 'demoshop' };
const [APP, ROOM] = ['1400100002', '911001'];

async function startLive() {
  const platform = await startTestPlatform();
  onTestFinished(() => platform.close());
  const [host, teacher] = [await platform.login('13800000001'), await platform.login('13800000002')];
  for (const [user, client] of [
    [host, 'pc1'],
    [teacher, 'pc2'],
  ] as const) {
    await user.get(`${HOME}/set_current_teacher`, { ...LIVE, request_union_id: client });
    await user.get(`${HOME}/v2/enter_room`, LIVE);
  }
  // Plays a viewer's client through the platform's `live` hook, while the teachers use the
  // ordinary commands.
  const act = (user_id: string, name: string) =>
    platform.hook('live', { alive_id: LIVE.alive_id, user_id, act: name });
  await host.get(`${HOME}/v2/join_live`, { ...LIVE, camera_on: 1, mic_on: 1 });
  await host.get(`${HOME}/start_live`, LIVE);
  await host.get('_alive/client/change_lecturer', LIVE);
  const room = () => host.get(`${HOME}/v2/room_info`, LIVE);
  await vi.waitFor(async () => expect((await room()).push_state).toBe(1), 3000);
  for (const student of ['u_s1', 'u_s3']) {
    await act(student, 'enter');
    await host.get(`${HOME}/connect/invite_connect`, { ...LIVE, invite_user_id: student });
    await act(student, 'accept');
    await act(student, 'connected');
  }
  // Looked up anew at each call, so that checks after a restart read the platform's current data
  // and not an object from before it.
  const studio = () => platform.cloud.services.world.data.lives.live_1!.studio!;
  return { platform, host, act, room, studio };
}

test('a live goes on after a restart of its server, without those who don’t come back', async () => {
  const { platform, act, room, studio } = await startLive();
  const { views } = studio();
  await platform.restart();
  platform.cloud.services.media.enter(APP, ROOM, 'u_t1');
  await act('u_s1', 'enter');
  // `u_s3` hasn't come back, but his link lasts until the time for returning is over.
  expect(Object.keys(studio().connections)).toEqual(['u_s1', 'u_s3']);

  // One second more than the 30 that `awaitReturns` allows, so its check has fallen due.
  await platform.hook('clock', { seconds: 31 });
  await vi.waitFor(() => expect(Object.keys(studio().presences)).toEqual(['u_t1']));
  expect(await room()).toMatchObject({ push_state: 1, main_user_id: 'u_t1' });
  expect(Object.keys(studio().connections)).toEqual(['u_s1']);
  expect(studio().viewers.u_s3!.online).toBe(false);
  expect(studio().views).toBe(views);
});

test('a presenter who doesn’t come back after a restart of the server ends his stream, and enters unasked', async () => {
  const { platform, host, room } = await startLive();
  await platform.restart();
  expect((await room()).push_state).toBe(1);
  expect(await host.get(`${HOME}/get_teacher_online_status`, LIVE)).toMatchObject({ source: [] });
  // Nobody has entered again, so the check ends the presenter's part and with it the stream.
  await platform.hook('clock', { seconds: 31 });
  await vi.waitFor(async () => expect(await room()).toMatchObject({ push_state: 0, main_user_id: '' }));
});
