import { createMemoryHistory, createRouter, type Router } from 'vue-router';
import { entranceIpc } from '@foundation/bridge';
import LoginPage from './login/LoginPage.vue';
import { CLASS_LIST, LOGIN } from './route-names';

export function createEntranceRouter(): Router {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', redirect: '/login' },
      // Entry point of every start: it checks the stored login.
      { path: '/login', name: LOGIN, component: LoginPage },
      { path: '/classList', name: CLASS_LIST, component: () => import('./home/CourseHome.vue') },
    ],
  });
  // Resize after the view's code is loaded, so that window and content change together.
  router.beforeResolve((to) => entranceIpc.resizeWindow(to.name === LOGIN ? 'normal' : 'big'));
  return router;
}
