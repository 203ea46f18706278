import { spawn, type ChildProcess } from 'node:child_process';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';

const program = fileURLToPath(new URL('../../dist/main.js', import.meta.url));

export interface StartedClient {
  process: ChildProcess;
  /** The first line, printed already or to come, that begins with this text. */
  line(start: string): Promise<string>;
  /** Exit code; null when it was killed. */
  ended: Promise<number | null>;
}

/** The built client in a process of its own, without windows on the screen. */
export function startClient(dataFolder: string, ...more: string[]): StartedClient {
  const child = spawn(process.execPath, [program, `--data-dir=${dataFolder}`, '--headless', ...more], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const lines: string[] = [];
  const waiting = new Set<() => void>();
  let complaints = '';
  child.stderr.on('data', (text) => (complaints += text));
  createInterface(child.stdout).on('line', (line) => {
    lines.push(line);
    waiting.forEach((look) => look());
  });
  const ended = new Promise<number | null>((resolve) => child.on('exit', resolve));

  return {
    process: child,
    ended,
    line: (start) =>
      new Promise((resolve, reject) => {
        const look = () => {
          const found = lines.find((line) => line.startsWith(start));
          if (found === undefined) return;
          waiting.delete(look);
          resolve(found);
        };
        waiting.add(look);
        look();
        void ended.then(() => reject(new Error(`The client ended without "${start}":\n${complaints}`)));
      }),
  };
}
