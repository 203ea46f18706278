import { statfs } from 'node:fs/promises';

/** What files leave free: a full disk would keep nobody's message, right or drawing. */
const KEPT_PART = 0.05;
const MOST_KEPT_BYTES = 1024 ** 3;

/** Error codes of a full disk. */
const DISK_FULL = ['ENOSPC', 'EDQUOT'];

export const isDiskFull = (error: unknown): boolean =>
  DISK_FULL.includes((error as NodeJS.ErrnoException | undefined)?.code ?? '');

/** Before a file is written into `folder`: fails as on a full disk once only records have room there. */
export async function checkDiskRoom(folder: string): Promise<void> {
  const { bavail, blocks, bsize } = await statfs(folder);
  if (bavail * bsize >= Math.min(blocks * bsize * KEPT_PART, MOST_KEPT_BYTES)) return;
  throw Object.assign(new Error('The last of the disk is kept for records'), { code: DISK_FULL[0] });
}
