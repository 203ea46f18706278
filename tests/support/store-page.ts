/*
 * Drives the store inside each window of a test. `start` lets the main window run the store's
 * effects and mirror its commits, while a sub-window follows the modules listed for it and sets
 * `ready`. `commitMany` then changes the store in a repeatable way and `finish` adds two closing
 * commits, at which `end` resolves in the sub-windows. All of it works on the one pinia instance
 * of the page.
 */
import { createPinia } from 'pinia';
import { wait } from '@common/wait';
import type { SubWindowName } from '@common/pages';
import {
  followBigClass,
  mirrorToSubWindows,
  runStoreEffects,
  trimChat,
  onCommit,
  useClassGlobalModule,
  usePersonalInfoModule,
  useStudentModule,
} from '@classroom/store';
import { commitByName, STORE_MODULES, stateOf, type StateRequest } from '@classroom/store/modules';
import type { StoreModulePath } from '@classroom/store/paths';

/** The page side of `store-windows.ts`: windows of one browser that reach each other by their ids. */

export type SubPage = Exclude<SubWindowName, 'bigClassScreenShareWindowSelect'>;
export type MirrorPage = 'bigClass' | SubPage;

/** What each window has copies of. */
export const MIRRORED: Record<SubPage, StoreModulePath[]> = {
  bigClassMemberList: [
    'shareModules/usersModule',
    'shareModules/screenShareModule',
    'shareModules/personalInfoModule',
    'shareModules/classGlobalModule',
  ],
  bigClassInteraction: [
    'shareModules/usersModule',
    'shareModules/studentModule',
    'shareModules/personalInfoModule',
    'shareModules/classGlobalModule',
  ],
  bigClassScreenShareStatusBar: [
    'shareModules/authModule',
    'shareModules/studentModule',
    'shareModules/screenShareModule',
    'shareModules/personalInfoModule',
  ],
};

const pinia = createPinia();
export let ready: Promise<void> = Promise.resolve();

/* Between them they reach every window. */
const LAST_COMMITS = [
  'shareModules/classGlobalModule/setLiveType',
  'shareModules/personalInfoModule/setStopTime',
];
/**
 * The promise below runs its callback at once, so this is assigned before `start` can be called.
 */
let endReached: (time: number) => void;
/** When this window has repeated the commits of `finish`. */
export const end = new Promise<number>((resolve) => (endReached = resolve));

/**
 * Call it after the other commits, since `end` is taken as the sign that they have been passed on.
 */
export function finish(): void {
  useClassGlobalModule(pinia).commit('setLiveType', 1);
  usePersonalInfoModule(pinia).commit('setStopTime', 'now');
}

export function start(page: MirrorPage): void {
  if (page === 'bigClass') {
    runStoreEffects(pinia);
    mirrorToSubWindows(pinia);
    return;
  }
  // Asks for whole modules: each path is paired with all keys of its module's initial state.
  const request = MIRRORED[page].map((path) => [path, Object.keys(STORE_MODULES[path].initialState())]);
  // Listens before following begins, so that no repeated commit goes unheard. A promise settles
  // once, so a window that repeats both closing commits keeps the time of the first.
  onCommit(pinia, (commit) => {
    if (LAST_COMMITS.includes(commit)) endReached(Date.now());
  });
  // Its view does so.
  if (page === 'bigClassInteraction') trimChat(useStudentModule(pinia));
  // The parentheses make this an assignment to the exported `ready`; a bare brace would open a
  // block.
  ({ ready } = followBigClass(page, Object.fromEntries(request) as StateRequest, pinia));
}

/**
 * The round trip through JSON leaves plain data without Vue's proxies, which can be compared and
 * handed out of the page.
 */
export const readModule = (path: StoreModulePath): unknown =>
  JSON.parse(JSON.stringify(stateOf(pinia, path)));

/**
 * Wraps round at the end: with nine items, index 10 gives the item at 1. The list must not be
 * empty.
 */
const pick = <Item>(list: readonly Item[], index: number): Item => list[index % list.length]!;

/** The commits of a lively class; the same ones for the same numbers. */
function commitNumber(index: number): void {
  // Scatters the ids over 97 students: index 1 gives student_62 and index 2 student_27. As 97 is
  // prime, 97 indexes in a row name each student once.
  const userId = `student_${(index * 7919) % 97}`;
  const message = {
    id: `1-2-${index}`,
    realId: `${index}`,
    userId,
    nick: userId,
    avatar: '',
    type: 1,
    content: `message ${index}`,
  };
  // The nine kinds take turns. Nine is odd, so a kind meets the other parity on its next turn:
  // index 1 sets `is_online` to 1, index 10 to 0.
  const [path, name, payload] = pick<[StoreModulePath, string, unknown]>(
    [
      ['shareModules/usersModule', 'addUser', { user_id: userId, user_name: userId, role: 1, reward: index }],
      [
        'shareModules/usersModule',
        'syncUserStatus',
        { userId, configList: [{ stateType: 'is_online', flag: index % 2 }] },
      ],
      ['shareModules/classGlobalModule', 'ADD_ONLINE_IDS_LIST', userId],
      ['shareModules/studentModule', 'pushNewDisMsg', message],
      ['shareModules/classGlobalModule', 'REMOVE_ONLINE_USER_ID', `student_${index % 97}`],
      ['shareModules/studentModule', 'setMsgState', { realId: `${index - 5}`, state: 2 }],
      ['shareModules/authModule', 'setAuthObj', { type: pick([8, 10, 11], index), status: index % 2 === 0 }],
      ['shareModules/screenShareModule', 'setCurrentTalkingUser', userId],
      ['shareModules/personalInfoModule', 'setPersonalInfoNickname', `name ${index}`],
    ],
    index,
  );
  commitByName(pinia, path, name, payload);
}

/** In small bursts, between which messages arrive. */
export async function commitMany(from: number, to: number, burst = 20): Promise<void> {
  // `to` itself is left out. From 0 with bursts of 20, the pauses come after 0, 20, 40 and so on.
  for (let index = from; index < to; index += 1) {
    commitNumber(index);
    if (index % burst === 0) await wait(0);
  }
}
