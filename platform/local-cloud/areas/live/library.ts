/*
 * Stores the materials that teachers upload for a live and lists, marks and removes them. Uploads
 * of every kind pass through add, which files an item by kind and address in the studio's library;
 * courseware alone goes to the slides instead. Listing turns items into the record that each kind
 * needs. Changes look an item up by its id and set a mark on it, so nothing is taken out of the
 * library here.
 */
import { DOCUMENT_TYPES } from '@common/document-types';
import type { CloudRequest, CloudServices, Fields, Routes } from '../../contract';
import { suffixOf } from '../../transcoding/transcoder';
import { SECOND, timeText } from '../../world/clock';
import type { LibraryItem, Studio } from '../../world/studio-model';
import { pageOf } from '../support/paging';
import { badFields } from '../support/refusals';
import { addCourseware } from './slides';
import { numberOf, textOf, type Caller, type Studios } from './studios';

const HOME = '_alive/client';
const TRANSCODING_TAKES = 5 * SECOND;
/**
 * The kinds of library items, as stored in them and asked for when listing.
 */
const [PICTURE, FILE, AUDIO, VIDEO] = [0, 1, 2, 3];
/**
 * A value of function_type in upload requests. It equals AUDIO but belongs to another numbering,
 * so the two must not be mixed.
 */
const COURSEWARE = 2;
const WEB_ADDRESS = /^https?:\/\//;
/**
 * The fields that can hold an item's address; add searches them for a file it has already.
 */
const ADDRESSES = ['file_url', 'pic_url', 'audio_url', 'video_url'];

/** Material library of a live: files, pictures, sounds and videos. */
export function libraryRoutes(services: CloudServices, studios: Studios): Routes {
  const { world } = services;

  /** Each stored file once, however often it is sent. */
  function add(
    { studio }: Caller,
    kind: number,
    fields: LibraryItem['fields'],
    address: string,
  ): LibraryItem {
    // Comes first, so an item without a web address never gets into the library.
    if (!WEB_ADDRESS.test(address)) throw badFields('文件地址无效', 'The file has no valid address');
    // The same address under another kind is a separate item. A removed one doesn't count either,
    // so sending the file again creates a new item.
    const isSame = (item: LibraryItem) =>
      item.kind === kind && !item.is_removed && ADDRESSES.some((field) => item.fields[field] === address);
    const known = studio.library.find(isSame);
    // The known item keeps its id, date and old fields; a new name sent with the same address is
    // not taken over.
    if (known) return known;
    const item = { id: `l${world.nextId()}`, kind, created_at: world.now(), fields };
    studio.library.push(item);
    return item;
  }

  /** Sound and video are usable a few seconds after they came. */
  const isTranscoded = (item: LibraryItem) => (world.now() - item.created_at >= TRANSCODING_TAKES ? 1 : 0);

  // Each kind carries its id under another name: file_id, server_id with unique_id, or id. Stored
  // fields come last and win over equal names.
  function itemRecord(item: LibraryItem): object {
    const created_at = timeText(item.created_at);
    if (item.kind === FILE) return { file_id: item.id, created_at, ...item.fields };
    if (item.kind === PICTURE) return { server_id: item.id, unique_id: item.id, created_at, ...item.fields };
    return { id: item.id, created_at, is_transcode: isTranscoded(item), ...item.fields };
  }

  function uploadFile(request: CloudRequest): object {
    const caller = studios.caller(request);
    const { fields } = caller;
    // Uploads that name no purpose are treated as files.
    const purpose = numberOf(fields.function_type, FILE);
    // Courseware leaves before the address is read, as it isn't kept as a library item by this
    // function.
    if (purpose === COURSEWARE) return addCourseware(services, caller);
    const [address, name] = [textOf(fields.file_url), textOf(fields.file_name)];
    const created_at = timeText(world.now());
    if (purpose === PICTURE) {
      const picture = {
        pic_url: address,
        pic_url_compressed: address,
        file_name: name,
        send_status: 0,
      };
      const { id } = add(caller, PICTURE, picture, address);
      return { server_id: id, pic_url_compressed: address, created_at };
    }
    // The type follows from the suffix of the name, and an unlisted suffix gives 1.
    const file_type = DOCUMENT_TYPES[suffixOf(name)] ?? 1;
    const file = { file_name: name, file_size: numberOf(fields.file_size), file_type, file_url: address };
    return { file_id: add(caller, FILE, file, address).id, created_at };
  }

  // Sound and video differ only in the fields they keep and in the field holding the address, so
  // both are passed in.
  function uploadMedia(kind: number, describe: (fields: Fields) => LibraryItem['fields'], address: string) {
    return (request: CloudRequest) => {
      const caller = studios.caller(request);
      const item = add(caller, kind, describe(caller.fields), textOf(caller.fields[address]));
      // A fresh upload isn't usable yet. The list reports 0 until five seconds after created_at,
      // and 1 from then on.
      return { id: item.id, is_transcode: 0, created_at: timeText(item.created_at) };
    };
  }

  /** Some commands name the record alone, so it is looked for in all lives of the teacher. */
  function change(pick: (fields: Fields) => string[], action: (studio: Studio, ids: string[]) => void) {
    // The command picks the ids out of bizData, then the action runs on every studio of the
    // teacher. Ids that match nothing change nothing, and the answer is the same.
    return (request: CloudRequest) => {
      const ids = pick(request.record('bizData'));
      for (const { studio } of studios.own(request)) action(studio, ids);
      return {};
    };
  }
  // Items are only marked; listing and the search for known files skip them from then on.
  const remove = (studio: Studio, ids: string[]) => {
    for (const item of studio.library) if (ids.includes(item.id)) item.is_removed = true;
  };
  const markSent = (studio: Studio, ids: string[]) => {
    for (const item of studio.library) if (ids.includes(item.id)) item.fields.send_status = 1;
  };

  return {
    [`${HOME}/get_material_list`]: (request) => {
      const { studio, fields } = studios.caller(request);
      const wanted = numberOf(fields.type, FILE);
      // Newest first. The filter has made a new array, so turning it round leaves the library's
      // own order alone.
      const found = studio.library.filter((item) => item.kind === wanted && !item.is_removed).reverse();
      // Pages are cut from the newest on, before sound is turned round: of items 1 to 5 with a
      // size of 2, the first page holds 5 and 4, and goes out as 4 and 5 for sound.
      const page = pageOf(found, numberOf(fields.page_index, 1), numberOf(fields.page_size, 250));
      // Clients turn the list of sound round.
      return (wanted === AUDIO ? page.reverse() : page).map(itemRecord);
    },
    [`${HOME}/upload_file`]: uploadFile,
    [`${HOME}/upload_audio`]: uploadMedia(
      AUDIO,
      (fields) => ({
        audio_url: textOf(fields.audio_url),
        file_size: numberOf(fields.file_size),
        file_name: textOf(fields.file_name),
        audio_type: 0,
        audio_length: numberOf(fields.audio_length),
        more_info: '',
      }),
      'audio_url',
    ),
    [`${HOME}/upload_video`]: uploadMedia(
      VIDEO,
      (fields) => ({
        file_size: numberOf(fields.file_size),
        file_name: textOf(fields.file_name),
        video_url: textOf(fields.video_url),
        post_url: WEB_ADDRESS.test(textOf(fields.post_url)) ? textOf(fields.post_url) : '',
        video_length: numberOf(fields.video_length),
        video_type: 0,
      }),
      'video_url',
    ),
    [`${HOME}/del_material_file`]: change(({ file_id }) => [textOf(file_id)], remove),
    [`${HOME}/deletePics`]: change(
      ({ serverIdArr }) => (Array.isArray(serverIdArr) ? serverIdArr.map(textOf) : []),
      remove,
    ),
    [`${HOME}/del_material`]: change(
      ({ audio_id, video_id }) => [textOf(audio_id), textOf(video_id)],
      remove,
    ),
    [`${HOME}/change_material_file_send_state`]: change(({ file_id }) => [textOf(file_id)], markSent),
    [`${HOME}/change_send_status`]: change(({ serverId }) => [textOf(serverId)], markSent),
  };
}
