export * from './contract';
export { createShell } from './create-shell';
export { findChromium } from './browser/chromium';
export { claimInstance, type Instance } from './instance';
