export * from './clip-upload';
