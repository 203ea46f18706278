export { findChromium } from '../../platform/shell/chromium';
