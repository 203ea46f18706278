import { createMemoryHistory, createRouter, type Router } from 'vue-router';
import { entranceIpc } from '@foundation/bridge';
import LoginPage from './login/LoginPage.vue';
import { CLASS_LIST, LOGIN } from './route-names';

export function createEntranceRouter(): Router {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', redirect: '/login' },
      // Every start passes it: it decides whether the user is still logged in.
      { path: '/login', name: LOGIN, component: LoginPage },
      { path: '/classList', name: CLASS_LIST, component: () => import('./home/CourseHome.vue') },
    ],
  });
  // Once the screen is loaded: the window changes its size together with what it shows.
  router.beforeResolve((to) => entranceIpc.resizeWindow(to.name === LOGIN ? 'normal' : 'big'));
  return router;
}
