export { TEduBoard } from './board';
export type { BoardSettings, FileInfo, TranscodedFile, Whiteboard } from './contract';
export type { BoardEventName, BoardEvents, ElementRecord } from './events';
