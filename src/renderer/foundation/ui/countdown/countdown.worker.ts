/*
 * Ties one Countdown to the worker's messages: orders come in, seconds go out.
 */
import { Countdown, type CountdownMessage } from './countdown';

const countdown = new Countdown(
  (seconds) => self.postMessage(seconds),
  () => self.close(),
);

self.addEventListener('message', (event: MessageEvent<CountdownMessage>) => countdown.receive(event.data));
