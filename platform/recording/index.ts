export * from './board-sound';
export * from './clip-upload';
