import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import UiKit from './UiKit.vue';

createApp(UiKit).mount('#app');
