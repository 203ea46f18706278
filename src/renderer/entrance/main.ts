/*
 * Starts the entrance page: it builds the store and the services, preloads the course home if a
 * union id is stored, updates the upload records left behind, and then mounts the Vue app.
 * Services come before the app because the preload needs them and the page plugin hands them to
 * the components.
 */
import '@foundation/theme/theme.css';
import { createPinia } from 'pinia';
import { createApp } from 'vue';
import { entranceIpc } from '@foundation/bridge';
import { endedWithPage, UploadRecords } from '@foundation/courseware';
import { installAnalytics, startErrorMonitor } from '@foundation/reports';
import { createPage } from '@foundation/page';
import EntranceApp from './EntranceApp.vue';
import { preloadCourseHome } from './home/lists';
import type { EntrancePage } from './page';
import { createEntranceRouter } from './router';
import { EntranceServices } from './services/entrance-services';
import { useEntranceStore } from './store';

const pinia = createPinia();
/**
 * The store gets `pinia` explicitly, since no app has installed it yet.
 */
const services = new EntranceServices(useEntranceStore(pinia));
// Preload the course home while a stored login is checked.
if (services.user.getUnionId()) preloadCourseHome();

// Uploads of a client or page that has crashed.
UploadRecords.all().map(endedWithPage).forEach(UploadRecords.update);

const app = createApp(EntranceApp);
startErrorMonitor(app);
installAnalytics();

app
  .use(pinia)
  .use(createPage<EntrancePage>({ ipc: entranceIpc, services }))
  .use(createEntranceRouter())
  .mount('#app');
