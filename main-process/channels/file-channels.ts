/*
 * Answers the pages' requests to save, list, read, check and remove picture files. Saving goes
 * through one helper that turns a failure into `false`, so the page gets an answer either way.
 * Paths that come from a page for reading, checking or removing are first resolved against a list
 * of permitted folders, and a path outside them gets an error or `false`. Backgrounds lie either
 * directly in the backgrounds folder or in one subfolder per account, and both saving and removing
 * rely on that layout.
 */
import { accessSync, constants, readdirSync, realpathSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { Client } from '../client';
import { savePicture } from '../files/pictures';
import { fileWithin } from '../files/safe-paths';
import type { ChannelPart } from '../channel-part';

/** Accounts name a folder: letters, digits, "-", "_" and ".", but no way out of it. */
const ACCOUNT = /^(?!\.{1,2}$)[\w.-]+$/;

const fileAddress = (path: string) => `file://${path.startsWith('/') ? '' : '/'}${path}`;

/**
 * A folder that is missing or unreadable counts as empty.
 */
function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** Pictures of the public class: virtual backgrounds and what waits in the message composer. */
export function fileChannels(client: Client): ChannelPart {
  const { folders, store, print, composerPictures, readableFolders } = client;
  const backgrounds = `${folders.backgrounds}${sep}`;

  function accountFolder(): string {
    // `||` skips empty ids as well as missing ones, so a user without either shares the `visitor`
    // folder.
    const account = store.getSingleData('unionId') || store.getSingleData('bUserId') || 'visitor';
    if (!ACCOUNT.test(account)) throw new Error('The account has no name that a folder can carry');
    return join(folders.backgrounds, account) + sep;
  }

  // The folder comes as a function so that an exception from `accountFolder` is raised inside the
  // `try` and ends as `false`. Called directly for `customVirtualPath`, the same exception travels
  // on to the hub.
  async function save(
    folder: () => string,
    stamp: string | number,
    dataUrl: string,
  ): Promise<string | false> {
    try {
      return await savePicture(folder(), stamp, dataUrl);
    } catch (error) {
      print('error', `保存失败 ${error}`);
      return false;
    }
  }

  /** A background or one in an account's folder, nothing deeper. */
  function removeBackground(path: string): boolean {
    const file = fileWithin([folders.backgrounds], path);
    // Counts the path parts below the backgrounds folder: `a.png` has one and `account/a.png` two,
    // while `account/old/a.png` has three and is refused.
    if (!file || relative(realpathSync(folders.backgrounds), file).split(sep).length > 2) return false;
    try {
      rmSync(file);
      return true;
    } catch {
      return false;
    }
  }

  return {
    messages: {
      async saveImage(sender, dataUrl, stamp) {
        sender.send('async-save-image', await save(() => folders.backgrounds, stamp, dataUrl));
      },
      async saveImageGray(sender, dataUrl, stamp) {
        sender.send(`async-save-image-${stamp}`, await save(accountFolder, stamp, dataUrl));
      },
      async saveOtherImage(sender, source, id) {
        // A failed copy is still answered under the same id, with an empty path, so the page is
        // not left waiting.
        const none = { path: '', type: 'others' } as const;
        const path = await composerPictures.save(source).catch((error: unknown) => {
          print('warn', `The picture was not copied: ${error}`);
          return none;
        });
        sender.send('save-input-area-img', { id, path });
      },
      async readFileAsync(sender, path, id) {
        const file = fileWithin(readableFolders, path);
        // The hub logs this error; the page receives no `read-input-area-img` message then.
        if (!file) throw new Error('The file lies outside the folders that pages may read');
        sender.send('read-input-area-img', { res: await readFile(file), id });
      },
    },

    requests: {
      getStaticImg(_sender, name, kind = 0) {
        if (kind === 1) return fileAddress(join(client.programFolder, 'static', 'img', name));
        if (kind === 2) return { files: namesIn(folders.backgrounds), filePath: backgrounds };
        return fileAddress(name);
      },
      getUserDir: (_sender, kind = 0) => (kind === 0 ? backgrounds : ''),
      customVirtualPath: accountFolder,
      removeFile: (_sender, name, kind = 0) =>
        removeBackground(kind === 0 ? join(folders.backgrounds, name) : name),
      fileExistsSync(_sender, path) {
        const file = fileWithin(readableFolders, path);
        if (!file) return false;
        try {
          accessSync(file, constants.R_OK);
          return true;
        } catch {
          return false;
        }
      },
    },
  };
}
