/*
 * Tests storage, the courseware drive and the conversion of documents over HTTP, against platforms
 * started for the purpose. The first tests share one platform and one teacher, so files uploaded
 * by one are still in the drive for the next, and the clock that some of them move forward stays
 * there. Tests about unfinished documents start a platform of their own, whose reader draws pages
 * at the command of a file. Most conversions run in the background, which is why their results are
 * polled.
 */
import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strFromU8, strToU8, zipSync } from 'fflate';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { samplePath } from '../../samples';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../test-platform';
import { unpack } from '../../transcoding/package';

let platform: TestPlatform;
let teacher: TestUser;
/** What the platform's clock is ahead of ours. */
let ahead = 0;
beforeAll(async () => {
  // The function reads `ahead` at each call, so raising it moves the clock of the running
  // platform.
  platform = await startTestPlatform({ now: () => Date.now() + ahead });
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());

/**
 * Fetched anew for each use, since a token expires when the platform's clock has moved far enough.
 */
const storageToken = async () =>
  (await teacher.get('other/qv.big_class.class.get_cos_token')).credentials.sessionToken;

/**
 * The key goes into the address as it is; `fetch` encodes spaces and Chinese characters by itself.
 * The JSON answer to a stored file holds its address as `Location`.
 */
const put = (key: string, body: string | Uint8Array<ArrayBuffer>, token: string) =>
  fetch(`${platform.cloud.origin}/local/storage/files-1/${key}`, {
    method: 'PUT',
    headers: { 'X-Storage-Token': token },
    body,
  });

/**
 * The fields given come last and replace the defaults, such as the page size of 8.
 */
const driveList = (user: TestUser, fields = {}) =>
  user.get('user/qv.big_class.user.courseware_list', {
    lesson_id: '',
    upload_num: 0,
    page: 1,
    page_size: 8,
    is_bind_phone: 1,
    ...fields,
  });

test('stored objects come back with their type, in parts, and cannot act as pages', async () => {
  const token = await storageToken();
  const { Location } = await (await put('big_class/课件 1.html', '<script>1</script>', token)).json();
  // The query is no part of the key: the whole object comes back.
  const whole = await fetch(`${Location}?width=10`);
  expect(whole.headers.get('content-type')).toContain('text/html');
  // The type remains HTML, so it is the `sandbox` directive that restricts the file when a browser
  // opens it.
  expect(whole.headers.get('content-security-policy')).toContain('sandbox');
  expect(await whole.text()).toBe('<script>1</script>');
  // A negative range asks for the end: the body has 18 bytes, so the last 9 are the bytes 9 to 17.
  const part = await fetch(Location, { headers: { Range: 'bytes=-9' } });
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 9-17/18',
    '</script>',
  ]);
  // Starts after the last byte, which leaves nothing to send.
  expect((await fetch(Location, { headers: { Range: 'bytes=99-' } })).status).toBe(416);
});

test('a classmate neither replaces a stored file nor adds to classes of others', async () => {
  const pupil = await platform.login('13800000018');
  const own = await storageToken();
  const { sessionToken } = (await pupil.get('other/qv.big_class.class.get_cos_token')).credentials;
  const key = 'big_class/app_demo/file/1/board.png';
  // Sent one after the other: the teacher stores the file, the pupil is refused, and the teacher
  // may still replace it.
  const answers = [await put(key, 'x', own), await put(key, 'y', sessionToken), await put(key, 'z', own)];
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 200]);

  const file = { lesson_id: '1002', file_name: 'a.png', file_url: 'http://a.example/a.png', file_size: 1 };
  expect((await pupil.ask('courseware/qv.big_class.class.create_transcode', file)).code).toBe(403);
  for (const lesson_id of ['1002', 'no class']) {
    await teacher.get('courseware/qv.big_class.class.create_transcode', { ...file, lesson_id });
  }
});

test('storage refuses bad credentials, folders of others, and keys that lead elsewhere', async () => {
  const token = await storageToken();
  const refused = await put('a/b.txt', 'x', 'guessed');
  expect([refused.status, (await refused.json()).Code]).toEqual([403, 'AccessDenied']);
  // The separators are percent-encoded because `fetch` would resolve a plain `..` before sending,
  // and the storage would not get to see it.
  for (const key of ['..%2f..%2fstate.json', 'a%5c..%5cb', 'a//b', 'a/%00']) {
    expect((await put(key, 'x', token)).status, key).toBe(400);
  }
  // The token is valid here; the refusal is due to the folder.
  expect((await put('big_class/un_t2/file/1/a.pdf', 'x', token)).status).toBe(403);
  // Last in this test, because the token is of no use afterwards. 31 minutes are enough for it to
  // expire.
  ahead += 31 * 60_000;
  expect((await put('a/b.txt', 'x', token)).status).toBe(403);
});

// Under a name made of a time, documents are held back, also with an ending in capitals, while
// pictures and films are given out.
test.each([
  ['public_class/app_demo/file/1767225600000/测验.PDF', 404],
  ['public_class/app_demo/file/1767225600000/photo.png', 200],
  // Sent to viewers, under a name that nobody guesses.
  ['public_class/app_demo/file/bGl2ZS11X3QxLTJmNWM4YTkx.pdf', 200],
  ['big_class/un_t1/file/1767225600000/测验.pdf', 404],
  ['big_class/un_t1/file/1767225600000/film.mp4', 200],
])('the address of a document is no way to its original: %s', async (key, status) => {
  // Storing works in every case and gives an address; the status under test is that of reading it.
  const { Location } = await (await put(key, 'x', await storageToken())).json();
  expect((await fetch(Location)).status).toBe(status);
});

test('an uploaded deck is listed at once, then gets its pages and a note about what they lack', async () => {
  // Changes a real deck instead of building one: the first slide gets a video element, and the
  // files are zipped again. This leads to the note about films below.
  const files = await unpack(new Uint8Array(await readFile(samplePath('slides.pptx'))));
  const slide = strFromU8(files['ppt/slides/slide1.xml']!);
  files['ppt/slides/slide1.xml'] = strToU8(slide.replace('</p:nvPr>', '<a:videoFile/></p:nvPr>'));
  const deck = new Uint8Array(zipSync(files));
  const { Location } = await (
    await put('public_class/app_demo/file/1/slides.pptx', deck, await storageToken())
  ).json();
  await teacher.get('user/qv.big_class.user.upload_courseware', {
    type: 5,
    data: {
      title: '新课.pptx',
      url: Location,
      material_size: 2048,
      material_property: { file_id: 'file_ab' },
    },
  });
  // The list begins with the latest upload.
  const newest = async () => (await driveList(teacher)).list[0];
  // State 1 stands for a document still being converted: the row is there, but has no address for
  // its pages yet.
  expect(await newest()).toMatchObject({
    file_name: '新课.pptx',
    file_size: 2048,
    material_property: { file_id: 'file_ab' },
    deal_state: 1,
    result_url: '',
  });

  // Ten seconds pass on the platform's clock without the test waiting for them.
  ahead += 10_000;
  // Repeats the block until all its expectations hold, then returns the finished row.
  const ready = await vi.waitFor(async () => {
    const row = await newest();
    expect(row).toMatchObject({ deal_state: 2, page_count: 5, resolution: '1280x720' });
    // Both notes have to be there in this order: the general one about differences, then the one
    // about films and sounds.
    expect(row.err_msg_en).toMatch(/may differ from the file.*Films and sounds/);
    return row;
  });
  expect(ready.result_url, 'whoever knows the address sees the pages').toMatch(
    /\/m_[0-9a-f]{32}\/h5\/index\.html$/,
  );
  // Pages lie beside the `h5` folder. The name ends in .jpg, but the content is SVG, which lets
  // the test look for a text of the slide.
  const page = await fetch(ready.result_url.replace('h5/index.html', 'picture/3.jpg'));
  expect(page.headers.get('content-type')).toBe('image/svg+xml');
  expect(await page.text()).toContain('画线段图');
});

test('a document that cannot be read ends as failed, never as converted', async () => {
  const { Location } = await (await put('big_class/notes.pdf', 'no pdf', await storageToken())).json();
  const data = { title: '坏文件.pdf', url: Location, material_size: 1 };
  await teacher.get('user/qv.big_class.user.upload_courseware', { type: 5, data });
  ahead += 10_000;
  // State 3 means failed. The row is sought anywhere in the list, with no pages and no address.
  await vi.waitFor(async () => {
    const broken = { file_name: '坏文件.pdf', deal_state: 3, page_count: 0, result_url: '' };
    expect((await driveList(teacher)).list).toContainEqual(expect.objectContaining(broken));
  });
});

test('an old presentation says what it lacks, and gets its pages once LibreOffice is there', async () => {
  // Both platforms of this test use this folder in turn, so the second one finds the file and the
  // failed row of the first.
  const dataFolder = await mkdtemp(join(tmpdir(), 'platform-'));
  const row = async (user: TestUser) => (await driveList(user)).list[0];
  const without = await startTestPlatform({ dataFolder });
  const user = await without.login('13800000001');
  const { sessionToken } = (await user.get('other/qv.big_class.class.get_cos_token')).credentials;
  const stored = await fetch(`${without.cloud.origin}/local/storage/files-1/old.pptx`, {
    method: 'PUT',
    headers: { 'X-Storage-Token': sessionToken },
    body: Buffer.concat([
      Buffer.from('d0cf11e0a1b11ae1', 'hex'),
      Buffer.from('PowerPoint Document', 'utf16le'),
    ]),
  });
  const data = { title: '旧课件.pptx', url: (await stored.json()).Location, material_size: 1 };
  await user.get('user/qv.big_class.user.upload_courseware', { type: 5, data });
  await expect
    .poll(() => row(user))
    .toMatchObject({ deal_state: 3, err_msg_zh: expect.stringContaining('旧格式') });
  // Closed before the second platform starts on the same folder.
  await without.cloud.close();

  const office = join(dataFolder, 'soffice');
  // A shell script plays LibreOffice: it copies a sample PDF into the folder given as its sixth
  // argument. The mode makes it executable.
  await writeFile(office, `#!/bin/sh\ncp '${samplePath('handout.pdf')}' "$6/document.pdf"`, { mode: 0o700 });
  const equipped = await startTestPlatform({ dataFolder, office });
  const again = await equipped.login('13800000001');
  // Nothing is uploaded again: the failed row itself turns into a converted one, with the 3 pages
  // of the sample and without its message.
  await expect.poll(() => row(again)).toMatchObject({ deal_state: 2, page_count: 3, err_msg_zh: '' });
  await equipped.close();
});

test('a document that is known to be readable has not failed when its pages do not come for once', async () => {
  // There is no reader at this path, so no page can be drawn.
  const without = await startTestPlatform({ documentReader: '/missing.mjs' });
  const user = await without.login('13800000001');
  const handout = async () =>
    (await driveList(user)).list.find(({ file_name }: { file_name: string }) => file_name.endsWith('.pdf'));
  // Asking for a page is what fails here; the row keeps state 2 and its page count afterwards.
  expect((await fetch(`${(await handout()).result_url}1.jpg`)).status).toBe(404);
  expect(await handout()).toMatchObject({ deal_state: 2, page_count: 3 });
  await without.close();
});

/** Draws the first of three pages, then what `order` says. Lets others go first when told so. Some hang. */
const SLOW_READER = `import { parentPort, workerData } from 'node:worker_threads';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
const { folder, office, orders } = workerData;
const outline = { width: 1280, height: 720, steps: [1, 1, 1] };
mkdirSync(folder, { recursive: true });
writeFileSync(folder + '/steps.json', '[1,1,1]');
function draw(page) {
  writeFileSync(folder + '/' + page + '.svg', '<svg/>');
  parentPort.postMessage({ progress: { ...outline, pagesDone: page } });
}
function end(pagesDone) {
  parentPort.postMessage({ result: { ...outline, pagesDone } });
  process.exit();
}
setInterval(() => {
  if (Buffer.from(workerData.bytes).toString().startsWith('hangs')) return;
  draw(1);
  const order = existsSync(office) && readFileSync(office, 'utf8');
  if (order === 'stop') throw new Error('Out of memory');
  if (order === 'awaited' && orders[1]) draw(orders[1]);
  if (order === 'finish') [2, 3].forEach(draw);
  if (order === 'finish') end(3);
  if (orders[0]) end(1);
}, 20);`;

/**
 * Starts a platform with `SLOW_READER`, which draws the first page of a document and then waits
 * for an order. Tests can so hold a conversion at any point and look at it from outside.
 */
async function startSlowPlatform() {
  const dataFolder = await mkdtemp(join(tmpdir(), 'platform-'));
  const [documentReader, order] = [join(dataFolder, 'reader.mjs'), join(dataFolder, 'order')];
  await writeFile(documentReader, SLOW_READER);
  // The path given as `office` reaches the reader in its `workerData`; the reader looks there for
  // an order every 20 ms.
  const slow = await startTestPlatform({ dataFolder, documentReader, office: order });
  // Logs in at each call and so depends on no session from before a `restart`.
  const row = async (title: string) => {
    const user = await slow.login('13800000001');
    return (await driveList(user)).list.find(({ file_name }: { file_name: string }) => file_name === title);
  };
  async function store(user: TestUser, title: string): Promise<string> {
    const { sessionToken } = (await user.get('other/qv.big_class.class.get_cos_token')).credentials;
    const stored = await fetch(`${slow.cloud.origin}/local/storage/files-1/${title}`, {
      method: 'PUT',
      headers: { 'X-Storage-Token': sessionToken },
      body: title,
    });
    return (await stored.json()).Location;
  }
  async function send(title: string): Promise<void> {
    const user = await slow.login('13800000001');
    const data = { title, url: await store(user, title), material_size: 1 };
    await user.get('user/qv.big_class.user.upload_courseware', { type: 5, data });
  }
  return {
    ...slow,
    // Before the first call the file doesn't exist, which the reader takes for no order. An order
    // stays in force until the next one replaces it.
    order: (text: string) => writeFile(order, text),
    row,
    store,
    send,
    /** Until its first page can be used. */
    async upload(title: string): Promise<void> {
      await send(title);
      // State 2 with one of three pages done: the document is usable although the reader is still
      // at work.
      await expect.poll(() => row(title)).toMatchObject({ deal_state: 2, page_count: 3, pages_done: 1 });
    },
    async pages(title: string) {
      const { result_url } = await row(title);
      // Asks for the first and the last page: 200 is a drawn page, 202 one still to come, 404 one
      // that will not come.
      return Promise.all([1, 3].map(async (page) => (await fetch(`${result_url}${page}.jpg`)).status));
    },
  };
}

test('the first pages can be used while the others are drawn, and whatever becomes of those', async () => {
  const { order, row, upload, pages, restart, close } = await startSlowPlatform();
  await upload('whole.pdf');
  expect(await pages('whole.pdf')).toEqual([200, 202]);
  await restart();
  // Polled, since after the restart the document has to be taken up again.
  await expect.poll(() => pages('whole.pdf')).toEqual([200, 202]);
  await order('finish');
  await expect.poll(() => row('whole.pdf')).toMatchObject({ pages_done: 3, err_msg_zh: '' });
  expect(await pages('whole.pdf')).toEqual([200, 200]);

  // Clears 'finish', which would otherwise complete the next document before it can be stopped.
  await order('');
  await upload('half.pdf');
  // The reader throws with one page drawn. The document stays usable, and a note says that just
  // this page is there.
  await order('stop');
  const note = expect.stringContaining('只有 1 页可用');
  await expect.poll(() => row('half.pdf')).toMatchObject({ deal_state: 2, pages_done: 1, err_msg_zh: note });
  await restart();
  // After a restart the last page is still 404 and not 202: the failure is remembered.
  expect(await pages('half.pdf')).toEqual([200, 404]);
  await close();
});

test('boards learn that a document was deleted before its last pages were drawn', async () => {
  const { login, row, upload, restart, close } = await startSlowPlatform();
  await upload('deleted.pdf');
  // Read before the deletion, after which the drive no longer lists the row.
  const { id, result_url } = await row('deleted.pdf');
  await (await login('13800000001')).get('user/qv.big_class.user.del_courseware', { material_id: [id] });
  await restart();
  const page = async (number: number) => (await fetch(`${result_url}${number}.jpg`)).text();
  // Boards that still hold the address get a picture with this sentence in place of the page that
  // was not drawn.
  await expect.poll(() => page(3)).toContain('This page cannot be shown');
  // The page drawn before the deletion remains, exactly as the reader wrote it.
  expect(await page(1)).toBe('<svg/>');
  await close();
});

test('documents that hang make room for others once they are deleted, from a drive or a live', async () => {
  const { login, row, store, send, upload, close } = await startSlowPlatform();
  const user = await login('13800000001');
  // Requests of a live put their fields into `bizData`, along with the id of the live.
  const inLive = (command: string, fields: object) =>
    user.get(`_alive/client/${command}`, { bizData: { alive_id: 'live_1', ...fields } });
  await send('hangs.doc');
  // The stored content begins with 'hangs' as well, so this document occupies a second place, this
  // time on behalf of a live.
  const file = { file_name: 'hangs.doc', file_url: await store(user, 'hangs-too.doc'), function_type: 2 };
  const { file_id } = await inLive('upload_file', { ...file, file_size: 1 });
  // One more waits for its turn: it is not begun any more.
  await send('hangs-later.doc');
  const ids = [(await row('hangs.doc')).id, (await row('hangs-later.doc')).id];
  // Deletes a document that is being read together with the one that waits behind it.
  await user.get('user/qv.big_class.user.del_courseware', { material_id: ids });
  await inLive('del_courseware_file', { file_id });
  // They don't leave their places to each other.
  for (const title of ['one.doc', 'two.doc']) await upload(title);
  await close();
});

test('books that can be used already make room for a new document, and go on after it', async () => {
  const { order, row, upload, close } = await startSlowPlatform();
  const titles = ['book 1.pdf', 'book 2.pdf', 'book 3.pdf', 'new.pdf'];
  // The books have drawn one page each and are not finished. That the first page of the fourth
  // document comes at all shows that one of them made room.
  for (const title of titles) await upload(title);
  // The reader ends early, with one page done, when it is told to let others go first. Here each
  // book must still reach three pages, so those that stepped back are taken up again.
  await order('finish');
  for (const title of titles) await expect.poll(() => row(title)).toMatchObject({ pages_done: 3 });
  await close();
});

test('a page that somebody waits for comes next, also when it is one of a book that waits for its turn', async () => {
  const { order, upload, pages, close } = await startSlowPlatform();
  // With this order the reader draws just the page that the platform names to it, besides the
  // first.
  await order('awaited');
  const titles = ['book 1.pdf', 'book 2.pdf', 'book 3.pdf'];
  for (const title of titles) await upload(title);
  // `pages` itself asks for page 3, and that request makes it the awaited one; polling goes on
  // until it is drawn. With three unfinished books, this has to work for a waiting one too.
  for (const title of titles) await expect.poll(() => pages(title)).toEqual([200, 200]);
  await close();
});

test('unfinished uploads of the client push the rows back', async () => {
  // The page is large enough for the whole drive, which the first expectation checks against
  // `total`.
  const { list, total } = await driveList(teacher, { page_size: 99 });
  const names = (rows: any[]) => rows.map(({ id }) => id);
  const page = async (number: number, upload_num: number) =>
    names((await driveList(teacher, { page: number, page_size: 2, upload_num })).list);
  expect(total).toBe(list.length);
  // Three unfinished uploads take the first three places. With two rows a page, page 1 holds none
  // of the stored files, page 2 the first one, and page 3 the second and third.
  expect(await page(1, 3)).toEqual([]);
  expect(await page(2, 3)).toEqual(names(list.slice(0, 1)));
  expect(await page(3, 3)).toEqual(names(list.slice(1, 3)));
});

test('only the owner renames and deletes a file', async () => {
  const { id } = (await driveList(teacher)).list[0];
  const other = await platform.login('13800000002');
  for (const command of ['edit_courseware', 'del_courseware']) {
    // The same fields serve both commands; either is refused with 403 to somebody who doesn't own
    // the file.
    const answer = await other.ask(`user/qv.big_class.user.${command}`, { material_id: id, title: 'x.pdf' });
    expect(answer.code).toBe(403);
  }
  await teacher.get('user/qv.big_class.user.edit_courseware', { material_id: id, title: '改名.pptx' });
  expect((await driveList(teacher)).list[0].file_name).toBe('改名.pptx');
  // Deleting takes a list of ids, where renaming takes a single one.
  await teacher.get('user/qv.big_class.user.del_courseware', { material_id: [id] });
  expect((await driveList(teacher)).list.map((row: any) => row.id)).not.toContain(id);
});
