export type * from './contract';
export { ObjectStorage } from './object-storage';
export { SecondProviderStorage } from './second-provider';
export { VideoUploader } from './video-upload';
