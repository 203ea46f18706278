import { createMemoryHistory, createRouter, type Router } from 'vue-router';
import { entranceIpc } from '@foundation/bridge';

export const LOGIN = 'login';
export const CLASS_LIST = 'classList';

export function createEntranceRouter(): Router {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', redirect: '/login' },
      { path: '/login', name: LOGIN, component: () => import('./login/LoginPage.vue') },
      { path: '/classList', name: CLASS_LIST, component: () => import('./home/CourseHome.vue') },
    ],
  });
  // Once the screen is loaded: the window changes its size together with what it shows.
  router.beforeResolve((to) => entranceIpc.resizeWindow(to.name === LOGIN ? 'normal' : 'big'));
  return router;
}
