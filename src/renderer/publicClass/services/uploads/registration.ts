/*
 * Turns an upload that the storage has taken into an entry of the live's library, and returns it
 * as a `Material`. `registrationOf` chooses the command and fields by kind; `register` sends them,
 * and uses `isSame` on the library's list to recognise an entry that is already there. For files
 * this comparison leans on `listedBefore`, so that list has to be taken before the first sending.
 */
import { carryOut, untilAnswered } from '@foundation/http';
import { numberIn, textIn, type Fields } from '../../received';
import { materialCommands } from '../api';
import type { KeptUpload, StoredMaterial } from './kept-uploads';
import { MATERIAL_RULES, typeOf, type MaterialKind } from './material-kinds';
import { materialOf, type Material } from './materials';

const MEGABYTE = 1024 * 1024;
const PICTURE = 0;
const FILE = 1;
/** The library's lists have one page. */
const WHOLE_LIST = { page_size: 250, page_index: 1 };

export const listedMaterials = (kind: MaterialKind, alive_id: string) =>
  materialCommands.getMaterialList({ alive_id, type: MATERIAL_RULES[kind].code, ...WHOLE_LIST });

interface Registration {
  send(): Promise<Fields>;
  /** Fields of the material that the server doesn't answer. */
  known: Fields;
}

function registrationOf(upload: KeptUpload, stored: StoredMaterial): Registration {
  const { kind, aliveId: alive_id, name: file_name, bytes } = upload;
  const { address, cover: post_url, videoId: fileId, seconds } = stored;
  // Files and pictures are sent in KB, sound and films in MB: 1,572,864 bytes go out as 1536 here
  // and as 1.5 in `medium`.
  const file = { alive_id, file_name, file_url: address, file_size: bytes / 1024 };
  const medium = { alive_id, file_name, file_size: bytes / MEGABYTE, type: 0 };
  switch (kind) {
    case 'file':
      return {
        send: () => materialCommands.uploadFile({ ...file, function_type: FILE }),
        known: { file_url: address, file_type: typeOf(kind, file_name) },
      };
    case 'image':
      return {
        send: () => materialCommands.uploadFile({ ...file, function_type: PICTURE }),
        known: { pic_url: address, pic_url_compressed: address },
      };
    case 'audio': {
      const sound = { audio_url: address, audio_length: seconds };
      return { send: () => materialCommands.uploadAudio({ ...medium, ...sound }), known: sound };
    }
    case 'video': {
      const film = { video_url: address, video_length: seconds, post_url };
      return { send: () => materialCommands.uploadVideo({ ...medium, ...film, fileId }), known: film };
    }
  }
}

/** Entries that are not this upload, by id: the list of files has no addresses to compare. */
export async function listedBefore({ kind, aliveId }: KeptUpload): Promise<string[] | undefined> {
  if (kind !== 'file') return undefined;
  // Kept with the upload by its caller and not taken anew on a retry, when it could already
  // contain the upload itself.
  const files = await untilAnswered(() => listedMaterials(kind, aliveId));
  return files.map((entry) => textIn(entry, 'file_id'));
}

function isSame(upload: KeptUpload, { address }: StoredMaterial, entry: Fields): boolean {
  if (upload.kind !== 'file') {
    return textIn(entry, upload.kind === 'image' ? 'pic_url' : `${upload.kind}_url`) === address;
  }
  // Without this, an older file of the same name and size would pass for the upload, which would
  // then never be sent.
  if (upload.listedBefore?.includes(textIn(entry, 'file_id'))) return false;
  // Both sides are in KB, and less than 1 apart counts as equal: 1536 listed for 1536.4 sent is a
  // match.
  const difference = numberIn(entry, 'file_size') - upload.bytes / 1024;
  return textIn(entry, 'file_name') === upload.name && Math.abs(difference) < 1;
}

/**
 * Brings what the storage has taken into the library, once: lost answers are looked up there. `isRepeated`: it may
 * be there already.
 */
export async function register(
  upload: KeptUpload,
  stored: StoredMaterial,
  isRepeated: boolean,
): Promise<Material> {
  const { kind, name, bytes, aliveId } = upload;
  const { send, known } = registrationOf(upload, stored);
  const find = async () =>
    (await listedMaterials(kind, aliveId)).find((entry) => isSame(upload, stored, entry));
  // An earlier try may have reached the library although its answer was lost, so a repeated one
  // looks before it sends.
  const found = isRepeated ? await untilAnswered(find) : undefined;
  const answer = found ?? (await untilAnswered(() => carryOut(send, find)));
  // Spread last below, because a found file entry has its size in KB while `materialOf` takes
  // `file_size` as megabytes.
  const file = { file_name: name, file_size: bytes / MEGABYTE };
  const material = materialOf(kind, { ...known, ...answer, ...file });
  if (!material) throw new Error('The library did not take the file');
  return material;
}
