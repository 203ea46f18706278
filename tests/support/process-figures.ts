import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

/** Figures of a browser with all its processes, known by its profile's folder. Linux only. */

function processesOf(folder: string): number[] {
  const rows = execFileSync('ps', ['-eo', 'pid,ppid,args'], { encoding: 'utf8' })
    .split('\n')
    .map((line) => /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line))
    .filter((row) => row !== null)
    .map(([, id, parent, args]) => ({ id: Number(id), parent: Number(parent), args: args! }));
  const found = new Set(
    rows.filter(({ args }) => args.includes(`--user-data-dir=${folder}`)).map(({ id }) => id),
  );
  for (let size = -1; size !== found.size;) {
    size = found.size;
    for (const { id, parent } of rows) if (found.has(parent)) found.add(id);
  }
  return [...found];
}

function sum(folder: string, figure: (id: number) => number): number {
  return processesOf(folder).reduce((total, id) => {
    try {
      return total + figure(id);
    } catch {
      // It has ended meanwhile.
      return total;
    }
  }, 0);
}

/** MB, memory that several processes share counted once. */
export const memoryOf = (folder: string) =>
  sum(
    folder,
    (id) => Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))?.[1]) / 1024,
  );

/** Seconds of processor time so far. */
export const processorTimeOf = (folder: string) =>
  sum(folder, (id) => {
    const fields = readFileSync(`/proc/${id}/stat`, 'utf8')
      .replace(/^.*\) /, '')
      .split(' ');
    const ticksInSecond = 100;
    return (Number(fields[11]) + Number(fields[12])) / ticksInSecond;
  });
