import type { CountdownMessage } from './countdown';

export { CountdownStatus, type CountdownMessage } from './countdown';

export interface CountdownWorker {
  send(message: CountdownMessage): void;
}

/** Counts in a worker, because a hidden window's own timers are slowed down. */
export function createCountdown(onTick: (seconds: number) => void): CountdownWorker {
  const worker = new Worker(new URL('./countdown.worker.ts', import.meta.url), { type: 'module' });
  worker.addEventListener('message', (event: MessageEvent<number>) => onTick(event.data));
  return { send: (message) => worker.postMessage(message) };
}
