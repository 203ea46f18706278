// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refusal } from '@foundation/testing/page-stage';
import { toast } from '@foundation/ui/toast/toast';
import type { ChatMessage } from '../../services/chat/records';
import type { MaterialKind } from '../../services/uploads/material-kinds';
import { openLive } from '../../testing/open-live';
import { useMaterials, type Materials } from './use-materials';

// Answers the question before a deletion with yes, so that remove goes on without a dialog.
vi.mock('@foundation/ui/overlays/confirm', () => ({ isConfirmed: async () => true }));

/**
 * Keyed by the type in the request: 1 brings the files, 2 the sound. The 512 KB of a file become
 * 0.5 in its row.
 */
const LISTS: Record<string, object[]> = {
  1: ['A', 'B', 'C'].map((id) => ({ file_id: id, file_name: `${id}.pdf`, file_size: 512, file_type: 1 })),
  // Oldest first.
  2: [2, 1, 0].map((is_transcode, id) => ({
    id,
    audio_url: 'http://localhost/a.mp3',
    audio_type: 0,
    is_transcode,
  })),
};

let live: ReturnType<typeof openLive>;
let sent: ChatMessage[];
let isBroken: boolean;
let isRefused: boolean;

beforeEach(() => {
  [sent, isBroken, isRefused] = [[], false, false];
  live = openLive({
    answers: {
      '/_alive/client/get_material_list': (fields) => LISTS[fields['bizData[type]']!],
      '/_alive/client/del_material_file': () => {
        // Without a refusal the handler returns nothing, and the deletion counts as done.
        if (isRefused) throw refusal(5, 'Not yours');
      },
    },
    services: {
      quorvoTim: {
        async sendNormalIm(message) {
          // Lets the first message through and fails the second, which leaves a choice of two half
          // sent.
          if (isBroken && sent.length === 1) throw new Error('No connection');
          sent.push(message);
        },
      },
    },
  });
});
afterEach(() => {
  toast.closeAll();
  vi.restoreAllMocks();
});

async function open(kind: MaterialKind): Promise<Materials> {
  const { materials } = live.enter(() => ({ materials: useMaterials(kind) }));
  // The rows are empty until the first answer has arrived, so a test that began earlier would find
  // nothing to press.
  await vi.waitFor(() => expect(materials.isKnown).toBe(true));
  return materials;
}
const ids = (materials: Materials) => materials.rows.map(({ id }) => id).join('');
const tell = (action: string, fields: object) =>
  live.im.hear('libraryChanged', { system_type: 2, system_action: action, ...fields });

// Starting from ABC with A chosen, D is put in front, the second B and the file without an id are
// ignored, and C stays because the notice is about sound. Deleting A takes it out of the choice as
// well. The notice about sorting changes nothing.
test('the open list follows other teachers, whatever their clients send', async () => {
  const files = await open('file');
  files.toggle(files.rows[0]!);
  tell('upload_file_report', { file_id: 'D', file_name: 'D.pdf', file_size: 0.5, file_type: 1 });
  tell('upload_file_report', { file_id: 'B', file_name: 'again' });
  tell('upload_file_report', { file_name: 'without an id' });
  tell('delete_audio_report', { id: 'C', index: 0 });
  tell('delete_file_report', { file_id: 'A' });
  tell('sort_pic_report', { content: null });
  expect([ids(files), files.selected]).toEqual(['DBC', []]);
});

test('what is chosen goes into the chat in its order; what does not arrive stays chosen', async () => {
  const said = vi.spyOn(toast, 'error');
  const files = await open('file');
  // Chooses C, A and B in this order. The next press on A takes it back, which leaves C and B.
  for (const place of [2, 0, 1]) files.toggle(files.rows[place]!);
  files.toggle(files.rows[0]!);
  isBroken = true;
  await files.send();
  // The order of these keys matters, because the message is compared as a JSON string.
  const content = { file_id: 'C', file_size: 0.5, file_name: 'C.pdf', file_type: 1 };
  expect(sent).toMatchObject([{ content_type: 5, content: JSON.stringify(content) }]);
  // C has arrived and is no longer chosen; B failed and stays, with one toast for the whole
  // attempt.
  expect([files.selected.map(({ id }) => id), said.mock.calls]).toEqual([['B'], [['素材发送失败，请重试']]]);
  isBroken = false;
  await files.send();
  // The second attempt sends B alone, so C isn't in the chat twice.
  expect([sent.length, files.selected]).toEqual([2, []]);
  await files.send();
  expect(said).toHaveBeenLastCalledWith('请选择需要发送的文件');
});

test('sound is sent once it can be played', async () => {
  const sounds = await open('audio');
  // The server's list runs from id 0 to 2 and is turned round, so the states belong to the ids 2,
  // 1 and 0.
  expect(sounds.rows.map(({ state }) => state)).toEqual(['transcoding', 'ready', 'failed']);
  sounds.toggleAll();
  sounds.toggle(sounds.rows[0]!);
  // toggleAll takes just the sound that is ready, and pressing the transcoding row has no effect.
  // One of three rows is chosen, so isAllChosen is false.
  expect([sounds.selected.map(({ id }) => id), sounds.isAllChosen]).toEqual([['1'], false]);
});

test('a refused deletion is told, and the file stays', async () => {
  const said = vi.spyOn(toast, 'error');
  const files = await open('file');
  isRefused = true;
  await files.remove(files.rows[1]!);
  expect([ids(files), said.mock.calls]).toEqual(['ABC', [['删除失败，请稍后重试']]]);
  isRefused = false;
  await files.remove(files.rows[1]!);
  // leaving is empty again, as it is cleared after failure and success alike.
  expect([ids(files), files.leaving]).toEqual(['AC', []]);
});
