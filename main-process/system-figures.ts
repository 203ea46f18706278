/*
 * Gathers figures about the machine from Node and the system. Sources that exist on one system
 * only yield an empty or zero value elsewhere, so callers need no check of the platform.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { cpus, freemem, release, totalmem, type } from 'node:os';
import type { SystemFigures } from '@common/channels';
import { deviceNumber } from './settings/local-store';

export const systemLanguage = (): string => Intl.DateTimeFormat().resolvedOptions().locale;

/** Empty on systems other than macOS, whose version is part of `release`. */
export function macVersion(): { version: string } | '' {
  if (process.platform !== 'darwin') return '';
  // Blocks the process until the command ends; trim removes its closing line break.
  return { version: execFileSync('sw_vers', ['-productVersion'], { encoding: 'utf8' }).trim() };
}

function swap(): { swapTotal: number; swapFree: number } {
  let text = '';
  try {
    text = readFileSync('/proc/meminfo', 'utf8');
  } catch {
    // Only Linux tells.
  }
  // The m flag lets ^ match at each line start. "SwapTotal:  2097148 kB" gives 2097148, still in
  // kB, while totalMem and freeMem are bytes; a missing line gives 0.
  const figure = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(text)?.[1] ?? 0);
  return { swapTotal: figure('SwapTotal'), swapFree: figure('SwapFree') };
}

export function readSystemFigures(pageCpu: number): SystemFigures {
  return {
    type: type(),
    release: release(),
    cpus: cpus().map(({ model, speed, times }) => ({
      model,
      speed,
      times: { idle: times.idle, total: Object.values(times).reduce((sum, time) => sum + time, 0) },
    })),
    totalMem: totalmem(),
    freeMem: freemem(),
    ...swap(),
    pageCpu,
    mac: deviceNumber(),
  };
}
