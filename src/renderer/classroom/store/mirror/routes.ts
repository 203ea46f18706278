import type { SubWindowName } from '@common/pages';
import { SubWindowChannels } from '../../bridge/sub-window-channels';
import type { ROOT_PATH } from '../define-shared-store';
import type { StoreModulePath } from '../paths';

const { initialized, storeChanges } = SubWindowChannels;

type Route = [channel: (typeof storeChanges)[keyof typeof storeChanges], ...windows: SubWindowName[]];

/** Where each module's commits go; undefined: they stay in the class window. */
const ROUTES: Record<Exclude<StoreModulePath, typeof ROOT_PATH>, Route | undefined> = {
  'shareModules/usersModule': [storeChanges.user, 'bigClassMemberList', 'bigClassInteraction'],
  'shareModules/authModule': [storeChanges.auth, 'bigClassScreenShareStatusBar'],
  'shareModules/studentModule': [
    storeChanges.textMessage,
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/screenShareModule': [
    storeChanges.screenShare,
    'bigClassMemberList',
    'bigClassScreenShareStatusBar',
    'bigClassScreenShareWindowSelect',
  ],
  'shareModules/personalInfoModule': [
    storeChanges.personalUserInfo,
    'bigClassMemberList',
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/classGlobalModule': [storeChanges.classGlobal, 'bigClassMemberList', 'bigClassInteraction'],
  'businessModules/toolsModule': undefined,
  'businessModules/boardModule': undefined,
  'businessModules/statusBarModule': undefined,
  'businessModules/operateAuthModule': undefined,
  'businessModules/answerMachineModule': undefined,
  'businessModules/screenShareMemberModule': undefined,
};

/** Of the root's commits only these travel. */
const ROOT_ROUTES: Partial<Record<string, Route>> = {
  setLessonState: [storeChanges.global, 'bigClassMemberList', 'bigClassInteraction'],
  setSubWinCreated: [storeChanges.global, 'bigClassScreenShareWindowSelect'],
};

/** Of the chat module the members' list needs only the raised hands. */
const HANDS_ROUTE: Route = [
  storeChanges.textMessage,
  'bigClassMemberList',
  'bigClassInteraction',
  'bigClassScreenShareStatusBar',
];
/** Commits of the chat module that go elsewhere than the rest. */
const CHAT_ROUTES: Partial<Record<string, Route>> = {
  pushHandsUpList: HANDS_ROUTE,
  shiftHandsUpList: HANDS_ROUTE,
  // The discussion removes old messages itself, when nobody reads them.
  trimMsgLists: [storeChanges.textMessage, 'bigClassScreenShareStatusBar'],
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
  bigClassMemberList: initialized.memberList,
  bigClassInteraction: initialized.interaction,
  bigClassScreenShareStatusBar: initialized.statusBar,
  bigClassScreenShareWindowSelect: initialized.windowSelect,
} as const satisfies Record<SubWindowName, string>;

export const COMMIT_CHANNELS = [
  ...new Set([...Object.values(ROUTES), ...Object.values(ROOT_ROUTES)].flatMap((route) => route?.[0] ?? [])),
];
