/*
 * Runs the client as a process of its own and checks how it begins and ends: alone in its folder,
 * together with its browser, and with an error code when its data cannot be read.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startClient } from '../support/client';

test('one client lives in a data folder, and its browser ends with it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  // Counts how often the folder's name occurs in all command lines; the split yields one piece
  // more than there are hits. More than one hit means that the browser runs as well.
  const processes = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split(folder).length - 1;
  const first = startClient(folder);
  await first.line('Demo accounts');
  await first.line('Ready');
  expect(processes()).toBeGreaterThan(1);

  const second = startClient(folder, 'velmora:///?privateKey=K');
  expect(await second.ended).toBe(0);
  await vi.waitFor(() =>
    expect(JSON.parse(readFileSync(join(folder, 'settings.json'), 'utf8'))).toMatchObject({
      privateKey: 'K',
    }),
  );

  // This signal cannot be handled, so the client has no chance to close its browser, which has to
  // end all the same.
  first.process.kill('SIGKILL');
  await vi.waitFor(() => expect(processes()).toBe(0));
  rmSync(folder, { recursive: true, force: true });
});

test('a client whose platform cannot read its data ends with the reason', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  // A folder in the place of the file makes reading fail with `EISDIR`.
  mkdirSync(join(folder, 'platform', 'state.json'), { recursive: true });
  const client = startClient(folder);
  await expect(client.line('Demo accounts')).rejects.toThrow('EISDIR');
  expect(await client.ended).toBe(1);
  rmSync(folder, { recursive: true, force: true });
});
