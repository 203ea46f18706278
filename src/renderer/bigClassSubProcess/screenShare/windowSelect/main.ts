import '@foundation/theme/theme.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp } from 'vue';
import { followBigClass } from '@classroom/store';
import { startErrorMonitor } from '@foundation/reports';
import { shareWindowText } from '../texts';
import WindowSelect from './WindowSelect.vue';

document.title = shareWindowText('windowSelect');

const pinia = createPinia();
setActivePinia(pinia);
const copy = followBigClass(
  'bigClassScreenShareWindowSelect',
  {
    globalModule: ['subWinCreated'],
    'shareModules/personalInfoModule': ['userInfo', 'role'],
    'shareModules/screenShareModule': [
      'isSingleShare',
      'isMultiShare',
      'currentScreenSharingUser',
      'isShareSound',
    ],
  },
  pinia,
);

const app = createApp(WindowSelect, { copy });
startErrorMonitor(app);
app.use(pinia).mount('#app');
