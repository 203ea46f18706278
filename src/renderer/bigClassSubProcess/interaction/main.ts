import '@foundation/theme/theme.css';
import { createPinia, setActivePinia } from 'pinia';
import { createApp } from 'vue';
import { subWindowIpc } from '@classroom/bridge';
import { followBigClass, type StateRequest } from '@classroom/store';
import { startErrorMonitor } from '@foundation/reports';
import { createPage } from '@foundation/services';
import DiscussionWindow from './DiscussionWindow.vue';
import { discussionText } from './texts';

document.title = discussionText('title');

const app = createApp(DiscussionWindow);
startErrorMonitor(app);

const pinia = createPinia();
setActivePinia(pinia);
const request: StateRequest = {
  'shareModules/usersModule': ['users'],
  'shareModules/classGlobalModule': [
    'globalForbidWords',
    'isHttp',
    'onlineUserIdList',
    'onPlatformUserIdList',
    'teacher',
  ],
  'shareModules/personalInfoModule': ['userInfo', 'role'],
};
const { ready } = followBigClass('bigClassInteraction', request, pinia);

app
  .use(pinia)
  .use(createPage({ ipc: subWindowIpc, services: { ready } }))
  .mount('#app');
