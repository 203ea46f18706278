import '@foundation/theme/theme.css';
import { createPinia } from 'pinia';
import { createApp, h } from 'vue';
import * as bridge from '@foundation/bridge';
import * as constants from '@foundation/constants';
import * as http from '@foundation/http';
import * as language from '@foundation/language';
import * as reports from '@foundation/reports';
import * as page from '@foundation/page';
import * as settings from '@foundation/settings';
import * as store from '@classroom/store';
import * as ui from '@foundation/ui';
import * as utilities from '@foundation/utilities';

/* A page that starts like those of the client. Kept as wholes, all modules are in it, used or not. */
const foundation = [bridge, constants, http, language, reports, page, settings, store, ui];
Object.assign(globalThis, { foundation, utilities });

const app = createApp({ render: () => h(ui.UiButton, () => language.t('confirm')) });
reports.startErrorMonitor(app);
reports.installAnalytics();
app
  .use(createPinia())
  .use(page.createPage({ ipc: new bridge.BridgeBase(), services: {} }))
  .mount('#app');
