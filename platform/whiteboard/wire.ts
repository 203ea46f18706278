/** What clients and server say to each other, and how both check it. */
export * from './records';
export { covers, isOwnDrawing, pictureIn, splitElementId } from './ownership';
export { isSyncRecord, readRecord } from './wire-check';
