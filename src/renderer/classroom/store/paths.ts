/** Where each module stands; windows name modules and commits by these. */
export const StoreModulePaths = {
  usersModule: 'shareModules/usersModule',
  authModule: 'shareModules/authModule',
  studentModule: 'shareModules/studentModule',
  screenShareModule: 'shareModules/screenShareModule',
  personalInfoModule: 'shareModules/personalInfoModule',
  classGlobalModule: 'shareModules/classGlobalModule',
  toolsModule: 'businessModules/toolsModule',
  boardModule: 'businessModules/boardModule',
  statusBarModule: 'businessModules/statusBarModule',
  operateAuthModule: 'businessModules/operateAuthModule',
  answerMachineModule: 'businessModules/answerMachineModule',
  screenShareMemberModule: 'businessModules/screenShareMemberModule',
  globalModule: 'globalModule',
} as const;
export type StoreModulePath = (typeof StoreModulePaths)[keyof typeof StoreModulePaths];

/** Commands between the big class and its sub-windows, beside the mirrored commits. */
export const MutationNames = {
  ADD_NEXT_ON_PLATFORM_IDS_LIST: 'ADD_NEXT_ON_PLATFORM_IDS_LIST',
  CHANGE_CAROUSEL_CONFIG: 'CHANGE_CAROUSEL_CONFIG',
  SYNC_CAROUSEL_STATE: 'SYNC_CAROUSEL_STATE',
  RESET_NEXT_PLATFORM_LIST: 'RESET_NEXT_PLATFORM_LIST',
  REFRESH_USERS: 'REFRESH_USERS',
  EXPORT_USERS: 'EXPORT_USERS',
  ALLOW_ALTER_NICKNAME: 'ALLOW_ALTER_NICKNAME',
  UPDATE_NICKNAME: 'UPDATE_NICKNAME',
  ALTER_NICKNAME_SWITCH_CHANGE: 'ALTER_NICKNAME_SWITCH_CHANGE',
  GET_ONLINE_USERS_NUMBER: 'GET_ONLINE_USERS_NUMBER',
  MUTE_ALL: 'MUTE_ALL',
  IS_SHARE_SOUND: 'IS_SHARE_SOUND',
} as const;
