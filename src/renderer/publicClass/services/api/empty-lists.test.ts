// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { loadLives } from '../../dialogs/announced-lives/announced-lives';
import { openLive } from '../../testing/open-live';
import { listedMaterials } from '../uploads/registration';
import { connectCommands, discussionCommands, libraryCommands, liveCommands, signInCommands } from '.';

/**
 * Each entry strips its command's answer down to the bare list, so that one assertion fits them
 * all. Commands that wrap their list are unwrapped here by `list` or `lists`.
 */
const LISTS: Record<string, () => Promise<unknown>> = {
  documents: async () => (await libraryCommands.files()).lists,
  materials: () => listedMaterials('file', 'live_1'),
  applicants: async () => (await connectCommands.getUserList()).list,
  teachers: () => liveCommands.getOnlineTeacherList(),
  'announced lives': async () => (await loadLives('announced', 1)).list,
  reminders: () => discussionCommands.getSubscriptionStates({}),
  'sign-ins': () => signInCommands.getSignHistoryList(),
  'signed students': async () => (await signInCommands.getSignHistoryDetail('sign_1', 1, 20)).list,
};

test.each(Object.entries(LISTS))('%s: a list that the server sends as null is empty', async (_what, ask) => {
  openLive();
  // `null` stands for an answer without data, the object for a record whose list fields are null.
  // Commands that expect a bare array get that object too and must still give `[]`.
  for (const data of [null, { list: null, lists: null }]) {
    vi.stubGlobal('fetch', async () => Response.json({ code: 0, msg: '', data }));
    expect(await ask()).toEqual([]);
  }
});
