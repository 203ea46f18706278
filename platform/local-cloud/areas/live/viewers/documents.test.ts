/*
 * Follows a document from the library through the chat to a download, over HTTP against a running
 * platform. The status of the download tells whether a viewer may have the file. Both tests share
 * one platform that is not reset between them, so each uses message ids of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { VIEWER_DOCUMENTS_PATH } from '../../../../viewer/wire';
import { startTestPlatform, type TestPlatform, type TestUser } from '../../../test-platform';

const LIVE = { alive_id: 'live_1', app_id: 'demoshop', user_id: 'u_t1' };
/**
 * Chinese characters, a space and brackets, to see that a name survives the encoding in the
 * header.
 */
const NAME = '讲义 (1).pdf';

let platform: TestPlatform;
let host: TestUser;
beforeAll(async () => {
  platform = await startTestPlatform();
  host = await platform.login('13800000001');
});
afterAll(() => platform.close());

/**
 * The fields go out under both `buz_data` and `bizData`, so that one helper serves all commands
 * used here.
 */
const ask = (command: string, fields: object = {}) =>
  host.get(`_alive/client/${command}`, { ...LIVE, buz_data: { ...LIVE, ...fields }, bizData: { ...fields } });
const download = (messageId: string, aliveId = LIVE.alive_id) =>
  fetch(`${platform.cloud.origin}${VIEWER_DOCUMENTS_PATH}${aliveId}/${messageId}`);
const statusOf = async (...message: Parameters<typeof download>) => (await download(...message)).status;

/** Puts a document into the library, and gives the message that sends it. */
async function addDocument(comment_id: string) {
  // Only uploads; the returned message is not in the chat until a test saves it.
  const file_url = `${platform.cloud.origin}/local/sample/handout.pdf`;
  const { file_id } = await ask('upload_file', { file_url, file_name: NAME, function_type: 1 });
  return { comment_id, content_type: 5, msg_content: JSON.stringify({ file_id, file_name: NAME }) };
}

test('viewers download what a teacher has sent into this live’s chat, until it is taken back', async () => {
  const message = await addDocument('sent');
  // Being in the library is not enough: the message has not been sent yet.
  expect(await statusOf('sent')).toBe(404);
  await ask('save_msg', message);
  const answer = await download('sent');
  const name = answer.headers.get('content-disposition')!.replace("attachment; filename*=UTF-8''", '');
  expect([answer.status, decodeURIComponent(name)]).toEqual([200, NAME]);
  expect((await answer.arrayBuffer()).byteLength).toBeGreaterThan(10_000);
  // The id of a message counts only together with its own live.
  expect(await statusOf('sent', 'live_2')).toBe(404);

  // A tidy library takes nothing from the viewers.
  const { file_id } = JSON.parse(message.msg_content);
  await ask('del_material_file', { file_id });
  expect(await ask('get_material_list', { type: 1 })).toEqual([]);
  expect(await statusOf('sent')).toBe(200);
  // The file itself is untouched; taking the message back is what ends the download.
  await ask('recall_msg', { comment_id: 'sent' });
  expect(await statusOf('sent')).toBe(404);
});

test('a document’s number in a viewer’s message, or in a text, is worth nothing', async () => {
  const message = await addDocument('text');
  // The content still names a real file, but the message is marked as text.
  await ask('save_msg', { ...message, content_type: 0 });
  const { chat } = platform.cloud.services.world.data.lives.live_1!.studio!;
  // Differs from a teacher's document message in the user type alone, and is pushed straight into
  // the stored chat.
  const sent = { ...chat.at(-1)!, content_type: 5, comment_id: 'viewer', user_type: 0 };
  chat.push(sent);
  expect(await Promise.all(['text', 'viewer', ''].map((id) => statusOf(id)))).toEqual([404, 404, 404]);
});
