import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import { startErrorMonitor } from '@foundation/reports';
import FirstScreen from './FirstScreen.vue';

const app = createApp(FirstScreen);
startErrorMonitor(app);
app.mount('#app');
