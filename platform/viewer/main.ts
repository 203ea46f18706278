/*
 * Mounts the viewer page for the live whose id is the last part of the path.
 */
import { createApp } from 'vue';
import '@foundation/theme/theme.css';
import { isEnglish } from './texts';
import ViewerPage from './ViewerPage.vue';

document.documentElement.lang = isEnglish ? 'en' : 'zh-CN';
const aliveId = location.pathname.split('/').pop() ?? '';
createApp(ViewerPage, { aliveId }).mount('#app');
