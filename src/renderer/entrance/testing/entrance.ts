/*
 * Builds what a test of the entrance needs and hands it back as one object: the fake stage, a
 * store, services that write to that store, and a router. A test gives the server's answers and
 * the settings, then mounts composables through `enter`, which uses the same store and services.
 */
import { createPinia } from 'pinia';
import { createMemoryHistory, createRouter } from 'vue-router';
import type { UserRecord } from '@common/records';
import type { SettingsRecord } from '@common/settings';
import { entranceIpc } from '@foundation/bridge';
import { createPage } from '@foundation/page';
import { enterView, setPageStage, type Answers } from '@foundation/testing/page-stage';
import type { EntrancePage } from '../page';
import { CLASS_LIST, LOGIN } from '../route-names';
import { EntranceServices } from '../services/entrance-services';
import { useEntranceStore } from '../store';

export { refusal, SILENCE, type Answers } from '@foundation/testing/page-stage';

export const TEACHER: UserRecord = {
  token: 'teacher-token',
  unionid: 'un_t1',
  openid: 'wx_t1',
  nickname: 'Lin',
  headimgurl: '',
  b_user_id: 'b1',
  phone_number: '13800000001',
  is_teacher: 1,
  is_bind_phone: 1,
  is_bind_wx: 1,
  is_set_password: 1,
};

/** The entrance without its views: real services on a fake shell and a fake server. */
export function startEntrance(answers: Answers = {}, settings: Partial<SettingsRecord> = {}) {
  // The stage must stand before the services are made: `UserService` reads the shell's login data
  // in its constructor.
  const stage = setPageStage(answers, { settings });
  // A new Pinia for each call keeps state from leaking between tests.
  const pinia = createPinia();
  const store = useEntranceStore(pinia);
  const services = new EntranceServices(store);
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [LOGIN, CLASS_LIST].map((name) => ({ path: `/${name}`, name, component: {} })),
  });

  const page = createPage<EntrancePage>({ ipc: entranceIpc, services });
  return {
    ...stage,
    store,
    services,
    router,
    /** Runs a composable inside a mounted view; `leave` unmounts it. */
    enter: <Result>(use: () => Result) => enterView(use, pinia, router, page),
  };
}
