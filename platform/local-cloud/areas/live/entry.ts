import { storagePath } from '../../../storage/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, Routes } from '../../contract';
import { MINUTE, SECOND } from '../../world/clock';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { dropStream } from './push';
import type { Caller, Studios } from './studios';

/** Teachers who have neither messages nor sound and picture after this time count as offline. */
const PRESENCE_WITHOUT_CONNECTION = 5 * MINUTE;

const SECOND_BUCKET = 'files-2';
const NO_SECOND_STORAGE = { storage_switch: 0, oss_bucket: '', oss_region: '', oss_endpoint: '' };

/** A teacher opens the live room, perhaps while another client of the same teacher is still in it. */
export function entryRoutes(
  services: CloudServices,
  studios: Studios,
  endPart: (live: Live, studio: Studio, userId: string) => void,
): Routes {
  const { world, signatures, messenger, media, origin } = services;

  /** Files are read at "<bucket>.<endpoint>/<key>"; names below "localhost" are this machine. */
  const secondStorage = () => ({
    storage_switch: 1,
    oss_bucket: SECOND_BUCKET,
    oss_region: 'local',
    oss_endpoint: `localhost:${new URL(origin()).port}${storagePath(SECOND_BUCKET, '').slice(0, -1)}`,
  });

  function roomRecord({ live, studio, person, me }: Caller) {
    const { state, user_id } = studio.push;
    const { app_version_type, has_all_tools: hasAllTools = 0 } = world.data.shops[live.app_id]!;
    return {
      app_id: live.app_id,
      alive_id: live.alive_id,
      title: live.title,
      user_id: me,
      wx_nickname: person.nickname,
      wx_avatar: person.headimgurl,
      room_id: live.room_id,
      group_id: live.group_id,
      wy_roomid: live.room_id,
      trtc_pc_sdk_app_id: PUBLIC_CLASS_APP_ID,
      trtc_pc_sign: signatures.sign(PUBLIC_CLASS_APP_ID, me),
      channel_id: `live_${live.room_id}`,
      push_state: state,
      white_board: { task_id: '', push_state: studio.template.append_stream === '1' ? 1 : 0, user_id },
      main_teacher: studios.teacherOf(studio.main_user_id)?.nickname ?? '',
      main_user_id: studio.main_user_id,
      is_round_table_on: live.is_round_table,
      round_table_main_user_id: studios.hostOf(live),
      round_table_main_invite_time: 0,
      round_table_main_apply_time: 0,
      app_version_type,
      is_smart_campus: 0,
      alive_mode: live.alive_mode,
      alive_type: 2,
      alive_type_state: 1,
      alive_state: live.state,
      alive_state_num: live.state,
      now_at: Math.floor(world.now() / SECOND),
      zb_start_at: Math.floor(live.start_at / SECOND),
      view_count: studio.views,
      is_show_view_count: 1,
      is_heat_on: 1,
      is_show_reward: 0,
      is_online_on: 1,
      current_tab: 1,
      reocrd_status: 0,
      msg_bubble_type: 1,
      ...studio.switches,
      is_show: 1,
      is_prize_on: hasAllTools,
      is_red_packet_on: hasAllTools,
      is_sign_in_on: 1,
      is_open_vote: hasAllTools,
      is_open_qus: hasAllTools,
      user_type: 1,
      user_title: '讲师',
      is_can_exceptional: 0,
      is_public: 0,
      background_image: { url: studio.background.type === 1 ? studio.background.image : '' },
      push_url: '',
      stream_url: `${origin()}/live/live_${live.room_id}.m3u8`,
      stream_name: `live_${live.room_id}`,
      ...(hasAllTools ? secondStorage() : NO_SECOND_STORAGE),
    };
  }

  return {
    '_live_client_sever/_live_client/get_teacher_online_status': (request) => {
      const { studio, me } = studios.caller(request);
      return {
        source: studio.presences[me] ? ['PC'] : [],
        user_is_on_state: studio.push.state && studio.push.user_id === me ? 1 : 0,
      };
    },

    '_live_client_sever/_live_client/remove_user': (request) => {
      const { live, studio, me } = studios.caller(request);
      // Told first: the other client takes what comes next for a pause.
      studios.sync(live, 'remove_user', {
        from_user_id: me,
        request_union_id: request.text('request_union_id'),
      });
      endPart(live, studio, me);
      return {};
    },

    '_live_client_sever/_live_client/v2/room_info': (request) => roomRecord(studios.caller(request)),

    '_live_client_sever/_live_client/set_current_teacher': (request) => {
      const { live, studio, me } = studios.caller(request);
      const client = request.text('request_union_id');
      // One that broke off a moment ago may still count as present, and be on air.
      if (studio.presences[me] && studio.clients[me] !== client) endPart(live, studio, me);
      const presence = { request_union_id: client, entered: false };
      studio.presences[me] = presence;
      studio.clients[me] = client;
      world.later(PRESENCE_WITHOUT_CONNECTION, () => {
        const isConnected =
          media.has(PUBLIC_CLASS_APP_ID, live.room_id, me) ||
          messenger.onlineUsers(PUBLIC_CLASS_APP_ID, live.room_id).includes(me);
        if (!isConnected && studio.presences[me] === presence) delete studio.presences[me];
      });
      return {};
    },

    '_live_client_sever/_live_client/v2/enter_room': (request) => {
      const { live, studio, me, person } = studios.caller(request);
      (studio.presences[me] ??= { request_union_id: studio.clients[me] ?? '', entered: true }).entered = true;
      world.data.unseen.lives = world.data.unseen.lives.filter((unionid) => unionid !== person.unionid);
      studios.sync(live, 'updateOnlineList');
      return {};
    },

    '_live_client_sever/_live_client/v2/leave_room': (request) => {
      const { live, studio, me } = studios.caller(request);
      const client = request.text('request_union_id');
      if (client && studio.clients[me] && client !== studio.clients[me]) return {};
      delete studio.presences[me];
      // A host who leaves takes his guests off the stage; one whose line broke finds them there again.
      const leaving = studios.hostOf(live) === me ? [me, ...Object.keys(studio.stage)] : [me];
      for (const userId of leaving) {
        delete studio.stage[userId];
        dropStream(studio, userId);
      }
      studios.sync(live, 'updateOnlineList');
      return {};
    },

    // A group ends by itself with its last member.
    '_live_client_sever/_live_client/destroy_imgroup': (request) => {
      studios.caller(request);
      return {};
    },
    '_alive/client/check_alive_graylist': () => ({}),
    '_live_client_sever/_live_client/popups/details': () => [],
    '_alive/afs/doc': () => [`${origin()}/local/help`],
    '_alive/afs/sharelink': () => [],

    '_live_client_sever/_live_client/background_info': (request) => {
      const { type, color, image } = studios.caller(request).studio.background;
      return {
        background_color: type ? { background_value: color, state: type === 2 ? 2 : 1 } : [],
        background_image: image ? { background_value: image, state: type === 1 ? 2 : 1 } : [],
      };
    },

    '_alive/client/get_alive_info': (request) => roomRecord(studios.caller(request)),
    '_alive/client/get_share_info': (request) => {
      const { live } = studios.caller(request);
      return { title: live.title, img_url: live.cover, url: `${origin()}/v2/course/alive/${live.alive_id}` };
    },
    '_alive/client/get_main_teacher_info': (request) => {
      const { studio } = studios.caller(request);
      return {
        main_teacher: studios.teacherOf(studio.main_user_id)?.nickname ?? '',
        main_user_id: studio.main_user_id,
      };
    },
  };
}
