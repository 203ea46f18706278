/** Messages between clients and server, and how both check them. */
export * from './records';
export { covers, isOwnDrawing, pictureIn, splitElementId } from './ownership';
export { isSyncRecord, readRecord } from './wire-check';
