import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { ask, GROUP_OPTIONS, logIn, openGroup } from './group.mjs';
import { main, root } from './tools.mjs';

/**
 * `npm run live`: starts a local platform and opens a live with its teachers and viewers. Arguments: see the
 * README.
 */

const PHONES = { host: 13800000001, teacher: 13800000002, teacher2: 13800000004 };

function readArguments() {
  const { values } = parseArgs({
    options: {
      ...GROUP_OPTIONS,
      live: { type: 'string', default: 'live_1' },
      members: { type: 'string', default: 'host,teacher,viewer,viewer2' },
      teachers: { type: 'string', default: 'client' },
    },
  });
  const members = values.members.split(',');
  const unknown = members.find((name) => !/^(host|teacher2?|viewer\d*)$/.test(name));
  if (unknown !== undefined) {
    throw new Error(
      `--members=${values.members}: "${unknown}" is none of host, teacher, teacher2, viewer, viewer2 …`,
    );
  }
  if (!Object.hasOwn(TEACHERS, values.teachers)) {
    throw new Error(`--teachers=${values.teachers}: "page" or "client"`);
  }
  return { ...values, members };
}

/** How a teacher takes part: in a test page of the browser, or in a client. */
const TEACHERS = {
  async page({ pages, login, record }) {
    await pages.openTeacher(login.token, record);
    return pages;
  },
  client({ openClient, member, index, login, record }) {
    const live = {
      public_class_app_id: record.app_id,
      publicClass: JSON.stringify(record),
      real_user_id: record.user_id,
      // Without them the room would begin with its tour for new teachers.
      liveroom_guide_index: 1,
      liveroom_show_updateGuide: 'connectOptimize',
    };
    return openClient(member, index, { ...login, role: 0, ...live }, 'publicClass');
  },
};

async function recordOf(platform, { token }, liveId) {
  const filter = { 'buz_data[limit]': '100', token };
  const { lists } = await ask(platform, '_live_client_sever/_live_client/get_alive_lists', filter);
  return lists.find(({ alive_id }) => alive_id === liveId);
}

/** Viewers, and teachers without a client, are pages of one browser. */
async function openPages(platform, given) {
  const { runnerImport } = await import('vite');
  const { module } = await runnerImport(join(root, 'tests/support/live/pages.ts'));
  return module.openLivePages(platform, {
    headless: given.headless,
    chromium: given.chromium,
    debugPort: Number(given['debug-port']),
  });
}

await main(async () => {
  const { live, members, teachers, ...given } = readArguments();
  await openGroup('live', given, async ({ platform, openClient, started }) => {
    const pages = await openPages(platform, given);
    started.push({ child: { kill: pages.close }, ended: pages.ended });
    console.log(`Pages: DevTools: ${pages.devTools}`);

    return members.map(async (member, index) => {
      if (member.startsWith('viewer')) {
        await pages.openViewer(live);
        return pages;
      }
      const login = await logIn(platform, PHONES[member]);
      const record = await recordOf(platform, login, live);
      if (!record) throw new Error(`The ${member} does not teach in ${live}`);
      // The first client's DevTools port is the browser's.
      return TEACHERS[teachers]({ pages, openClient, member, index: index + 1, login, record });
    });
  });
});
