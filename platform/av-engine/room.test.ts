/*
 * Checks the engine from the outside, with members that sit in browser pages and meet in numbered
 * rooms. A test enters its members, drives their engines inside the pages and waits for callbacks,
 * which each page collects in order in `member.heard`. Where an event can occur twice, the length
 * of that list is noted first and the wait starts from there. The hook of the local platform
 * breaks lines, raises events and hands out the journal. All tests share one set of pages, which
 * is cleared after each of them.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { AvAccount, AvMember } from '../../tests/support/av-member';
import { AvRoomPages } from '../../tests/support/av-room';
import { BIG_CLASS_APP_ID } from '../local-cloud/app-ids';

/**
 * These names exist only inside the pages. They can be used in callbacks given to `evaluate`,
 * which run there and see nothing of the test's own variables: such values have to be passed as
 * arguments.
 */
declare const av: typeof import('../../tests/support/av-member');
declare let member: AvMember;
declare let account: AvAccount;

/**
 * Started once for all tests; they rely on `clear` to leave no member behind, since some room
 * numbers are used twice.
 */
let room: AvRoomPages;
beforeAll(async () => {
  room = await AvRoomPages.start();
});
afterEach(() => room.clear());
afterAll(() => room.close());

/** What was said about another user's presence and camera, in order. */
const newsOf = (page: Page, userId: string) =>
  page.evaluate(
    (userId) =>
      member.heard
        .filter(([name, first]) => first === userId && /^on(RemoteUser|UserVideo)/.test(name))
        .map(([name, , value]) => (value === undefined ? name : `${name} ${value}`)),
    userId,
  );

test('two members see each other move and hear each other', async () => {
  const pages = [await room.enter(1, 'lt_anna'), await room.enter(1, 'lu_ben')];
  // Pairs each page with the member it has to watch: page 0 is lt_anna and looks at lu_ben, page 1
  // the other way round.
  for (const [at, other] of ['lu_ben', 'lt_anna'].entries()) {
    const seen = await pages[at]!.evaluate(async (other) => {
      await member.next('onUserVideoAvailable', [other, 1]);
      member.engine.startRemoteView(other, av.addView('other'));
      await member.next('onFirstVideoFrame', [other]);
      member.engine.enableAudioVolumeEvaluation(50);
      // The pace of several tiles must not add up.
      member.engine.enableAudioVolumeEvaluation(100);
      const started = performance.now();
      // Twenty reports give a steady average; at one per 100 ms this takes about two seconds.
      while (member.count('onUserVoiceVolume') < 20) await new Promise((resolve) => setTimeout(resolve, 20));
      const pace = (performance.now() - started) / member.count('onUserVoiceVolume');
      const reports = member.heard.filter(([name]) => name === 'onUserVoiceVolume');
      const volumes = reports.flatMap(([, list]) => list as { userId: string; volume: number }[]);
      const of = (userId: string) => volumes.filter((entry) => entry.userId === userId);
      return {
        moves: await av.movement('other'),
        pace,
        loudest: Math.max(...of(other).map(({ volume }) => volume)),
        quietest: Math.min(...of(other).map(({ volume }) => volume)),
        own: Math.max(...of('').map(({ volume }) => volume)),
      };
    }, other);
    expect(seen.moves).toBeGreaterThan(5);
    // Only the later interval of 100 ms may count. If both ran, 20 and 10 reports a second would
    // add up to one every 33 ms, and the first alone would give 50 ms.
    expect(seen.pace).toBeGreaterThan(80);
    // The level has to rise and fall: a constant volume, however loud, would not show that real
    // sound arrives.
    expect(seen.loudest - seen.quietest).toBeGreaterThan(20);
    expect(seen.own).toBeGreaterThan(20);
  }
  // The exact list also proves that neither the entry nor the camera was announced twice.
  expect(await newsOf(pages[0]!, 'lu_ben')).toEqual(['onRemoteUserEnterRoom', 'onUserVideoAvailable 1']);
});

test('a picture moves between views without a gap, and comes back after the page has thrown it out', async () => {
  const anna = await room.enter(2, 'lt_anna');
  const ben = await room.enter(2, 'lu_ben');
  const moved = await ben.evaluate(async () => {
    const { engine, heard } = member;
    const [first, second] = [av.addView('first'), av.addView('second')];
    await member.next('onUserVideoAvailable', ['lt_anna', 1]);
    engine.startRemoteView('lt_anna', first);
    await member.next('onFirstVideoFrame', ['lt_anna']);
    // The first frame in the old view has already been heard, so the wait below must start behind
    // it.
    let since = heard.length;
    engine.startRemoteView('lt_anna', second);
    await member.next('onFirstVideoFrame', ['lt_anna'], since);
    const left = first.childNodes.length;

    // Now the page throws the picture out and puts a foreign element in its place. A start with
    // the same view must notice this and not take the picture as already shown.
    since = heard.length;
    second.firstChild?.remove();
    second.append(document.createElement('canvas'));
    engine.startRemoteView('lt_anna', second);
    await member.next('onFirstVideoFrame', ['lt_anna'], since);

    // The own picture changes its place by a stop and a start within one turn.
    engine.stopLocalPreview();
    engine.startLocalPreview(first);

    // The page takes a view out with its picture, and puts it back later.
    second.remove();
    // Long enough outside the document for the browser to react to the removal before the view
    // returns.
    await new Promise((resolve) => setTimeout(resolve, 100));
    document.body.append(second);
    return { left, moves: await av.movement('second'), own: await av.movement('first') };
  });
  // The picture was moved, not copied: nothing stays behind in the first view.
  expect(moved.left).toBe(0);
  expect(moved.moves).toBeGreaterThan(5);
  expect(moved.own).toBeGreaterThan(5);
  // The stop and start of Ben's preview within one turn must not reach the others as a camera that
  // went off.
  expect(await newsOf(anna, 'lu_ben')).not.toContain('onUserVideoAvailable 0');
});

test('a hidden window draws nothing, new pictures neither, and goes on when it is back', async () => {
  await room.enter(10, 'u_anna');
  const ben = await room.enter(10, 'u_ben');
  const isDrawing = await ben.evaluate(async () => {
    const { engine } = member;
    // Switched off before the view exists, so that the picture is created while the window already
    // counts as hidden.
    engine.setEnableRenderFrame(false);
    const view = av.addView('anna');
    engine.startRemoteView('u_anna', view);
    // The first frame is reported even though the video stays paused; a caller that waits for it
    // is not left hanging.
    await member.next('onFirstVideoFrame', ['u_anna']);
    const before = !view.querySelector('video')!.paused;
    engine.setEnableRenderFrame(true);
    return [before, !view.querySelector('video')!.paused];
  });
  expect(isDrawing).toEqual([false, true]);
});

test('an entry that is refused says so, and leaving is always answered', async () => {
  const page = await room.open(3, 'lu_mallory');
  const heard = await page.evaluate(async () => {
    // The last character of the signature is swapped for a different one: a 0 becomes 1, anything
    // else becomes 0. The rest of the account stays valid, so only the signature can be the reason
    // for the refusal.
    const forged = {
      ...account,
      userSig: account.userSig.replace(/.$/, (last) => (last === '0' ? '1' : '0')),
    };
    const [refused] = await member.enter(forged);
    const [, error] = member.heard.find(([name]) => name === 'onError') ?? [];
    member.engine.exitRoom();
    // Read before the turn ends: the answer to `exitRoom` must come later and not from within the
    // call.
    const inSameTurn = member.count('onExitRoom');
    const [reason] = await member.next('onExitRoom');
    // The refused entry was answered by `onEnterRoom` too, so the wait for the second one starts
    // here.
    const since = member.heard.length;
    void member.enter(account);
    const [entered] = await member.next('onEnterRoom', [], since);
    return { refused, error, inSameTurn, reason, entered };
  });
  expect(heard).toEqual({
    refused: -3301,
    error: -3301,
    inSameTurn: 0,
    reason: 0,
    entered: expect.any(Number),
  });
  // The same callback carries both results: a negative code for a refusal, a positive number for
  // success.
  expect(heard.entered).toBeGreaterThan(0);
});

test('a second entry of the same user takes the place of the first', async () => {
  const anna = await room.enter(4, 'lt_anna');
  const old = await room.enter(4, 'lu_ben');
  await anna.evaluate(() => member.next('onUserVideoAvailable', ['lu_ben', 1]));
  const fresh = await room.enter(4, 'lu_ben');
  // The older page learns by reason 2 that another entry took its place; leaving by oneself gives
  // reason 0.
  expect(await old.evaluate(() => member.next('onExitRoom'))).toEqual([2]);

  const moves = await anna.evaluate(async () => {
    // The view is started only after the first entry is gone, so the frame that follows belongs to
    // the second one.
    await member.next('onRemoteUserLeaveRoom', ['lu_ben', 2]);
    member.engine.startRemoteView('lu_ben', av.addView('other'));
    await member.next('onFirstVideoFrame', ['lu_ben']);
    return av.movement('other');
  });
  expect(moves).toBeGreaterThan(5);

  await fresh.evaluate(() => member.engine.exitRoom());
  await anna.evaluate(() => member.next('onRemoteUserLeaveRoom', ['lu_ben', 0]));
  const entry = ['onRemoteUserEnterRoom', 'onUserVideoAvailable 1'];
  const exit = ['onUserVideoAvailable 0', 'onRemoteUserLeaveRoom'];
  const news = await newsOf(anna, 'lu_ben');
  // The reasons of the two exits differ, 2 and then 0, and were checked above. They are cut off
  // here so that the order alone is compared: each entry is closed by its exit before the next
  // begins.
  expect(news.map((line) => line.replace(/(Leave\w+) .*/, '$1'))).toEqual([
    ...entry,
    ...exit,
    ...entry,
    ...exit,
  ]);
});

test('answers to an earlier entry that come late do not disturb the connection of the new one', async () => {
  const ben = await room.enter(9, 'lu_ben');
  // Ben's first answer leaves together with his second one.
  await ben.evaluate(() => {
    // Ben's signals are held back until his second answer is among them, then all go out in their
    // old order. Other frames pass at once, so his connection itself stays alive.
    const { send } = WebSocket.prototype;
    const held: (() => void)[] = [];
    let answers = 0;
    WebSocket.prototype.send = function (frame) {
      if (!String(frame).includes('"op":"signal"')) return send.call(this, frame);
      held.push(() => send.call(this, frame));
      if (String(frame).includes('"type":"answer"')) answers++;
      // The title carries the count out of the page, where the test can wait for it.
      document.title = `${answers}`;
      if (answers < 2) return;
      // Restored before the release, so that signals sent from now on go straight out.
      WebSocket.prototype.send = send;
      held.forEach((release) => release());
    };
  });
  const anna = await room.open(9, 'lt_anna');
  const warnings: string[] = [];
  // Listens before the entry, so that no warning of either connection is missed.
  anna.on('console', (line) => line.type() === 'warning' && warnings.push(line.text()));
  await anna.evaluate(async () => {
    member.engine.startRemoteView('lu_ben', av.addView('other'));
    await member.enter(account);
  });
  // Anna may leave only once an answer to her first entry is held; otherwise nothing would come
  // late.
  await ben.waitForFunction(() => document.title === '1');
  await anna.evaluate(async () => {
    member.engine.exitRoom();
    await member.enter(account);
    await member.next('onFirstVideoFrame', ['lu_ben']);
  });
  // A picture alone is not enough: the late answer must not leave a warning in the console either.
  expect(warnings).toEqual([]);
});

test('commands arrive once and in order across a broken connection, and pictures go on', async () => {
  const anna = await room.enter(5, 'lt_anna');
  const ben = await room.enter(5, 'lu_ben');
  await ben.evaluate(async () => {
    await member.next('onUserVideoAvailable', ['lt_anna', 1]);
    member.engine.startRemoteView('lt_anna', av.addView('other'));
    await member.next('onFirstVideoFrame', ['lt_anna']);
  });
  // Not awaited yet: the commands go on while the lines are broken below. Sixty of them at 40 ms
  // take at least 2.4 seconds, longer than the break of one second.
  const sending = anna.evaluate(async () => {
    for (let number = 0; number < 60; number++) {
      // The ids run from 1 to 7 and start again, so number 6 goes out under id 7 and number 7
      // under id 1. The order has to hold across ids, not just within one.
      member.engine.sendCustomCmdMsg(1 + (number % 7), String(number));
      await new Promise((resolve) => setTimeout(resolve, 40));
    }
    await member.next('onConnectionRecovery');
  });
  // Waits until commands are flowing, so that the break falls in the middle of them.
  await ben.evaluate(() => member.next('onRecvCustomCmdMsg'));
  await room.platform.hook('av', { userId: 'lt_anna', do: 'drop', seconds: 1 });
  await room.platform.hook('av', { userId: 'lu_ben', do: 'drop', seconds: 0 });
  // Measured right after the lines were cut: the pictures must not depend on the connection that
  // carries the commands.
  const moves = await ben.evaluate(() => av.movement('other'));
  await sending;

  const commands = await ben.evaluate(async () => {
    while (member.count('onRecvCustomCmdMsg') < 60) await new Promise((resolve) => setTimeout(resolve, 20));
    return member.heard
      .filter(([name]) => name === 'onRecvCustomCmdMsg')
      .map(([, user, , , text]) => `${user} ${text}`);
  });
  // Equality with the whole list rules out a lost, a repeated and a swapped command at once.
  expect(commands).toEqual(Array.from({ length: 60 }, (_, number) => `lt_anna ${number}`));
  expect(moves).toBeGreaterThan(5);
  expect(await newsOf(ben, 'lt_anna')).not.toContain('onRemoteUserLeaveRoom 1');
  // Each stage is reported once and in this order, even if several attempts were needed.
  expect(
    await anna.evaluate(() =>
      member.heard.map(([name]) => name).filter((name) => /^on(Conn|Try)/.test(name)),
    ),
  ).toEqual(['onConnectionLost', 'onTryToReconnect', 'onConnectionRecovery']);
});

test('what was commanded during a long break is not carried out after it', async () => {
  const anna = await room.enter(13, 'lt_anna');
  const ben = await room.enter(13, 'lu_ben');
  await room.platform.hook('av', { userId: 'lt_anna', do: 'drop', seconds: 10.5 });
  await anna.evaluate(async () => {
    // The old command must be given during the break; sent earlier it would simply arrive.
    await member.next('onConnectionLost');
    member.engine.sendCustomCmdMsg(1, 'old');
    await member.next('onConnectionRecovery');
    member.engine.sendCustomCmdMsg(1, 'new');
  });
  // This wait names no text, so an old command that was delivered after all would satisfy it and
  // fail the comparison.
  expect((await ben.evaluate(() => member.next('onRecvCustomCmdMsg'))).at(-1)).toBe('new');
});

test('commands over the limits are refused, by the hub too', async () => {
  const [scene, anchor, audience] = [1, 20, 21];
  const anna = await room.enter(11, 'lt_anna', { scene, role: anchor });
  const ben = await room.enter(11, 'lu_ben', { scene, role: audience });
  const sent = await anna.evaluate(() => {
    const { engine } = member;
    // The limit counts bytes, not characters: 1024 letters fit exactly, while 342 Chinese
    // characters of three bytes each make 1026.
    const texts = ['x'.repeat(1024), '语'.repeat(342)];
    // Only whole numbers from 1 to 10 are valid ids; these lie just below, just above and in
    // between.
    const odd = [0, 11, 1.5].map((id) => engine.sendCustomCmdMsg(id, 'odd'));
    const long = texts.map((text) => engine.sendCustomCmdMsg(10, text));
    const many = Array.from({ length: 40 }, () => engine.sendCustomCmdMsg(1, 'many'));
    return { odd, long, many: many.filter(Boolean).length };
  });
  // Of the 40 quick commands 29 pass, because the long one before them already used one of the 30
  // places. The refused ones used none.
  expect(sent).toEqual({ odd: [false, false, false], long: [true, false], many: 29 });
  expect(await ben.evaluate(() => member.engine.sendCustomCmdMsg(1, 'from the audience'))).toBe(false);

  const { origin, services } = room.platform.cloud;
  // Speaks to the hub over a bare socket, since the engine would refuse these commands before they
  // were sent.
  const codes = await anna.evaluate(
    async ({ address, signatures }) => {
      const answersOf = async (userId: string, role: number, commands: object[]) => {
        const socket = new WebSocket(address);
        await new Promise((open) => (socket.onopen = open));
        const answers: (number | undefined)[] = [];
        const done = new Promise<void>((end) => {
          socket.onmessage = ({ data }) => {
            const { id, code } = JSON.parse(data);
            // Id 1 is the entry, and its answer is not counted. The commands are numbered from 2,
            // and the promise ends when each of them has its answer.
            if (id > 1) answers.push(code);
            if (answers.length === commands.length) end();
          };
        });
        const userSig = signatures[userId];
        const { appId } = account;
        const send = (id: number, op: string, data: object) => socket.send(JSON.stringify({ id, op, data }));
        // A room of its own, so that the forged commands do not reach Anna and Ben in room 11.
        send(1, 'enter', { appId, roomId: 12, userId, userSig, scene: 1, role });
        commands.forEach((command, at) => send(at + 2, 'command', command));
        await done;
        socket.close();
        return answers;
      };
      const command = { cmdId: 1, text: 'forged' };
      return {
        odd: await answersOf('lu_cleo', 20, [
          { ...command, cmdId: 11 },
          { ...command, text: 'x'.repeat(1025) },
        ]),
        flood: (await answersOf('lu_cleo', 20, Array(400).fill(command))).filter((code) => code === undefined)
          .length,
        audience: await answersOf('lu_dan', 21, [command]),
      };
    },
    {
      address: `${origin.replace('http', 'ws')}/local/av`,
      signatures: Object.fromEntries(
        ['lu_cleo', 'lu_dan'].map((userId) => [userId, services.signatures.sign(BIG_CLASS_APP_ID, userId)]),
      ),
    },
  );
  // An accepted command is answered without a code, so 330 of the 400 passed. The hub allows more
  // at once than the engine does, whose own limit is met first.
  expect(codes).toEqual({ odd: [60001, 60001], flood: 330, audience: [60012] });
});

test('an audience member publishes nothing until it becomes an anchor', async () => {
  const [scene, anchor, audience] = [1, 20, 21];
  const anna = await room.enter(6, 'lt_anna', { scene, role: anchor });
  const ben = await room.enter(6, 'lu_ben', { scene, role: audience });
  // Anna has to know of Ben before her news is read; an empty list would prove nothing about his
  // camera.
  await anna.evaluate(() => member.next('onRemoteUserEnterRoom', ['lu_ben']));
  const before = await newsOf(anna, 'lu_ben');
  await ben.evaluate((role) => {
    member.engine.switchRole(role);
    return member.next('onSwitchRole', [0]);
  }, anchor);
  await anna.evaluate(() => member.next('onUserVideoAvailable', ['lu_ben', 1]));
  // The way back counts as well: an anchor that returns to the audience has its camera withdrawn.
  await ben.evaluate((role) => member.engine.switchRole(role), audience);
  await anna.evaluate(() => member.next('onUserVideoAvailable', ['lu_ben', 0]));
  expect(before).toEqual(['onRemoteUserEnterRoom']);
});

test('from a member without sound and pictures something still comes, as long as his line stands', async () => {
  const anna = await room.enter(9, 'lt_anna');
  const ben = await room.enter(9, 'lu_ben');
  const received = () => ben.evaluate(() => member.engine.getReceivedPackets('lt_anna'));
  await ben.evaluate(() => member.next('onFirstAudioFrame', ['lt_anna']));
  await anna.evaluate(() => {
    member.engine.stopLocalPreview();
    member.engine.setAudioCaptureVolume(0);
  });
  await ben.evaluate(() => member.next('onUserVideoAvailable', ['lt_anna', 0]));
  // The last sound is on its way.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Taken after sound and pictures have ended, so any growth from here on comes from something
  // else.
  const before = await received();
  expect(before).toBeGreaterThan(0);
  await expect.poll(received, { timeout: 4000 }).toBeGreaterThan(before!);
  await anna.evaluate(() => member.engine.exitRoom());
  // Once the member has left, the count falls to zero and does not keep its last value; a caller
  // can tell silence from absence.
  await expect.poll(received).toBe(0);
});

test('who returns by himself with a new signature leaves the room to a newer client', async () => {
  const old = await room.enter(11, 'lu_ben');
  // The refusal is ordered before the drop, so that it is in force when the client tries to come
  // back.
  await room.platform.hook('av', { userId: 'lu_ben', do: 'refuse' });
  await room.platform.hook('av', { userId: 'lu_ben', do: 'drop' });
  await old.evaluate(() => member.next('onExitRoom', [2]));
  const fresh = await room.enter(11, 'lu_ben');
  await old.evaluate(async () => {
    const since = member.heard.length;
    // Unlike a plain second entry, one marked as a return does not push out the client that is
    // there: it gives way itself, again with reason 2.
    member.engine.enterRoom({ ...account, sdkAppId: account.appId, returns: true }, 0);
    await member.next('onExitRoom', [2], since);
  });
  expect(await fresh.evaluate(() => member.count('onExitRoom'))).toBe(0);
});

test('a role that changes while the entry is on its way counts', async () => {
  const anna = await room.enter(8, 'lt_anna');
  const ben = await room.open(8, 'lu_ben', { scene: 1, role: 21 });
  await ben.evaluate(() => {
    const { engine } = member;
    const { send } = WebSocket.prototype;
    // Switches the role right after the first frame has left and before its answer can arrive. If
    // the switch came before the sending, the greeting could already carry the new role.
    WebSocket.prototype.send = function (greeting) {
      WebSocket.prototype.send = send;
      send.call(this, greeting);
      engine.switchRole(20);
    };
    engine.startLocalPreview(null);
    return member.enter(account);
  });
  // Ben's camera shows that the later role won, although he greeted as audience.
  await anna.evaluate(() => member.next('onUserVideoAvailable', ['lu_ben', 1]));
});

test('a public class holds the stream of its whiteboard, and test mode raises events and lists sources', async () => {
  const page = await room.enter(7, 'u_anna');
  // No other member was entered by the test, so this user comes from the class itself.
  expect(await page.evaluate(() => member.next('onRemoteUserEnterRoom'))).toEqual([
    'tic_record_user_1400100001_7',
  ]);
  await room.platform.hook('av', { userId: 'u_anna', event: 'onScreenCapturePaused', args: [2] });
  expect(await page.evaluate(() => member.next('onScreenCapturePaused'))).toEqual([2]);
  const list = [{ sourceId: '7', sourceName: 'Screen', type: 1 }];
  await room.platform.hook('av', { userId: 'u_anna', do: 'sources', list });
  // The list reaches the page some time after the hook has answered, so it is polled.
  await page.waitForFunction(() => member.engine.getScreenCaptureSources(200, 120).length === 1);
  expect(await page.evaluate(() => member.engine.getScreenCaptureSources(200, 120)[0])).toMatchObject(
    list[0]!,
  );
  // The preview is stopped after leaving, because calls made outside a room belong in the journal
  // too. The new entry is awaited before the journal is read.
  await page.evaluate(async () => {
    const { engine } = member;
    engine.sendCustomCmdMsg(1, 'click');
    engine.exitRoom();
    engine.stopLocalPreview();
    const since = member.heard.length;
    void member.enter(account);
    await member.next('onEnterRoom', [], since);
  });
  // The journal arrives with a delay, so it is fetched again until the last of the calls is in it.
  const journal = await vi.waitFor(async () => {
    const { journal } = await room.platform.hook('av');
    expect(journal.u_anna).toContain('stopLocalPreview()');
    return journal;
  });
  expect(journal.u_anna).toEqual(
    expect.arrayContaining(['startLocalAudio()', 'sendCustomCmdMsg(1, "click")', 'exitRoom()']),
  );
  const signature = await page.evaluate(() => account.userSig);
  // `enterRoom` is given the signature, but the journal must not repeat it anywhere.
  expect(JSON.stringify(journal)).not.toContain(signature);
});
