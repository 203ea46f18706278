import type { KeptUpload, UploadKeeper } from '../services/uploads/kept-uploads';

/** Keeps uploads as the computer's disk does, for one window after another. */
export const keeperOn = (disk: Map<string, KeptUpload<string>>): UploadKeeper => ({
  all: async () => [...disk.values()],
  find: async (key) => disk.get(key),
  put: async (upload) => void disk.set(upload.key, upload),
  remove: async (key) => void disk.delete(key),
});
