export * from './layers';
export * from './tiles';
export * from './video-drag-store';
