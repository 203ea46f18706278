/*
 * Puts together the list of everybody and everything that teachers see as the stage of a live.
 * Teachers come from the studio's `stage` and `presences`, linked students from `connections`, and
 * a board or shared screen from the live's template. It is computed at each call and stores
 * nothing. Entries keep this order of groups; the arrangement of pictures is given by `sort`.
 */
import { readLiveTemplate, StreamKinds } from '@common/live-picture';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import type { Connections } from './connections';
import type { Caller, Studios } from './studios';

/** The stage list: teachers, linked students, the whiteboard's stream and a shared screen. */
export function createStageList({ world }: CloudServices, studios: Studios, connections: Connections) {
  function teacherEntries(live: Live, studio: Studio) {
    const host = world.data.people[live.lecturers[0]!]?.real_user_id;
    const onStage = Object.keys(studio.stage);
    // The one teacher with the leading role. At a round table it is the first lecturer; otherwise
    // whoever is first in `stage`, then the presenter, then the first lecturer. With `u_t2` on
    // stage before `u_t1`, `u_t2` leads.
    const first = live.is_round_table ? host : (onStage[0] ?? (studio.main_user_id || host));
    // Lecturers without a person record are left out, as are those neither present nor on stage.
    return live.lecturers
      .flatMap((unionid) => world.data.people[unionid] ?? [])
      .filter(({ real_user_id }) => studio.presences[real_user_id] || studio.stage[real_user_id])
      .map(({ real_user_id, nickname, headimgurl }) => {
        const place = studio.stage[real_user_id];
        // A teacher who is present but not on stage has his devices in his presence, where
        // `switch_device` puts them.
        const devices = place ?? studio.presences[real_user_id]?.devices;
        return {
          user_id: real_user_id,
          user_name: nickname,
          avatar: headimgurl,
          role_type: real_user_id === first ? 0 : 1,
          role_name: real_user_id === first ? '主讲' : '讲师',
          user_type: StreamKinds.camera,
          on_stage: place ? 1 : 0,
          sort: place?.sort ?? 0,
          camera_on: devices?.camera_on ?? 0,
          mic_on: devices?.mic_on ?? 0,
          can_switch_camera: 1,
          connect_state: place ? 3 : 0,
          connect_type: 0,
        };
      });
  }

  function streamEntries(live: Live, { template, main_user_id }: Studio) {
    const { appendStream, appendStreamId } = readLiveTemplate(template);
    const isBoard = appendStream === StreamKinds.board;
    // A template can name other streams or none; these add no entry.
    if (!isBoard && appendStream !== StreamKinds.screen) return [];
    const id = isBoard ? `tic_record_user_${PUBLIC_CLASS_APP_ID}_${live.room_id}` : appendStreamId;
    // The board's stream has an id of its own that belongs to no teacher, so the presenter is
    // named as its owner. A screen's owner is looked up by the stream's id.
    const owner = studios.teacherOf(isBoard ? main_user_id : id);
    return [
      {
        user_id: id,
        user_name: owner?.nickname ?? '',
        avatar: owner?.headimgurl ?? '',
        role_type: 1,
        role_name: '',
        user_type: appendStream,
        on_stage: 1,
        sort: 100,
        camera_on: 1,
        mic_on: 0,
        can_switch_camera: 1,
        connect_state: 3,
        connect_type: 0,
      },
    ];
  }

  return (place: Pick<Caller, 'live' | 'studio'>) => [
    ...teacherEntries(place.live, place.studio),
    ...connections.stageEntries(place),
    ...streamEntries(place.live, place.studio),
  ];
}

export type StageList = ReturnType<typeof createStageList>;
