/*
 * Drives the engine inside browser pages and judges it by the events it raises, the pixels its
 * views show and the volumes it reports. One `AvRoomPages` serves all tests and is cleared after
 * each. Functions given to `evaluate` run in the page: they use its globals, take other values as
 * arguments and hand plain data back for the expectations. Where no event marks the end of a step,
 * a test polls or waits a fixed time, so a missing answer shows up as a timeout.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { AvAccount, AvMember } from '../../tests/support/av-member';
import { AvRoomPages } from '../../tests/support/av-room';
import { toneUrl } from '../../tests/support/tone';

/**
 * These exist in the page, not in the test process; the declarations only let the functions for
 * `evaluate` pass the type check.
 */
declare const av: typeof import('../../tests/support/av-member');
declare let member: AvMember;
declare let account: AvAccount;

/**
 * Stream type of a shared screen in `startRemoteView` and `onFirstVideoFrame`, where the camera
 * has 0. It is handed to the page as an argument.
 */
const SUB = 2;

let room: AvRoomPages;
beforeAll(async () => {
  room = await AvRoomPages.start();
});
afterEach(() => room.clear());
afterAll(() => room.close());

test('a shared screen reaches the other page beside the camera, and changes its source in place', async () => {
  const anna = await room.enter(1, 'lt_anna');
  const ben = await room.enter(1, 'lu_ben');
  await anna.evaluate(async () => {
    const { engine } = member;
    // Nothing is shared yet, so this stop has to stay silent: the end of the test expects a single
    // `onScreenCaptureStopped`.
    engine.stopScreenCapture();
    engine.startSystemAudioLoopback();
    // Relies on desktops being listed before windows, which the test of the source list checks.
    const [desktop] = engine.getScreenCaptureSources(200, 120, 20, 20);
    engine.selectScreenCaptureTarget(
      desktop!.type,
      desktop!.sourceId,
      desktop!.sourceName,
      { left: 0, top: 0, right: 0, bottom: 0 },
      true,
      true,
    );
    engine.startScreenCapture(null, 2);
  });
  const shown = await ben.evaluate(async (sub) => {
    await member.next('onUserSubStreamAvailable', ['lt_anna', 1]);
    // A picture is subscribed with the width of its view, so this view is as wide as the 1280
    // pixels expected below.
    member.engine.startRemoteView('lt_anna', av.addView('screen', 'width: 1280px; height: 720px'), sub);
    member.engine.startRemoteView('lt_anna', av.addView('camera'));
    const [, type, width, height] = await member.next('onFirstVideoFrame', ['lt_anna', sub]);
    await member.next('onFirstVideoFrame', ['lt_anna', 0]);
    return {
      type,
      size: [width, height],
      camera: await av.movement('camera'),
      screen: Math.max(...av.lookAt('screen')),
    };
  }, SUB);
  expect(shown).toMatchObject({ type: SUB, size: [1280, 720] });
  // `Math.max` of an empty list is -Infinity, so a view without a picture fails here just like a
  // black one.
  expect(shown.screen).toBeGreaterThan(50);
  expect(shown.camera).toBeGreaterThan(5);

  // A second start while the first share is running: the source has to change without the share
  // being withdrawn in between.
  await anna.evaluate(() => member.engine.startScreenCapture(null, 2));
  // No event announces the changed source, so a fixed wait gives a wrong extra event the time to
  // arrive and be counted.
  await new Promise((resolve) => setTimeout(resolve, 500));
  await anna.evaluate(async () => {
    member.engine.stopScreenCapture();
    await member.next('onScreenCaptureStopped', [0]);
  });
  await ben.evaluate(() => member.next('onUserSubStreamAvailable', ['lt_anna', 0]));
  // One event with 1 for the start and one with 0 for the stop. Withdrawing and republishing the
  // screen at the change of source would make it 4.
  expect(await ben.evaluate(() => member.count('onUserSubStreamAvailable'))).toBe(2);
  expect(
    await anna.evaluate(() => [
      member.count('onScreenCaptureStopped'),
      member.count('onSystemAudioLoopbackError'),
    ]),
  ).toEqual([1, 1]);
});

test('a start is answered by what was chosen or by "cancelled", and only a window counts as closed', async () => {
  const page = await room.open(6, 'lt_anna');
  const heard = await page.evaluate(async () => {
    const { engine, heard } = member;
    const { mediaDevices } = navigator;
    const choose = mediaDevices.getDisplayMedia.bind(mediaDevices);
    let track: MediaStreamTrack;
    // Wraps the browser's picker to keep hold of the chosen track, which the test later ends from
    // outside the engine.
    mediaDevices.getDisplayMedia = async (options) => {
      const stream = await choose(options);
      track = stream.getVideoTracks()[0]!;
      return stream;
    };
    // `since` is taken before the call, so the answer to an earlier share in `heard` cannot pass
    // for the answer to this one.
    const share = async (type: number, answer: 'onScreenCaptureStarted' | 'onScreenCaptureCancelled') => {
      const since = heard.length;
      engine.selectScreenCaptureTarget(type, '', '', { left: 0, top: 0, right: 0, bottom: 0 }, true, true);
      engine.startScreenCapture(null, 2);
      await member.next(answer, [], since);
    };
    const endInBrowser = async () => {
      const since = heard.length;
      // A track raises no `ended` when a script calls its `stop`, so the event is dispatched by
      // hand to stand for a share that was ended outside the page's code.
      track.dispatchEvent(new Event('ended'));
      await member.next('onScreenCaptureStopped', [], since);
    };
    // Type 1 is a desktop and 0 a window. Ending the desktop has to report 0, while the window
    // that follows is kept running through the failed starts below.
    await share(1, 'onScreenCaptureStarted');
    await endInBrowser();
    await share(0, 'onScreenCaptureStarted');

    const working = mediaDevices.getDisplayMedia;
    // A refusal is an ordinary cancel and raises no error; the broken capture after it raises
    // -1308 and then the cancel.
    mediaDevices.getDisplayMedia = () => Promise.reject(new DOMException('Denied', 'NotAllowedError'));
    await share(1, 'onScreenCaptureCancelled');
    mediaDevices.getDisplayMedia = () => Promise.reject(new DOMException('Broken', 'NotReadableError'));
    await share(1, 'onScreenCaptureCancelled');
    mediaDevices.getDisplayMedia = working;
    // The rejecting replacements never reached the wrapper, so `track` is still the window's. Its
    // end reports 1, closed, although a desktop was selected last: a failed start leaves the
    // running share and its type alone.
    await endInBrowser();

    // The picker is still open.
    engine.startScreenCapture(null, 2);
    // Stopping before the picker has answered counts as a cancel, the last entry of the expected
    // list.
    engine.stopScreenCapture();
    // Leaves time for the picker's late answer, which may neither start a share nor raise another
    // event.
    await new Promise((resolve) => setTimeout(resolve, 500));
    return heard.filter(([name]) => /Screen|Error/.test(name)).map(([name, value]) => [name, value ?? null]);
  });
  expect(heard).toEqual([
    ['onScreenCaptureStarted', 1],
    ['onScreenCaptureStopped', 0],
    ['onScreenCaptureStarted', 0],
    ['onScreenCaptureCancelled', null],
    ['onError', -1308],
    ['onScreenCaptureCancelled', null],
    ['onScreenCaptureStopped', 1],
    ['onScreenCaptureCancelled', null],
  ]);
});

test('sources are listed at once, desktops first, under lasting ids and with their pixels', async () => {
  const page = await room.open(2, 'lt_anna');
  const lists = await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    // Exactly twice the 200 by 120 pixels that are asked for, so each thumbnail pixel stands for a
    // block of 2 by 2.
    [canvas.width, canvas.height] = [400, 240];
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#ff8000';
    context.fillRect(0, 0, 400, 240);
    context.fillStyle = '#0040ff';
    // Blue columns in the left half, each 120 high and starting at a height of x % 97. Column 40
    // covers 40 to 159, so thumbnail pixel (20, 50), taken from around (40, 100), is blue.
    for (let x = 0; x < 200; x++) context.fillRect(x, x % 97, 1, 120);
    const window = {
      id: 'w',
      display_id: '',
      name: 'Class',
      type: 0 as const,
      thumbnail: canvas.toDataURL(),
    };
    const desktop = { id: 'd', display_id: '1', name: 'Screen', type: 1 as const, thumbnail: '' };
    // The window comes first on purpose: the expected order has to come from sorting desktops to
    // the front.
    const list = [window, desktop];
    const own = await av.AvMember.create(account, { captureSources: () => list });
    const { engine } = own;
    const read = () => engine.getScreenCaptureSources(200, 120, 20, 20);
    const first = read();
    // The new window is put before the known one. It gets the next id, 3, and its place in the
    // list, while the older window keeps 2; hence "1, 3, 2".
    list.unshift({ ...window, id: 'new' });
    await own.next('onScreenSourcesRefreshed');
    const [, , picture] = read();
    // Four bytes a pixel, read as red, green, blue, alpha: #ff8000 comes out as 255, 128, 0, 255.
    // The index is 4 * (row * 200 + column), so `right` is column 190 of row 0.
    const { buffer, width, height, length } = picture!.thumbBGRA;
    return {
      first: first.map(({ sourceId, sourceName }) => `${sourceId} ${sourceName}`),
      again: read().map(({ sourceId }) => sourceId),
      size: [width, height, length],
      right: [...buffer.slice(4 * 190, 4 * 190 + 4)],
      left: [...buffer.slice(4 * (50 * 200 + 20), 4 * (50 * 200 + 20) + 4)],
    };
  });
  expect(lists).toEqual({
    first: ['1 Screen', '2 Class'],
    again: ['1', '3', '2'],
    size: [200, 120, 200 * 120 * 4],
    right: [255, 128, 0, 255],
    left: [0, 64, 255, 255],
  });
});

test('the device test works outside a room and leaves the preview alone', async () => {
  const page = await room.open(3, 'lt_anna');
  const seen = await page.evaluate(async () => {
    const { engine } = member;
    // The loudness expected below shows that the device test measures the microphone regardless of
    // this volume.
    engine.setAudioCaptureVolume(0);
    engine.startLocalPreview(av.addView('own'));
    engine.startCameraDeviceTest(av.addView('test'));
    engine.startMicDeviceTest(50);
    while (member.count('onTestMicVolume') < 30) await new Promise((resolve) => setTimeout(resolve, 20));
    // Both views have to move at the same time, as preview and test share the camera.
    const both = [await av.movement('own'), await av.movement('test')];
    engine.stopCameraDeviceTest();
    engine.stopMicDeviceTest();
    const volumes = member.heard
      .filter(([name]) => name === 'onTestMicVolume')
      .map(([, volume]) => Number(volume));
    const device = engine.getCurrentCameraDevice();
    // Neither an unknown nor an empty id may replace the current camera.
    engine.setCurrentCameraDevice('unknown');
    engine.setCurrentCameraDevice('');
    return {
      both,
      after: [await av.movement('own'), av.lookAt('test').length],
      loudest: Math.max(...volumes),
      sameDevice: engine.getCurrentCameraDevice().deviceId === device.deviceId && device.deviceId !== '',
    };
  });
  // The smallest of three: preview and test while both run, and the preview after the test has
  // ended.
  expect(Math.min(...seen.both, seen.after[0]!)).toBeGreaterThan(5);
  expect(seen.after[1]).toBe(0);
  expect(seen.loudest).toBeGreaterThan(20);
  expect(seen.sameDevice).toBe(true);
});

test('a speaker test reports its volume, and a missing file an error', async () => {
  const page = await room.open(4, 'lt_anna');
  const errors = await page.evaluate(async (tone) => {
    const { engine } = member;
    // A stop without a running test has to be harmless; the only error expected is that of the
    // missing file.
    engine.stopSpeakerDeviceTest();
    engine.startSpeakerDeviceTest('missing.mp3');
    await member.next('onError');

    // Started without a stop in between, so a failed test must not block the next one.
    engine.startSpeakerDeviceTest(tone);
    while (!member.heard.some(([name, volume]) => name === 'onTestSpeakerVolume' && Number(volume) > 20)) {
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    return member.heard.filter(([name]) => name === 'onError').map(([, code]) => code);
  }, toneUrl(1));
  expect(errors).toEqual([-1321]);
});

test('an unplugged microphone is reported once, and the next one takes its place', async () => {
  const page = await room.enter(5, 'lt_anna');
  const seen = await page.evaluate(async () => {
    const { engine } = member;
    // Needs two microphones at least, the first of them being the one in use.
    const [gone, next] = engine.getMicDevicesList().map(({ deviceId }) => deviceId);
    const listed: boolean[] = [];
    // Looks at the list from within the event, because listeners read it there: the device has to
    // be gone before its removal is told.
    engine.on('onDeviceChange', () =>
      listed.push(engine.getMicDevicesList().some(({ deviceId }) => deviceId === gone)),
    );
    const { mediaDevices } = navigator;
    // Read before `enumerateDevices` is replaced; from then on the browser seems to have lost the
    // first microphone.
    const left = (await mediaDevices.enumerateDevices()).filter(({ deviceId }) => deviceId !== gone);
    mediaDevices.enumerateDevices = async () => left;
    // The browser says it several times.
    for (let times = 0; times < 2; times++) mediaDevices.dispatchEvent(new Event('devicechange'));
    await member.next('onDeviceChange', [next, 'microphone', 'active']);
    engine.startMicDeviceTest(50);
    // Only volumes reported from here on count, as proof that the next microphone really delivers
    // sound.
    const since = member.heard.length;
    while (
      !member.heard.slice(since).some(([name, volume]) => name === 'onTestMicVolume' && Number(volume) > 20)
    ) {
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    const changes = member.heard
      .filter(([name]) => name === 'onDeviceChange')
      .map(([, , , change]) => change);
    return { changes, listed, current: engine.getCurrentMicDevice().deviceId === next };
  });
  expect(seen).toEqual({ changes: ['removed', 'active'], listed: [false, false], current: true });
});

test('a microphone that another program has taken is told once, and heard as soon as it is free', async () => {
  const page = await room.open(7, 'lt_anna');
  const heard = await page.evaluate(async () => {
    const { mediaDevices } = navigator;
    // Bound because the browser's method fails when called without its `mediaDevices` as `this`.
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    let tries = 0;
    // Tries 1 and 2 are rejected and the third opens the device. The engine has to try again by
    // itself, and two failures still make one -1319.
    mediaDevices.getUserMedia = (wanted) =>
      ++tries < 3 ? Promise.reject(new DOMException('', 'NotReadableError')) : open(wanted);
    member.engine.startMicDeviceTest(50);
    await member.next('onDeviceOpened', ['microphone']);
    while (!member.heard.some(([name, volume]) => name === 'onTestMicVolume' && Number(volume) > 20)) {
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    return member.heard.filter(([name]) => name === 'onError').map(([, code]) => code);
  });
  expect(heard).toEqual([-1319]);
});
