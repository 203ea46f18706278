/*
 * Tells clients whether a newer version lies in the data folder and hands out the files for it.
 * The check compares the client's `sw` with `latest.json` and names the address of the feed, under
 * which the raw handler then serves that file and the packages.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AreaFactory } from '../contract';
import { mediaType, sendFile } from '../http/file';

const FEED = '/local/updates/';
const NEWEST = 'latest.json';

/** Whether the first version is newer. */
function isNewer(one: string, other: string): boolean {
  // `numeric` compares runs of digits as numbers: "3.10.0" is newer than "3.9.0", though plain
  // text order says otherwise.
  return one.localeCompare(other, 'en', { numeric: true }) > 0;
}

/** Serves client updates from the data folder's `updates`: `latest.json` and the package that it names. */
export const updates: AreaFactory = ({ origin, dataFolder }) => {
  const folder = join(dataFolder, 'updates');

  async function newest(): Promise<{ version: string; remark: string }> {
    const path = join(folder, NEWEST);
    // Read at each check, so a new file counts without a restart. Without the file the version is
    // "", which is never newer, and no update is offered.
    const { version = '', remark = '' } = existsSync(path) ? JSON.parse(await readFile(path, 'utf8')) : {};
    return { version: String(version), remark: String(remark) };
  }

  return {
    routes: {
      'client/qv.big_class.client.check_version': async (request) => {
        const { version, remark } = await newest();
        const isUpdate = isNewer(version, request.query.sw ?? '') ? 1 : 0;
        return {
          is_must_update: 0,
          is_update: isUpdate,
          is_alert: isUpdate,
          is_full_update: 0,
          version: isUpdate ? version : '',
          remark: isUpdate ? remark : '',
          buttton_text: '',
          is_jump: 0,
          src: '',
          update_button_state: isUpdate,
          url: `${origin()}${FEED.slice(0, -1)}`,
        };
      },
    },
    raw: [
      async (request, response, { pathname }) => {
        // Means something only together with the `startsWith` below, as the cut is made by length
        // alone.
        const name = pathname.slice(FEED.length);
        // The pattern allows no slash and no leading dot, so a name can't point outside the
        // folder.
        const isFile =
          pathname.startsWith(FEED) && /^[\w-][\w.-]*$/.test(name) && existsSync(join(folder, name));
        if (isFile) await sendFile(request, response, join(folder, name), mediaType(name));
        return isFile;
      },
    ],
  };
};
