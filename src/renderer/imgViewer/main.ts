/*
 * Sets the document's title from the viewer's texts, then starts error monitoring on the Vue app
 * before mounting it.
 */
import '@foundation/theme/theme.css';
import { createApp } from 'vue';
import { startErrorMonitor } from '@foundation/reports';
import ImageViewer from './ImageViewer.vue';
import { viewerText } from './texts';

document.title = viewerText('title');

const app = createApp(ImageViewer);
startErrorMonitor(app);
app.mount('#app');
