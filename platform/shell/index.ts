export * from './contract';
export { createShell } from './shell';
export { findChromium } from './chromium';
export { claimInstance, type Instance } from './instance';
