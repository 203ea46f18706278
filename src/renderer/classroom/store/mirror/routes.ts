import type { SubWindowName } from '@common/pages';
import type { ROOT_PATH } from '../define-shared-store';
import type { StoreModulePath } from '../paths';

type CommitChannel =
  | 'user-module-update'
  | 'text-message-update'
  | 'auth-module-update'
  | 'global-module-update'
  | 'personal-user-info-update'
  | 'screen-share-module-update'
  | 'global-module';
type Route = [channel: CommitChannel, ...windows: SubWindowName[]];

/** Where each module's commits go; undefined: they stay in the class window. */
const ROUTES: Record<Exclude<StoreModulePath, typeof ROOT_PATH>, Route | undefined> = {
  'shareModules/usersModule': ['user-module-update', 'bigClassMemberList', 'bigClassInteraction'],
  'shareModules/authModule': ['auth-module-update', 'bigClassScreenShareStatusBar'],
  'shareModules/studentModule': [
    'text-message-update',
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/screenShareModule': [
    'screen-share-module-update',
    'bigClassMemberList',
    'bigClassScreenShareStatusBar',
    'bigClassScreenShareWindowSelect',
  ],
  'shareModules/personalInfoModule': [
    'personal-user-info-update',
    'bigClassMemberList',
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/classGlobalModule': ['global-module-update', 'bigClassMemberList', 'bigClassInteraction'],
  'businessModules/toolsModule': undefined,
  'businessModules/boardModule': undefined,
  // Whether the room is connected.
  'businessModules/statusBarModule': ['screen-share-module-update', 'bigClassScreenShareStatusBar'],
  'businessModules/operateAuthModule': undefined,
  'businessModules/answerMachineModule': undefined,
  'businessModules/screenShareMemberModule': undefined,
};

/** Of the root's commits only these travel. */
const ROOT_ROUTES: Partial<Record<string, Route>> = {
  setLessonState: [
    'global-module',
    'bigClassMemberList',
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  setSubWinCreated: ['global-module', 'bigClassScreenShareWindowSelect'],
};

/** Of the chat module the members' list needs only the raised hands. */
const HANDS_ROUTE: Route = [
  'text-message-update',
  'bigClassMemberList',
  'bigClassInteraction',
  'bigClassScreenShareStatusBar',
];
/** Commits of the chat module that go elsewhere than the rest. */
const CHAT_ROUTES: Partial<Record<string, Route>> = {
  pushHandsUpList: HANDS_ROUTE,
  shiftHandsUpList: HANDS_ROUTE,
  // The discussion removes old messages itself, when nobody reads them.
  trimMsgLists: ['text-message-update', 'bigClassScreenShareStatusBar'],
};

/** "shareModules/usersModule/addUser" → ["shareModules/usersModule", "addUser"] */
export function splitCommit(commit: string): [module: string, name: string] {
  const end = commit.lastIndexOf('/');
  return [commit.slice(0, Math.max(0, end)), commit.slice(end + 1)];
}

export function routeOf(commit: string): Route | undefined {
  const [module, name] = splitCommit(commit);
  if (module === '') return Object.hasOwn(ROOT_ROUTES, name) ? ROOT_ROUTES[name] : undefined;
  const ownRoute = module === 'shareModules/studentModule' ? CHAT_ROUTES[name] : undefined;
  return ownRoute ?? ROUTES[module as keyof typeof ROUTES];
}

/** On which a sub-window asks for its first state and gets it. */
export const FIRST_STATE_CHANNELS = {
  bigClassMemberList: 'member-list-initialized',
  bigClassInteraction: 'interaction-initialized',
  bigClassScreenShareStatusBar: 'screen-share-status-bar-initialized',
  bigClassScreenShareWindowSelect: 'screen-share-window-select-initialized',
} as const satisfies Record<SubWindowName, string>;

export const COMMIT_CHANNELS = [
  ...new Set([...Object.values(ROUTES), ...Object.values(ROOT_ROUTES)].flatMap((route) => route?.[0] ?? [])),
];
