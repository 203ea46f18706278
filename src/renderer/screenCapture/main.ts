import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import { startErrorMonitor } from '@foundation/reports';
import ScreenCapture from './ScreenCapture.vue';

const app = createApp(ScreenCapture);
startErrorMonitor(app);
app.mount('#app');
