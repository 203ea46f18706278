import type { SubWindowName } from '@common/pages';
import { SubWindowChannels } from '../../bridge/sub-window-channels';

const { initialized, storeChanges } = SubWindowChannels;

type Route = [channel: (typeof storeChanges)[keyof typeof storeChanges], ...windows: SubWindowName[]];

/** Where each module's commits go; single commits of the root have rows of their own. */
const ROUTES: Record<string, Route> = {
  'shareModules/usersModule': [storeChanges.user, 'bigClassMemberList', 'bigClassInteraction'],
  'shareModules/authModule': [storeChanges.auth, 'bigClassScreenShareStatusBar'],
  'shareModules/studentModule': [
    storeChanges.textMessage,
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/screenShareModule': [
    storeChanges.screenShare,
    'bigClassScreenShareStatusBar',
    'bigClassScreenShareWindowSelect',
  ],
  'shareModules/personalInfoModule': [
    storeChanges.personalUserInfo,
    'bigClassInteraction',
    'bigClassScreenShareStatusBar',
  ],
  'shareModules/classGlobalModule': [storeChanges.classGlobal, 'bigClassMemberList', 'bigClassInteraction'],
  setLessonState: [storeChanges.global, 'bigClassMemberList', 'bigClassInteraction'],
  setSubWinCreated: [storeChanges.global, 'bigClassScreenShareWindowSelect'],
};

/** "shareModules/usersModule/addUser" → ["shareModules/usersModule", "addUser"] */
export function splitCommit(commit: string): [module: string, name: string] {
  const end = commit.lastIndexOf('/');
  return [commit.slice(0, Math.max(0, end)), commit.slice(end + 1)];
}

export function routeOf(commit: string): Route | undefined {
  const [module, name] = splitCommit(commit);
  const key = module || name;
  return Object.hasOwn(ROUTES, key) ? ROUTES[key] : undefined;
}

/** On which a sub-window asks for its first state and gets it. */
export const FIRST_STATE_CHANNELS = {
  bigClassMemberList: initialized.memberList,
  bigClassInteraction: initialized.interaction,
  bigClassScreenShareStatusBar: initialized.statusBar,
  bigClassScreenShareWindowSelect: initialized.windowSelect,
} as const satisfies Record<SubWindowName, string>;

export const COMMIT_CHANNELS = [...new Set(Object.values(ROUTES).map(([channel]) => channel))];
