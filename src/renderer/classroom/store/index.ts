/**
 * The big class's store. Its state, getters and commits have given names: those that no code uses yet stay, too.
 */

export * from './business/answer-machine';
export * from './business/board';
export * from './business/operate-auth';
export { toDragText } from './business/podium-actions';
export { hasMovedLately, STORED_MS } from './business/recent-changes';
export type { UserListAnswer } from './business/user-list';
export * from './business/status-bar';
export * from './business/tools';
export * from '../chat/records';
export { defineSharedStore, setter } from './define-shared-store';
export { runStoreEffects, trimChat } from './effects';
export * from './members';
export { mirrorToSubWindows } from './mirror/main-window';
export { followBigClass, type StoreCopy } from './mirror/sub-window';
export { onCommit, type StateRequest } from './modules';
export * from './paths';
export { useRootStore } from './root';
export * from './shared/auth';
export * from './shared/class-global';
export * from './shared/personal-info';
export * from './shared/screen-share';
export * from './shared/student';
export * from './shared/users';
