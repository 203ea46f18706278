import { ChatKind } from '@common/live-messages';
import { asFields, numberIn, textIn, webAddress, type Fields } from '../../received';
import { ownUserId } from '../../store';
import type { ChatMessage, LibraryRecord } from '../chat/records';
import { MATERIAL_KINDS, MATERIAL_RULES, type MaterialKind } from './material-kinds';

/** A file, picture, sound or film of the live's library, as server and other teachers describe it. */
export interface Material {
  kind: MaterialKind;
  id: string;
  name: string;
  megabytes: number;
  /** Of a file: 1 pdf, 2 slides, 3 text, 4 tables. Of sound and films: 0 uploaded here, else from elsewhere. */
  type: number;
  address: string;
  /** Compressed, or the first one of a film. */
  picture: string;
  /** Of sound and films. */
  seconds: number;
  state: 'ready' | 'transcoding' | 'failed';
  createdAt: string;
  /** Sent along with sound from elsewhere. */
  more: unknown;
}

const UPLOADED_HERE = 0;
/** By the server's `is_transcode`. */
const STATES: readonly Material['state'][] = ['transcoding', 'ready', 'failed'];

/** Undefined for what has no id. Sizes are in MB, but lists of files have KB. */
export function materialOf(kind: MaterialKind, record: Fields): Material | undefined {
  const isPicture = kind === 'image';
  const id = isPicture ? textIn(record, 'server_id') : textIn(record, `${kind}_id`) || textIn(record, 'id');
  if (!id) return undefined;
  const type = numberIn(record, `${kind}_type`);
  const hasStates = ['audio', 'video'].includes(kind) && type === UPLOADED_HERE;
  return {
    kind,
    id,
    name: textIn(record, 'file_name') || textIn(record, 'song_name'),
    megabytes: numberIn(record, 'file_size'),
    type,
    address: webAddress(record[isPicture ? 'pic_url' : `${kind}_url`]),
    picture: webAddress(record[isPicture ? 'pic_url_compressed' : 'post_url']),
    seconds: numberIn(record, `${kind}_length`),
    state: (hasStates && STATES[numberIn(record, 'is_transcode')]) || 'ready',
    createdAt: textIn(record, 'created_at'),
    more: record.more_info,
  };
}

/** Sound and films can be played once the server has made them ready. */
export const isSendable = ({ kind, state, address }: Material) =>
  state === 'ready' && (kind === 'file' || address !== '');

/** Fields of the notices that tell other teachers of a material. */
function describe({ kind, id, name, megabytes, type, address, picture, seconds, ...material }: Material) {
  const file = { file_size: megabytes, file_name: name };
  const { createdAt: created_at } = material;
  const is_transcode = STATES.indexOf(material.state);
  switch (kind) {
    case 'file':
      return { file_id: id, file_type: type, created_at, ...file };
    case 'image': {
      const content = { pic_url: address, pic_url_compressed: picture, server_id: id, unique_id: '' };
      return { content: { ...content, file_name: name } };
    }
    case 'audio': {
      const song = { song_name: name, singer_name: '来自本地上传' };
      const sound = { audio_url: address, play_url: address, audio_type: type };
      return {
        id,
        audio_id: id,
        audio_length: seconds,
        is_transcode,
        created_at,
        ...file,
        ...sound,
        ...song,
      };
    }
    case 'video': {
      const film = { video_url: address, post_url: picture, video_length: seconds, video_type: type };
      return { id, video_id: id, is_transcode, created_at, ...file, ...film };
    }
  }
}

export function noticeOf(action: 'upload' | 'delete', material: Material): LibraryRecord {
  const [system_type, name] = MATERIAL_RULES[material.kind].notice;
  const sender = { send_user_id: ownUserId(), factory_type: 0 };
  return { system_type, system_action: `${action}_${name}_report`, ...sender, ...describe(material) };
}

/** The material that another teacher has added or deleted; undefined for notices that concern no list. */
export function readNotice(record: LibraryRecord) {
  const [, action, name] = /^(upload|delete)_(\w+)_report$/.exec(record.system_action) ?? [];
  const kind = MATERIAL_KINDS.find((each) => MATERIAL_RULES[each].notice[1] === name);
  if (!kind || (kind === 'image' && numberIn(record, 'factory_type') !== 0)) return undefined;
  const content = kind === 'image' ? asFields(record.content) : record;
  const material = materialOf(kind, content);
  return material && { action: action as 'upload' | 'delete', material };
}

/** As the chat sends it. */
export function messageOf(material: Material): ChatMessage {
  const { kind, id, name, megabytes, type, address, picture, seconds } = material;
  const isOwn = type === UPLOADED_HERE;
  switch (kind) {
    case 'file': {
      const content = { file_id: id, file_size: megabytes, file_name: name, file_type: type };
      return { content_type: ChatKind.file, content: JSON.stringify(content) };
    }
    case 'image': {
      const content = [picture || address, address, address].map((DownUrl) => ({ DownUrl }));
      return { content_type: ChatKind.picture, content };
    }
    case 'audio': {
      const localId = String(Date.now() + Math.floor(2 ** 32 * Math.random()));
      const more_info = isOwn ? { recordTime: seconds, url: address, localId } : (material.more as object);
      return {
        content_type: isOwn ? ChatKind.audio : ChatKind.otherAudio,
        content: '',
        more_info,
      };
    }
    case 'video': {
      const more_info = { post_url: picture, video_id: id, video_url: address, video_length: seconds };
      return {
        content_type: isOwn ? ChatKind.video : ChatKind.otherVideo,
        content: '',
        more_info,
      };
    }
  }
}
