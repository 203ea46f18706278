export { TEduBoard } from './board';
export type { BoardSettings, FileInfo, TranscodedFile, Whiteboard } from './contract';
export type { CursorImage } from './draw/surface';
export type { BoardEventName, BoardEvents, ElementRecord } from './events';
