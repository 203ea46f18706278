import { createPinia } from 'pinia';
import { vi } from 'vitest';
import { createApp } from 'vue';
import { createMemoryHistory, createRouter } from 'vue-router';
import type { UserRecord } from '@common/records';
import type { SettingsRecord } from '@common/settings';
import { entranceIpc } from '@foundation/bridge';
import { createPage } from '@foundation/services';
import { installFakeShell } from '@foundation/testing/fake-shell';
import type { EntrancePage } from '../page';
import { CLASS_LIST, LOGIN } from '../route-names';
import { EntranceServices } from '../services/entrance-services';
import { useEntranceStore } from '../store';

export interface FakeRequest {
  /** Without what stands before the first dot: "login", "wechat.training_login". */
  command: string;
  fields: Record<string, string>;
}

/** Thrown by an answer: `throw refusal(5, 'Not yours')`. */
export const refusal = (code: number, msg = '') => ({ code, msg });
/** Thrown by an answer: nobody is there. */
export const SILENCE = new TypeError('Failed to fetch');

/** Gives the `data` of the answer, at once or later. */
export type Answers = Record<string, (fields: Record<string, string>) => unknown>;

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

/** The entrance without its views: the real services on a shell and a server that a test speaks for. */
export function startEntrance(answers: Answers = {}, settings: Partial<SettingsRecord> = {}) {
  const shell = installFakeShell({ settings });
  const requests: FakeRequest[] = [];

  async function answer(address: string, init?: RequestInit): Promise<Response> {
    const { pathname, searchParams } = new URL(address);
    const command = pathname.replace(/^[^.]*\.big_class\./, '');
    const body = typeof init?.body === 'string' ? new URLSearchParams(init.body) : searchParams;
    const fields = Object.fromEntries(body);
    requests.push({ command, fields });
    try {
      const data = await answers[command]?.(fields);
      return Response.json({ code: 0, msg: '', data: data ?? {} });
    } catch (error) {
      if (error instanceof Error) throw error;
      return Response.json(error);
    }
  }
  vi.stubGlobal('fetch', answer);

  const pinia = createPinia();
  const store = useEntranceStore(pinia);
  const services = new EntranceServices(store);
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [LOGIN, CLASS_LIST].map((name) => ({ path: `/${name}`, name, component: {} })),
  });

  return {
    shell,
    store,
    services,
    router,
    /** Fields of all requests of a command, oldest first. */
    asked: (command: string) =>
      requests.filter((request) => request.command === command).map(({ fields }) => fields),
    /** Runs a composable as a view would; `leave` takes the view away. */
    enter<Result>(use: () => Result): Result & { leave(): void } {
      let result: Result | undefined;
      const app = createApp({
        setup() {
          result = use();
          return () => null;
        },
      });
      app
        .use(pinia)
        .use(router)
        .use(createPage<EntrancePage>({ ipc: entranceIpc, services }));
      app.mount(document.createElement('div'));
      return { ...(result as Result), leave: () => app.unmount() };
    },
  };
}
