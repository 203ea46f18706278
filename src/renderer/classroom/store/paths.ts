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
/**
 * The union of the path strings, not of the keys; `as const` keeps them literal. `STORE_MODULES`
 * and the table of routes are typed by it, so a path added above doesn't compile until both have
 * an entry for it.
 */
export type StoreModulePath = (typeof StoreModulePaths)[keyof typeof StoreModulePaths];
