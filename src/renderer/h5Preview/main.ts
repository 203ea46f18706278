/*
 * Creates the Vue app and starts error monitoring on it before mounting.
 */
import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import { startErrorMonitor } from '@foundation/reports';
import H5Preview from './H5Preview.vue';

const app = createApp(H5Preview);
startErrorMonitor(app);
app.mount('#app');
