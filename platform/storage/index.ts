export * from './object-storage';
export { SecondProviderStorage, type SecondProviderOptions } from './second-provider';
export { VideoUploader, type VideoUpload } from './video-upload';
