/*
 * Manages the files and the whiteboard that teachers show in a live. The library is the set of the
 * world's materials that carry the live's id; the files in use are separate entries in
 * `studio.slides`, and the whiteboard is `studio.board`. Commands that alter what is in use go
 * through `change`, which finds the caller, acts, and then tells the teachers' group to refresh.
 * Showing one page first frees the others, so that one thing at most is shown. `addCourseware`
 * fills the library from an upload.
 */
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { transcoderOf } from '../../transcoding/transcoder';
import type { Material } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { find } from '../../world/find';
import { conversionRecord, dealState, newMaterial } from '../drive/materials';
import { notThere, plainRefusal } from '../support/refusals';
import { numberOf, textOf, type Caller, type Studios } from './studios';

const MOST_IN_USE = 5;
const MEGABYTE = 1024 * 1024;
const HOME = '_live_client_sever/_live_client';

type Pages = Pick<Studio, 'slides' | 'board'>;

/**
 * A file counts as shown while it has an `active_user_id`. Its `active_page` stays, so the place
 * in the file isn't lost.
 */
function freeSlides({ slides }: Pages): void {
  for (const one of slides) Object.assign(one, { active_user_id: '', active_user_name: '' });
}
const freeBoard = ({ board }: Pages) => Object.assign(board, { active: 0, user_id: '', username: '' });

/** Nobody shows a page any more. */
function freePages(studio: Pages): void {
  freeSlides(studio);
  freeBoard(studio);
}

/** Courseware and whiteboard of a live: a library, what is in use, and the one thing that is shown. */
export function slideRoutes(services: CloudServices, studios: Studios): Routes {
  const { world } = services;

  // `action` works on the studio directly. A missing `file_id` reaches it as an empty text.
  function change(
    request: CloudRequest,
    action: (caller: Caller, fileId: string) => void,
    kind = 'updateCoursewareList',
  ) {
    const caller = studios.caller(request);
    // Must come before the message: if the action throws, nobody is told of a change that didn't
    // happen. An action that returns early still leads to a message.
    action(caller, textOf(caller.fields.file_id));
    studios.sync(caller.live, kind);
    return {};
  }

  // States below 1 are reported as 1, here and in `addCourseware`.
  const libraryRecord = (material: Material) => ({
    file_id: material.id,
    file_name: material.name,
    change_to_image_state: Math.max(1, dealState(material, world.now())),
    ...conversionRecord(material, services),
  });

  // `filter` makes a new array, so the list command may sort it in place without touching the
  // world's data.
  const libraryOf = ({ live }: Caller) =>
    Object.values(world.data.materials).filter(({ live_id }) => live_id === live.alive_id);

  return {
    [`${HOME}/coursewares/list`]: (request) => ({ data: studios.caller(request).studio.slides }),
    [`${HOME}/coursewares/create`]: (request) =>
      change(request, ({ studio, fields }, file_id) => {
        // Two teachers open it at once: the first one may be showing it already.
        if (studio.slides.some((slides) => slides.file_id === file_id)) return;
        // Checked after the search for the same file: with five in use, opening one of them again
        // succeeds, and only a sixth is refused.
        if (studio.slides.length >= MOST_IN_USE)
          throw plainRefusal('最多同时使用5个课件', 'Use at most 5 files at a time');
        // Opened but not yet shown, as the user is empty. Pages count from 1, so a missing or zero
        // page becomes 1.
        studio.slides.push({
          file_id,
          fid: textOf(fields.fid),
          file_name: textOf(fields.file_name),
          file_type: textOf(fields.file_type),
          page_count: numberOf(fields.page_count),
          active_page: Math.max(1, numberOf(fields.active_page)),
          active_user_id: '',
          active_user_name: '',
          thumbnail_url: textOf(fields.thumbnail_url),
        });
      }),
    [`${HOME}/coursewares/update`]: (request) =>
      change(request, (caller, fileId) => {
        const slides = caller.studio.slides.find(({ file_id }) => file_id === fileId);
        if (!slides) throw notThere('课件未在使用', 'This file is not in use');
        // Comes after the check above, so that a request for an unknown file leaves the shown page
        // as it is.
        freePages(caller.studio);
        slides.active_page = Math.max(1, numberOf(caller.fields.active_page, 1));
        // `||` is needed here, because `textOf` gives an empty text and not undefined for a
        // missing field. The asking teacher is then the one who shows the page.
        slides.active_user_id = textOf(caller.fields.active_user_id) || caller.me;
        slides.active_user_name = textOf(caller.fields.active_user_name) || caller.person.nickname;
      }),
    [`${HOME}/coursewares/set_no_use`]: (request) =>
      change(request, ({ studio }, fileId) => {
        // Frees this file alone; other files and the whiteboard stay as they are. An unknown file
        // is passed over.
        const slides = studio.slides.find(({ file_id }) => file_id === fileId);
        if (slides) Object.assign(slides, { active_user_id: '', active_user_name: '' });
      }),
    [`${HOME}/coursewares/delete`]: (request) =>
      change(request, ({ studio }, fileId) => {
        // Takes the file out of use, and with it the mark that it is shown. The library keeps its
        // material.
        studio.slides = studio.slides.filter(({ file_id }) => file_id !== fileId);
      }),
    // Asked at each start: nothing of an earlier run is shown any more.
    '_alive/client/cancel_courseware': (request) => change(request, ({ studio }) => freeSlides(studio)),
    [`${HOME}/using_courseware`]: (request) => ({
      using: studios.caller(request).studio.slides.some(({ active_user_id }) => active_user_id) ? 1 : 0,
    }),

    [`${HOME}/whiteboard/using_whiteboard`]: (request) => studios.caller(request).studio.board,
    [`${HOME}/whiteboard/update_using_whiteboard`]: (request) =>
      change(
        request,
        (caller) => {
          const { fields, studio, me, person } = caller;
          // Anything but the text "1" puts the board away. Its `active_page` is kept, since
          // `freeBoard` sets only the other three fields.
          if (textOf(fields.active) !== '1') return void freeBoard(studio);
          // Board and files exclude each other, so the files are freed before the board is taken.
          freeSlides(studio);
          studio.board = {
            active: 1,
            active_page: Math.max(1, numberOf(fields.active_page, 1)),
            user_id: textOf(fields.active_user_id) || me,
            username: textOf(fields.active_user_name) || person.nickname,
          };
        },
        'updateWhiteboard',
      ),

    '_alive/client/get_courseware_lists': (request) => ({
      lists: libraryOf(studios.caller(request))
        .sort((one, other) => one.created_at - other.created_at)
        .map(libraryRecord),
    }),
    '_alive/client/get_courseware_info': (request) => {
      const caller = studios.caller(request);
      // Searching the live's own library keeps materials of other lives out of reach, even with a
      // right id.
      const material = libraryOf(caller).find(({ id }) => id === textOf(caller.fields.courseware_id));
      if (!material) throw notThere('课件不存在', 'There is no such file');
      return libraryRecord(material);
    },
    '_alive/client/del_courseware_file': (request) => {
      const caller = studios.caller(request);
      const material = find(world.data.materials, textOf(caller.fields.file_id));
      // Only a file of this live is deleted. An unknown or foreign one changes nothing, and the
      // answer is the same.
      if (material?.live_id === caller.live.alive_id) transcoderOf(services).delete(material);
      return {};
    },
  };
}

/** One command uploads for this library and for the material library. Each stored file is added once. */
export function addCourseware(services: CloudServices, { live, fields }: Caller) {
  const { world } = services;
  // Live and address together identify a stored file. A repeated command therefore gets the first
  // material's id, even if it brings another name or size.
  const [live_id, url] = [live.alive_id, textOf(fields.file_url)];
  const isSame = (material: Material) => material.live_id === live_id && material.url === url;
  let material = Object.values(world.data.materials).find(isSame);
  if (!material) {
    // The size arrives in megabytes: "1.5" becomes 1572864 bytes.
    const size_bytes = Math.round(numberOf(fields.file_size) * MEGABYTE);
    material = newMaterial(world, { unionid: '', live_id, name: textOf(fields.file_name), url, size_bytes });
    // Inside the condition, so that a repeated command doesn't start the conversion a second time.
    transcoderOf(services).start(material);
  }
  return { file_id: material.id, change_to_image_state: Math.max(1, dealState(material, world.now())) };
}
