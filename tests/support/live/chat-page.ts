import { createPinia, setActivePinia } from 'pinia';
import { createApp, h, nextTick } from 'vue';
import { createPage } from '@foundation/page';
import { installFakeShell } from '@foundation/testing/fake-shell';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { publicClassIpc } from '../../../src/renderer/publicClass/bridge';
import ChatList from '../../../src/renderer/publicClass/interaction/chat/ChatList.vue';
import { rowOf, type ChatRow } from '../../../src/renderer/publicClass/interaction/chat/chat-row';
import { useChatStore } from '../../../src/renderer/publicClass/interaction/chat/chat-store';
import { useChatFeed } from '../../../src/renderer/publicClass/interaction/chat/use-chat-feed';
import type { ImEvents } from '../../../src/renderer/publicClass/services/contract';

/** The chat of a live in a page of its own; the test plays its messages. */

const QUESTION = 'May I ask about the third step of this proof? ';
const SIZE = 'display: flex; width: 340px; height: 560px';

const quorvoTim = new TinyEventEmitter<ImEvents>();
let lastId = 0;
let close = () => {};

const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

const messageOf = (id: number) => ({
  comment_id: `m${id}`,
  content_type: 0,
  user_id: `u_${id % 100}`,
  user_type: 0,
  wx_nickname: `Student ${id % 100}`,
  wx_avatar: '',
  msg_content: `${id}: ${QUESTION.repeat(1 + (id % 4))}`,
  is_show: 1,
  created_at: '2026-03-04 10:00:00',
});

/** Milliseconds of the page's own work, up to the finished layout. A timer would also wait for other frames. */
async function layOut(start = performance.now()): Promise<number> {
  // The measured heights may ask for more rows.
  for (let tick = 0; tick < 3; tick += 1) await nextTick();
  void document.body.offsetHeight;
  return performance.now() - start;
}

let prepared: ChatRow[] = [];

/** An empty chat, and messages for it. */
export async function prepare(count: number): Promise<void> {
  close();
  installFakeShell();
  window.fetch = async () => Response.json({ code: 0, data: { msgs: [], finish: true } });
  document.documentElement.dataset.theme = 'dark';
  document.body.innerHTML = `<div id="app" style="${SIZE}"></div>`;
  const pinia = createPinia();
  setActivePinia(pinia);
  const services = { quorvoTim: Object.assign(quorvoTim, { status: 'init' }) };
  const chat = {
    setup() {
      const feed = useChatFeed(() => {});
      return () => h(ChatList, { feed, isShown: true });
    },
  };
  const app = createApp(chat)
    .use(pinia)
    .use(createPage({ ipc: publicClassIpc, services }));
  app.mount('#app');
  close = () => app.unmount();
  await frame();
  await frame();
  prepared = Array.from({ length: count }, (_, index) => rowOf(messageOf(index + 1), false)!);
  lastId = count;
  await frame();
}

/** Milliseconds from the moment when the store holds the messages until they are laid out. */
export async function show(): Promise<number> {
  useChatStore().addBefore(prepared);
  return layOut();
}

/** Milliseconds from the arrival of one more message until it is laid out. */
export async function addMessage(): Promise<number> {
  const message = messageOf(++lastId);
  const start = performance.now();
  quorvoTim.emit('get_content_msg', [message as never]);
  const time = await layOut(start);
  await frame();
  return time;
}

export const lastShown = () =>
  [...document.querySelectorAll('[data-row]')].at(-1)?.getAttribute('data-row') ?? undefined;
