/** Views of a drive, and their rules. */

export { default as DriveTools } from './DriveTools.vue';
export { default as FileName } from './FileName.vue';
export { default as FileStatus } from './FileStatus.vue';
export { default as FileTable } from './FileTable.vue';
export { useCapacity } from './use-capacity';
export { useDeletion } from './use-deletion';
export { useFileChoice } from './use-file-choice';
export { useFileList, type FileList } from './use-file-list';
export { useRefresh } from './use-refresh';
export { useRename } from './use-rename';
export { useUploads } from './use-uploads';
