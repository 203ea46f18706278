/*
 * Builds the commands of the material library from one curried helper: the command's name is fixed
 * at import, the record of fields comes with each call. App and user ids are read per call and
 * stand beside `bizData`, not inside it.
 */
import { listOf } from '@common/wire-numbers';
import type { Fields as Received } from '../../received';
import { me, ownLive, postToShop } from './posts';

/**
 * `Answer` is settled in the first call, so a command can name its own type there, as the list
 * does.
 */
const inLibrary =
  <Answer = Received>(command: string) =>
  (bizData: Record<string, unknown>) =>
    postToShop<Answer>(command, { app_id: ownLive().app_id, ...me(), bizData });

/** The live's library of files, pictures, sound and films. */
export const materialCommands = {
  getMaterialList: (bizData: Received) =>
    inLibrary<Received[] | null>('get_material_list')(bizData).then(listOf),
  uploadFile: inLibrary('upload_file'),
  uploadAudio: inLibrary('upload_audio'),
  uploadVideo: inLibrary('upload_video'),
  deleteFile: inLibrary('del_material_file'),
  deletePics: inLibrary('deletePics'),
  deleteMaterial: inLibrary('del_material'),
  changeMaterialFileSendState: inLibrary('change_material_file_send_state'),
  changeSendStatus: inLibrary('change_send_status'),
};
