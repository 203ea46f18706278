export * from './tape-upload';
