/*
 * Mounts the `UiKit` component with a Pinia store on `#app`.
 */
import '@foundation/theme/theme.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import UiKit from './UiKit.vue';

createApp(UiKit).use(createPinia()).mount('#app');
