/*
 * Runs real pages in a test shell and checks what travels between them and main: order, bytes,
 * blocking requests and who is named as sender. Each page is a short script that echoes or counts,
 * and onRequest stands in for main's side. The tests share one shell and its growing list of
 * messages, so they depend on running in the order they are written.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestShell, type TestShell } from '../../tests/support/shell';
import { until } from '../../tests/support/until';

let client: TestShell;
/**
 * What onRequest saw at the latest 'ask': its values, and how many messages of that page had
 * arrived before it.
 */
let asked: { before: number; values: unknown[] };

beforeAll(async () => {
  // Sends whatever it hears back to the speaker, with the channel's name in front of the values.
  const answering = `<script>
    for (const channel of ['first', 'second']) {
      shell.on(channel, (event, ...values) => shell.sendTo(event.senderId, 'back', channel, ...values));
    }
  </script>`;
  const asking = `<script>shell.on('early', (event, count) => shell.send('early', count))</script>`;
  // Asks for the count before and after its first message. An answer prepared at the start is
  // right for the first request, but would be stale for the second.
  const counting = `<script type="module">
    const first = shell.sendSync('count');
    shell.send('said');
    shell.send('counted', first, shell.sendSync('count'));
  </script>`;
  client = await startTestShell(
    { asking, answering, counting },
    {
      firstRequests: ['count'],
      onRequest(sender, channel, values) {
        // A request may come before startTestShell has returned and client is set, hence the
        // optional access.
        const before = client?.messages.filter(([id]) => id === sender.contentId).length;
        if (channel === 'count') return before;
        if (channel !== 'ask') throw new Error('nobody answers this');
        asked = { before, values };
        // Bytes and an undefined list member are the values that plain JSON would lose.
        return Promise.resolve({ bytes: new Uint8Array([1, 0, 255]), list: [1, undefined, null] });
      },
    },
  );
});
afterAll(() => client.close());

const run = (page: string, expression: string) => client.run(page, expression);

test('a blocking request comes after every message that was sent before it, on any channel', async () => {
  await client.open('asking');
  // 300 messages spread over seven channels go out just before the blocking request. The handler
  // must already count all 300 when it answers.
  const answer = await run(
    'asking',
    `for (let count = 0; count < 300; count++) shell.send('channel' + count % 7, count);
     const { bytes, list } = shell.sendSync('ask', new Uint8Array([7, 8]), undefined, { absent: undefined });
     [bytes instanceof Uint8Array, ...bytes, list.length, list[1] === undefined, list[2]]`,
  );
  expect(answer).toEqual([true, 1, 0, 255, 3, true, null]);
  expect(asked).toEqual({ before: 300, values: [new Uint8Array([7, 8]), undefined, {}] });
  // Compares the complete list of messages, so nothing may be sent by another page before this
  // test.
  expect(client.messages.map((message) => message[2])).toEqual(
    Array.from({ length: 300 }, (_, count) => count),
  );
  expect(await run('asking', `shell.ask('ask').then(({ list }) => list.length)`)).toBe(3);

  const log = vi.spyOn(console, 'error').mockReturnValue();
  // The handler throws for this channel: the page gets undefined instead of an error, and main
  // logs once.
  expect(await run('asking', `typeof shell.sendSync('unknown')`)).toBe('undefined');
  expect(log).toHaveBeenCalledOnce();
});

test('answers that a page gets at its start count only until it has said something', async () => {
  await client.open('counting');
  expect(await client.heard('counted')).toEqual([0, 1]);
});

test('pages reach each other in order, with bytes, and know who speaks', async () => {
  const asking = client.shell.windowById(1)!;
  // Its first messages come while it is still loading.
  const answering = client.shell.openWindow({ title: '', page: 'answering.html' });
  const { contentId } = await answering;
  // Values with a length are reported by it, so 'first' becomes 5, 'second' becomes 6 and the
  // large array 3,000,000, while plain numbers stay. Five messages are sent, but the one to page
  // 99 reaches nobody, so four answers complete the list.
  const answers = run(
    'asking',
    `new Promise((done) => {
       const heard = [];
       shell.on('back', (event, ...values) => {
         heard.push([event.senderId, ...values.map((value) => value?.length ?? value)]);
         if (heard.length === 4) done(heard);
       });
       shell.sendTo(${contentId}, 'first', 1);
       shell.sendTo(${contentId}, 'second', new Uint8Array(3_000_000));
       shell.sendTo(99, 'first', 'to nobody');
       shell.sendTo(${contentId}, 'first', 3);
       shell.sendTo(${contentId}, 'second', 4);
     })`,
  );
  expect(await answers).toEqual([
    [contentId, 5, 1],
    [contentId, 6, 3_000_000],
    [contentId, 5, 3],
    [contentId, 6, 4],
  ]);
  // Messages from main carry the sender id 0.
  await run('asking', `shell.once('main', (event, value) => shell.send('heard', event.senderId, value)); 0`);
  asking.send('main', 'hello');
  expect(await client.heard('heard')).toEqual([0, 'hello']);
});

test('a page without a window takes part like any other', async () => {
  const page = await client.open('answering', { hiddenPage: true });
  const answer = `new Promise((done) => {
    shell.once('back', (event, ...values) => done([event.senderId, ...values]));
    shell.sendTo(${page.contentId}, 'first', 'hidden');
  })`;
  expect(await run('asking', answer)).toEqual([page.contentId, 'first', 'hidden']);
  await page.destroy();
});

test('a page can write and ask to its last moment while it is loaded anew', async () => {
  for (let round = 0; round < 5; round++) {
    // The timeout lets this call return before the reload begins. The interval then keeps the old
    // page writing and asking until it is gone.
    await run(
      'asking',
      `window.isOld = true;
       setTimeout(() => {
         location.reload();
         setInterval(() => { shell.send('last words'); shell.sendSync('ask'); });
       });`,
    );
    // The new document lacks the isOld mark. A call that fails while the documents change counts
    // as "not yet".
    await until(() =>
      run('asking', `!window.isOld && document.readyState === 'complete'`).catch(() => false),
    );
  }
});

test('the only page is heard, hears and opens windows again after a crash', async () => {
  const window = client.shell.windowById(1)!;
  await client.shell.windowById(2)!.destroy();
  // Both listeners are attached before the crash, so that neither event can be missed.
  const loaded = new Promise<void>((done) => window.on('ready', done));
  const gone = new Promise((done) => window.on('gone', done));
  // The command's own answer is not awaited; the 'gone' event tells that the page has crashed.
  void client.command('asking', 'Page.crash');
  await gone;
  // Sent while no page is alive to hear them: they must be kept and delivered in order after the
  // reload.
  for (let count = 0; count < 200; count++) window.send('early', count);
  await window.reload();
  await loaded;
  const early = () => client.messages.filter(([, channel]) => channel === 'early');
  await until(() => early().length === 200);
  expect(early().map((message) => message[2])).toEqual(Array.from({ length: 200 }, (_, count) => count));
  await run('asking', `shell.on('again', () => shell.send('still here', shell.sendSync('ask').list[0])); 0`);
  window.send('again');
  expect(await client.heard('still here')).toEqual([1]);
  await until(() => asked.before > 300);
  await (await client.open('answering')).destroy();
});
