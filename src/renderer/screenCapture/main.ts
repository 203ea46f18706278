/*
 * Starts the screenshot page, attaching the error monitor before mounting so that it covers the
 * first render.
 */
import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import { startErrorMonitor } from '@foundation/reports';
import ScreenCapture from './ScreenCapture.vue';
import { captureText } from './texts';

document.title = captureText('title');

const app = createApp(ScreenCapture);
startErrorMonitor(app);
app.mount('#app');
