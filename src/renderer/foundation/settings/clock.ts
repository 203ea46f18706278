import { followSystemStart } from '@common/steady-time';

/** For pages with countdowns: call it before anything else is said to the main process, which then costs no time. */
export const followClock = (): void =>
  followSystemStart(() => Number(window.shell.sendSync('systemStart')) || 0);
