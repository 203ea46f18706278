/*
 * Lets someone else steer this machine's input during a class, by passing `robot` commands to a
 * driver. A command is obeyed only while permission is given and the screen is being shared. The
 * driver is started by the first permission and kept when permission is withdrawn, so that a later
 * one can use it again; it ends with the big class window or with the shell.
 */
import { join } from 'node:path';
import { boundsInPixels } from '@common/geometry';
import type { PageName } from '@common/pages';
import type { Client } from '../client';
import { createJournal, type InputDriver } from '../remote-control/driver';
import { Robot } from '../remote-control/robot';
import { hasX11Driver, startX11Driver } from '../remote-control/x11-driver';
import type { ChannelPart } from '../channel-part';

/**
 * Headless runs write to a log in the data folder instead of using X11. An error thrown here
 * becomes a rejection, which `start` turns into a warning and `undefined`.
 */
async function startDriver({ isHeadless, folders, shell }: Client): Promise<InputDriver> {
  if (isHeadless) {
    return createJournal(join(folders.data, 'remote-control.log'), () => shell.primaryDisplay().bounds);
  }
  if (!hasX11Driver()) throw new Error('only X11 desktops with xdotool can be controlled');
  return await startX11Driver(() => boundsInPixels(shell.primaryDisplay()));
}

/** Remote control of this machine, as long as its user shares the whole screen and allows it. */
export function robotChannels(client: Client): ChannelPart {
  const { windows, sharing, print } = client;
  let isAllowed = false;
  let robot: Promise<Robot | undefined> | undefined;

  /** The driver starts with the first permission; most classes never need it. */
  function start(): Promise<Robot | undefined> {
    return startDriver(client).then(
      (driver) => new Robot(driver),
      (error: Error) => {
        print('warn', `Remote control is not possible on this machine: ${error.message}`);
        return undefined;
      },
    );
  }

  // Permission goes before the wait, so commands that arrive while the driver is still starting
  // are refused. The robot itself stays for the next permission.
  async function stop(): Promise<void> {
    isAllowed = false;
    (await robot)?.release();
  }

  async function end(): Promise<void> {
    isAllowed = false;
    // The field is emptied before the wait: a second call, say from `gone` after `closed`, finds
    // nothing to end, and a new permission starts a fresh driver.
    const ending = robot;
    robot = undefined;
    (await ending)?.end();
  }

  const endWithRoom = (page: PageName) => {
    if (page === 'bigClass') client.follow(end());
  };
  windows.on('closed', endWithRoom);
  windows.on('gone', endWithRoom);
  client.shell.on('ended', () => client.follow(end()));

  return {
    requests: { canBeControlled: () => client.isHeadless || hasX11Driver() },
    messages: {
      'big-class-screen-share-quit': stop,
      async allowRemoteControl(_sender, allowed) {
        if (!allowed) return await stop();
        isAllowed = true;
        // Holds the promise, so two permissions in a row share one start. A failed start is kept
        // too, as `undefined`, and is not tried again until `end` clears the field.
        robot ??= start();
      },
      async robot(_sender, command, data) {
        // The wait comes before the check, since permission or sharing may end while the driver
        // starts.
        const started = await robot;
        if (!isAllowed || !sharing.isOn()) return print('warn', 'A remote command came without permission');
        try {
          started?.obey(command, data);
        } catch (error) {
          print('warn', `Remote control: ${error}`);
        }
      },
    },
  };
}
