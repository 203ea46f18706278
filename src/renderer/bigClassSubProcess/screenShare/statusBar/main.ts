import '@foundation/theme/theme.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp } from 'vue';
import { followBigClass } from '@classroom/store';
import { startErrorMonitor } from '@foundation/reports';
import { shareWindowText } from '../texts';
import StatusBar from './StatusBar.vue';

document.title = shareWindowText('statusBar');

const pinia = createPinia();
setActivePinia(pinia);
const copy = followBigClass(
  'bigClassScreenShareStatusBar',
  {
    'shareModules/authModule': ['authObj'],
    'shareModules/personalInfoModule': ['userInfo', 'role'],
    'shareModules/screenShareModule': ['isShareSound'],
    'shareModules/studentModule': ['handsUpList'],
  },
  pinia,
);

const app = createApp(StatusBar, { copy });
startErrorMonitor(app);
app.use(pinia).mount('#app');
