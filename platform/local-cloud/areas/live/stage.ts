import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, Routes } from '../../contract';
import { find } from '../../world/find';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { noRight, plainRefusal } from '../support/refusals';
import type { Connections } from './connections';
import type { Caller, Studios } from './studios';

const LARGEST_STAGE = 6;

/** Who is on stage: teachers, linked students, the whiteboard's stream and a shared screen. */
export function stageRoutes({ world }: CloudServices, studios: Studios, connections: Connections): Routes {
  const onStageCount = ({ stage, connections }: Studio) =>
    Object.keys(stage).length + Object.values(connections).filter(({ state }) => state === 3).length;

  function teacherEntries(live: Live, studio: Studio): object[] {
    const host = world.data.people[live.lecturers[0]!]?.real_user_id;
    const onStage = Object.keys(studio.stage);
    const first = live.is_round_table ? host : (onStage[0] ?? (studio.main_user_id || host));
    return live.lecturers
      .flatMap((unionid) => world.data.people[unionid] ?? [])
      .filter(({ real_user_id }) => studio.presences[real_user_id] || studio.stage[real_user_id])
      .map(({ real_user_id, nickname, headimgurl }) => {
        const place = studio.stage[real_user_id];
        return {
          user_id: real_user_id,
          user_name: nickname,
          avatar: headimgurl,
          role_type: real_user_id === first ? 0 : 1,
          role_name: real_user_id === first ? '主讲' : '讲师',
          user_type: 0,
          on_stage: place ? 1 : 0,
          sort: place?.sort ?? 0,
          camera_on: place?.camera_on ?? 0,
          mic_on: place?.mic_on ?? 0,
          can_switch_camera: 1,
          connect_state: place ? 3 : 0,
          connect_type: 0,
        };
      });
  }

  function streamEntries(live: Live, { template, main_user_id }: Studio): object[] {
    const isBoard = template.append_stream === '1';
    if (!isBoard && template.append_stream !== '2') return [];
    const id = isBoard ? `tic_record_user_${PUBLIC_CLASS_APP_ID}_${live.room_id}` : template.append_stream_id;
    const owner = studios.teacherOf(isBoard ? main_user_id : (id ?? ''));
    return [
      {
        user_id: id,
        user_name: owner?.nickname ?? '',
        avatar: owner?.headimgurl ?? '',
        role_type: 1,
        role_name: '',
        user_type: isBoard ? 1 : 2,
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

  const device = (value: string) => (value === '1' || value === 'true' ? 1 : 0);

  /** The asking teacher, or somebody whom a lecturer names. */
  const placeOf = ({ studio }: Caller, userId: string) =>
    find(studio.stage, userId) ?? find(studio.connections, userId);

  return {
    '_live_client_sever/_live_client/online_teacher_list': (request) => {
      const { live, studio } = studios.caller(request);
      return [
        ...teacherEntries(live, studio),
        ...connections.stageEntries({ live, studio }),
        ...streamEntries(live, studio),
      ];
    },

    '_live_client_sever/_live_client/v2/join_live': (request) => {
      const { studio, me } = studios.caller(request);
      if (!studio.stage[me] && onStageCount(studio) >= LARGEST_STAGE) {
        throw plainRefusal('台上人数已满', 'The stage is full');
      }
      const sort = Math.max(0, ...Object.values(studio.stage).map((place) => place.sort)) + 1;
      studio.stage[me] = {
        camera_on: device(request.text('camera_on')),
        mic_on: device(request.text('mic_on')),
        sort: studio.stage[me]?.sort ?? sort,
      };
      return {};
    },

    '_live_client_sever/_live_client/v2/quit_live': (request) => {
      const caller = studios.caller(request);
      const target = request.text('target_user_id') || caller.me;
      if (caller.studio.connections[target]) connections.end(caller, target);
      delete caller.studio.stage[target];
      return {};
    },

    '_live_client_sever/_live_client/v2/switch_device': (request) => {
      const caller = studios.caller(request, { aboutOthers: true });
      const place = placeOf(caller, request.text('user_id') || caller.me);
      if (!place) throw noRight('该成员不在台上', 'This member is not on stage');
      place.camera_on = device(request.text('camera_on'));
      place.mic_on = device(request.text('mic_on'));
      return {};
    },

    '_live_client_sever/_live_client/ctrl_device': (request) => {
      const caller = studios.caller(request);
      const place = placeOf(caller, request.text('ctrl_userid'));
      if (!place) throw noRight('该成员不在台上', 'This member is not on stage');
      place[request.text('device_type') === '2' ? 'mic_on' : 'camera_on'] = device(
        request.text('switch_state'),
      );
      return {};
    },

    '_live_client_sever/_live_client/update_sort': (request) => {
      const caller = studios.caller(request);
      request.list('user_ids').forEach((id, index) => {
        const place = placeOf(caller, String(id));
        if (place) place.sort = index + 1;
      });
      studios.sync(caller.live, 'updateOnlineList');
      return {};
    },
  };
}
