import type { Pinia, StoreGeneric } from 'pinia';
import { useAnswerMachineModule } from './business/answer-machine';
import { useBoardModule } from './business/board';
import { useOperateAuthModule } from './business/operate-auth';
import { useStatusBarModule } from './business/status-bar';
import { useToolsModule } from './business/tools';
import { ROOT_PATH } from './define-shared-store';
import type { StoreModulePath } from './paths';
import { useRootStore } from './root';
import { useAuthModule } from './shared/auth';
import { useClassGlobalModule } from './shared/class-global';
import { usePersonalInfoModule } from './shared/personal-info';
import { useScreenShareModule } from './shared/screen-share';
import { useStudentModule } from './shared/student';
import { useScreenShareMemberModule, useUsersModule } from './shared/users';

/** Every module by its path. */
export const STORE_MODULES = {
  'shareModules/usersModule': useUsersModule,
  'shareModules/authModule': useAuthModule,
  'shareModules/studentModule': useStudentModule,
  'shareModules/screenShareModule': useScreenShareModule,
  'shareModules/personalInfoModule': usePersonalInfoModule,
  'shareModules/classGlobalModule': useClassGlobalModule,
  'businessModules/toolsModule': useToolsModule,
  'businessModules/boardModule': useBoardModule,
  'businessModules/statusBarModule': useStatusBarModule,
  'businessModules/operateAuthModule': useOperateAuthModule,
  'businessModules/answerMachineModule': useAnswerMachineModule,
  'businessModules/screenShareMemberModule': useScreenShareMemberModule,
  globalModule: useRootStore,
} satisfies Record<StoreModulePath, unknown>;

/** Fields of modules by path: what a sub-window asks for when it opens. */
export type StateRequest = {
  [Path in StoreModulePath]?: (keyof ReturnType<(typeof STORE_MODULES)[Path]['initialState']>)[];
};

export function hasModule(path: string): path is StoreModulePath {
  return Object.hasOwn(STORE_MODULES, path);
}

/** The live state of a module, for copying it to and from other windows. */
export function stateOf(pinia: Pinia, path: StoreModulePath): Record<string, unknown> {
  STORE_MODULES[path](pinia);
  return pinia.state.value[path]!;
}

/** For commits from another window; the module refuses a name that it doesn't know. */
export function commitByName(pinia: Pinia, path: StoreModulePath, name: string, payload: unknown): void {
  const { commit } = STORE_MODULES[path](pinia) as {
    commit(name: string, payload: unknown, isCopy: boolean): void;
  };
  commit(name, payload, true);
}

/** A commit by its full name, as it travels between windows: "shareModules/usersModule/addUser". */
export type CommitListener = (commit: string, payload: unknown) => void;

/**
 * Hears every commit before it is done, so that commits which it causes in watchers come after it
 * everywhere.
 */
export function onCommit(pinia: Pinia, listener: CommitListener): () => void {
  const stops = Object.entries(STORE_MODULES).map(([path, useModule]) => {
    const prefix = path === ROOT_PATH ? '' : `${path}/`;
    const store = useModule(pinia) as unknown as StoreGeneric;
    return store.$onAction(({ name, args: [commit, payload] }) => {
      if (name === 'commit') listener(prefix + commit, payload);
    }, true);
  });
  return () => stops.forEach((stop) => stop());
}
