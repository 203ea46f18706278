/*
 * Sends a server what a single sender could overload it with, and checks the exact answers for
 * each case. Each row of the table holds a name, a function that sends the requests and the
 * expected result. After each row the teacher must still be able to list the lesson's users. One
 * platform serves all rows, so stored data, permissions and used budgets can carry over; rows that
 * count on a certain budget reset the rates first and often take most of it in advance.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FILE_HEADERS, IM_FILES_PATH } from '../im/wire';
import { STORAGE_TOKEN_HEADER } from '../storage/wire';
import { boardAddress, boardHeaders } from '../whiteboard/sync/history';
import { BIG_CLASS_APP_ID } from './app-ids';
import { startTestPlatform, type TestPlatform, type TestUser } from './test-platform';

/** What would fill the server or keep it busy, sent by a student's own program. */

const LESSON = { lesson_id: '1001' };

let platform: TestPlatform;
let teacher: TestUser;
let student: TestUser;
let self: { user_id: string; sign: string };
beforeAll(async () => {
  platform = await startTestPlatform();
  teacher = await platform.login('13800000001');
});
afterAll(() => platform.close());
beforeEach(async () => {
  student = await platform.login('13800000011');
  // The parentheses make this an assignment to the outer `self`; without them the line would start
  // a block.
  ({ self } = await student.get('base/qv.big_class.initialize', LESSON));
});

/**
 * A function, because `self` is set only before each test: reading it while the table is built
 * would throw.
 */
const access = () => ({
  server: platform.cloud.origin,
  classId: '901001',
  appId: BIG_CLASS_APP_ID,
  userId: self.user_id,
  signature: self.sign,
});

// `toEqual` compares sets by their contents. Rows where the number of refusals depends on timing
// therefore expect a Set of the codes, the others an exact list or value.
test.each<[what: string, send: () => Promise<unknown>, answer: unknown]>([
  [
    'asks without a pause',
    async () => {
      const rename = () => student.ask('manage/qv.big_class.update_nickname', { ...LESSON, nickname: 'x' });
      platform.cloud.services.rates.reset();
      // On a busy machine the budget would fill up again meanwhile.
      const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
      // With the clock standing still, 200 of the 600 get 429, so 400 are not refused for their
      // rate.
      const answers = await Promise.all(Array.from({ length: 600 }, rename));
      // The spy replaces the clock of the whole process, the server's included, so it has to go
      // before the next row.
      clock.mockRestore();
      return answers.filter(({ code }) => code === 429).length;
    },
    200,
  ],
  [
    'fills the stored data',
    async () => {
      const send = (length: number) =>
        student.ask('log/qv.big_class.user.feedback_add', { content: 'x'.repeat(length) });
      const path = '_live_client_sever/_live_client/save_user_client_conf';
      // Asked first but listed last: its code is the 403 at the end of the expected answers.
      const settings = await student.ask(path, { beauty_conf_info: 'x' });
      // The awaits run one after another: 600,000 characters get 413, 20,000 get 400, and 400 are
      // accepted with 0.
      const answers = [(await send(600_000)).code, (await send(20_000)).code, (await send(400)).code];
      // The content is short here, yet the answer is 400: the other field has a limit, too.
      const other = { content: 'x', origin_type: 'x'.repeat(20_000) };
      return [
        ...answers,
        (await student.ask('log/qv.big_class.user.feedback_add', other)).code,
        settings.code,
      ];
    },
    [413, 400, 0, 400, 403],
  ],
  [
    'writes messages whose ids are as long as books',
    async () => {
      const save = (count: number) => {
        // Eight ids of more than 400,000 characters would take over 3.2 million if they were kept
        // whole, and fail the check for 2,000,000 below. The count keeps them different from each
        // other.
        const msg_id = `1001-${self.user_id}-${count}${'x'.repeat(400_000)}`;
        return student.get('message/qv.big_class.student_discuss_msg.save', {
          ...LESSON,
          msg_id,
          msg_content: 'x',
        });
      };
      for (let count = 0; count < 8; count += 1) await save(count);
      // Read from the server's own data, since the answers to `save` are ignored: what counts is
      // how much stays stored.
      const { lessons } = platform.cloud.services.world.data;
      return JSON.stringify(lessons['1001']!.room!.chat).length < 2_000_000;
    },
    true,
  ],
  [
    'fills the disk',
    async () => {
      const { credentials } = await student.get('other/qv.big_class.class.get_cos_token', LESSON);
      const send = async (name: string) => {
        const address = `${platform.cloud.origin}/local/storage/files-1/class/un_s1/${name}`;
        const headers = { [STORAGE_TOKEN_HEADER]: credentials.sessionToken };
        const body = new Uint8Array(1_000_000);
        return (await fetch(address, { method: 'PUT', headers, body })).status;
      };
      const { rates } = platform.cloud.services;
      rates.reset();
      // Taken in advance under the student's key, so that three files of 1,000,000 bytes reach the
      // limit: two still fit, the third gets 507.
      rates.take('storedByte', 'un_s1', 298_000_000);
      return [await send('1'), await send('2'), await send('3')];
    },
    [200, 200, 507],
  ],
  [
    'stores empty files without end',
    async () => {
      const { credentials } = await student.get('other/qv.big_class.class.get_cos_token', LESSON);
      const send = async (name: string) => {
        const address = `${platform.cloud.origin}/local/storage/files-1/class/un_s1/${name}`;
        const headers = { [STORAGE_TOKEN_HEADER]: credentials.sessionToken };
        return (await fetch(address, { method: 'PUT', headers })).status;
      };
      const { rates } = platform.cloud.services;
      const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
      rates.reset();
      // An empty file uses up budget as well: with this much taken, the first still fits and the
      // second gets 507. The clock stands still so that no refill lets the second one through.
      rates.take('storedByte', 'un_s1', 299_995_000);
      const answers = [await send('1'), await send('2')];
      clock.mockRestore();
      return answers;
    },
    [200, 507],
  ],
  [
    'stores a drawing that would keep browsers busy',
    async () => {
      const send = async (user: TestUser) => {
        const { credentials } = await user.get('other/qv.big_class.class.get_cos_token', LESSON);
        // The ending is in capitals, and the student still gets 415, so a check for ".svg" alone
        // would not do. The teacher's same file gets 200: the refusal depends on who sends it.
        const address = `${platform.cloud.origin}/local/storage/files-1/class/${user.token}/a.SVG`;
        const headers = { [STORAGE_TOKEN_HEADER]: credentials.sessionToken };
        return (await fetch(address, { method: 'PUT', headers, body: '<svg/>' })).status;
      };
      return [await send(student), await send(teacher)];
    },
    [415, 200],
  ],
  [
    'fills the disk by way of the whiteboard',
    async () => {
      const board = access();
      const send = async (type: string, bytes: number) => {
        const headers = { ...boardHeaders(board), 'content-type': type };
        const body = new Uint8Array(bytes);
        return (await fetch(`${boardAddress(board)}/files`, { method: 'POST', headers, body })).status;
      };
      const allow = { ...LESSON, user_id: self.user_id };
      // Gets 403 because the teacher allows the board only in the next step. A row that allows it
      // must therefore not come before this one.
      const answers = [await send('image/png', 1)];
      await teacher.get('manage/qv.big_class.student.board', { ...allow, is_forbid_board: 0 });
      answers.push(await send('image/png', 1), await send('image/svg+xml', 1));
      // Refused with 413 for its own size, whatever budget is left.
      answers.push(await send('image/png', 11_000_000));
      // What he has stored elsewhere counts, too.
      const { rates } = platform.cloud.services;
      rates.reset();
      rates.take('storedByte', 'un_s1', 299_000_000);
      // Smaller than the picture that got 413, so this one fails on the budget instead:
      // 299,000,000 and 9,000,000 together are too much, hence 507.
      answers.push(await send('image/png', 9_000_000));
      return answers;
    },
    [403, 200, 415, 413, 507],
  ],
  [
    'fills the disk with the files of messages',
    async () => {
      const headers = {
        [FILE_HEADERS.app]: BIG_CLASS_APP_ID,
        [FILE_HEADERS.user]: self.user_id,
        [FILE_HEADERS.signature]: self.sign,
      };
      const send = async (length: number) => {
        const request = { method: 'POST', headers, body: 'x'.repeat(length) };
        return (await fetch(`${platform.cloud.origin}${IM_FILES_PATH}`, request)).status;
      };
      // Together 6,400,000 bytes at once. Some pass and some get 429; the Set leaves open how
      // many.
      const answers = new Set(await Promise.all(Array.from({ length: 200 }, () => send(32_000))));
      const { rates } = platform.cloud.services;
      const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
      rates.reset();
      // Nearly uses up the budget for this user's files. Of two files with a single byte the first
      // still passes and the second gets 429, so a file costs more than its length.
      rates.take('drawnByte', `files ${self.user_id}`, 4_995_000);
      const small = [await send(1), await send(1)];
      clock.mockRestore();
      return [answers, small];
    },
    [new Set([200, 429]), [200, 429]],
  ],
  [
    'fills the whiteboard',
    async () => {
      const board = access();
      const body = JSON.stringify({ records: ['x'.repeat(900_000)] });
      const draw = async () =>
        (
          await fetch(`${boardAddress(board)}/records`, {
            method: 'POST',
            headers: boardHeaders(board),
            body,
          })
        ).status;
      const answers = [];
      // One after another, so that the place of the refusal is certain: five bodies of about
      // 900,000 characters are taken, 4.5 million in all, and the sixth gets 503.
      for (let count = 0; count < 6; count += 1) answers.push(await draw());
      return answers;
    },
    [200, 200, 200, 200, 200, 503],
  ],
  [
    'sends the whiteboard more than any client draws at once',
    async () => {
      const board = access();
      // 400,001 empty records in about 1.2 million characters. The last `{}` has no comma, which
      // keeps the JSON valid: the 400 is not for broken syntax.
      const body = `{"records":[${'{},'.repeat(400_000)}{}]}`;
      const headers = boardHeaders(board);
      return (await fetch(`${boardAddress(board)}/records`, { method: 'POST', headers, body })).status;
    },
    400,
  ],
  [
    'sends pictures as from his phone all the time',
    async () => {
      await teacher.get('manage/qv.big_class.student.board', {
        ...LESSON,
        user_id: self.user_id,
        is_forbid_board: 0,
      });
      // The signature's part before its first dot, then a dot and the SHA-256 hash of the whole
      // signature in hex.
      const word = `${self.sign.split('.')[0]}.${createHash('sha256').update(self.sign).digest('hex')}`;
      const query = new URLSearchParams({ lessonId: '1001', userId: 'u_s1', word });
      const send = async () =>
        (await fetch(`${platform.cloud.origin}/big_class/qrCodeUploadImage?${query}`, { method: 'POST' }))
          .status;
      // The requests carry no picture, so even those within the rate get 400; the rest of the 30
      // get 429.
      return new Set(await Promise.all(Array.from({ length: 30 }, send)));
    },
    new Set([400, 429]),
  ],
  [
    'sends long forms without a login',
    async () => (await platform.guest.ask('local/monitor', { content: 'x'.repeat(600_000) })).code,
    413,
  ],
  [
    'sends forms of nothing but empty parts, and logs that are full of brackets',
    async () => {
      const send = async (body: string, type = 'application/x-www-form-urlencoded') => {
        const request = { method: 'POST', body, headers: { 'content-type': type } };
        return (await (await fetch(`${platform.cloud.origin}/local/monitor`, request)).json()).code;
      };
      const empty = '--x\r\nContent-Disposition: form-data; name="a"\r\n\r\n\r\n';
      const form = (parts: number) =>
        send(`${empty.repeat(parts)}--x--\r\n`, 'multipart/form-data; boundary=x');
      // `Promise.all` keeps the order of the array, whichever answer comes first. 600 parts get
      // 400 while 100 pass with 0. The last body passes, too: its brackets stand inside one JSON
      // string and nest nothing.
      return Promise.all([
        send('a&'.repeat(30_000)),
        send('a[a][a][a][a][a][a][a][a][a]&'.repeat(3000)),
        send(`{"a":[${'{},'.repeat(30_000)}{}]}`),
        form(600),
        form(100),
        send(JSON.stringify({ log: '{"a":["\\"],\n'.repeat(20_000) })),
      ]);
    },
    [400, 400, 400, 400, 0, 0],
  ],
  [
    'sends reports all the time',
    async () => {
      const store = vi.spyOn(platform.cloud.services.world, 'changed');
      await platform.guest.ask('local/monitor', { content: 'x' });
      // Kept as a number, because the spy's list of calls goes on growing. The report to the
      // monitor stores nothing; the feedback after it calls `changed` once, which shows that the
      // spy does notice.
      const before = store.mock.calls.length;
      await platform.guest.ask('log/qv.big_class.user.feedback_add', { content: 'x' });
      return [before, store.mock.calls.length];
    },
    [0, 1],
  ],
  [
    'has QR codes drawn of long texts',
    async () => {
      const draw = async (text: string) =>
        (await fetch(`${platform.cloud.origin}/local/picture/qr/${encodeURIComponent(text)}`)).status;
      // The limit of 300 counts bytes in UTF-8, not characters: "课" takes three, so 100 of them
      // make 300 and pass, while 101 make 303 and get 400.
      return Promise.all(['x'.repeat(300), 'x'.repeat(301), '课'.repeat(100), '课'.repeat(101)].map(draw));
    },
    [200, 400, 200, 400],
  ],
  [
    'tries passwords',
    async () => {
      const login = async (phone: string) =>
        (await platform.guest.ask('open/qv.big_class.login', { phone, type: 2, password: 'x' })).code;
      // Forty tries at once for one number don't all get the same code. The single try for the
      // teacher's number comes after them.
      const tries = await Promise.all(Array.from({ length: 40 }, () => login('13800000002')));
      return [new Set(tries), await login('13800000001')];
    },
    [new Set([400, 1]), 400],
  ],
  [
    'puts a file among its courseware',
    async () => {
      const file = { file_name: 'a.pdf', file_url: `${platform.cloud.origin}/local/storage/f/a.pdf` };
      return (await student.ask('courseware/qv.big_class.class.create_transcode', { ...LESSON, ...file }))
        .code;
    },
    403,
  ],
  [
    'has documents converted',
    async () => {
      const board = access();
      const address = `${boardAddress(board)}/documents?name=a.pdf`;
      return (await fetch(address, { method: 'POST', headers: boardHeaders(board), body: 'x' })).status;
    },
    403,
  ],
])('a class goes on when a student %s', async (_what, send, answer) => {
  expect(await send()).toEqual(answer);
  expect((await teacher.ask('user/qv.big_class.user.list', LESSON)).code).toBe(0);
});
