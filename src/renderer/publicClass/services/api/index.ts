export { connectCommands, type Face } from './connect-commands';
export { coursewareCommands, thumbnailsOf } from './courseware-commands';
export { discussionCommands, type BlockedWords } from './discussion-commands';
export { libraryCommands, type LibraryFile } from './library-commands';
export { feedbackCommands } from './feedback-commands';
export { liveCommands, type ClientSettings, type StoredBackground } from './live-commands';
export { me, ownFace, ownLive, postToShop, PublicClassHttp, shopRecord, type Fields } from './posts';
export { shopCommands, type Community, type LiveSummary, type ShareLinks } from './shop-commands';
export { signInCommands, type RunningSignIn } from './sign-in-commands';
