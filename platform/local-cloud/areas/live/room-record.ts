/*
 * Builds the one large record that a teacher's client reads when it enters a live. The values come
 * from the live, its studio, the asking person and the shop, and the rest are constants. The
 * returned function changes nothing itself, so each call gives the state of that moment. The
 * shop's `has_all_tools` decides about several tools and about the second storage.
 */
import { storagePath } from '../../../storage/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { SECOND } from '../../world/clock';
import type { Caller, Studios } from './studios';

/**
 * The name is used twice: as `oss_bucket`, which the client puts before the endpoint, and inside
 * the path of that endpoint. The path's last character is cut off there, because the client adds a
 * slash before the key.
 */
const SECOND_BUCKET = 'files-2';
/**
 * Has the same four keys as `secondStorage`, so a client finds them in either case.
 */
const NO_SECOND_STORAGE = { storage_switch: 0, oss_bucket: '', oss_region: '', oss_endpoint: '' };

/** The live as a teacher's client gets it at the entry. */
export function createRoomRecord({ world, signatures, origin }: CloudServices, studios: Studios) {
  /** Files are read at "<bucket>.<endpoint>/<key>"; names below "localhost" are this machine. */
  const secondStorage = () => ({
    storage_switch: 1,
    oss_bucket: SECOND_BUCKET,
    oss_region: 'local',
    oss_endpoint: `localhost:${new URL(origin()).port}${storagePath(SECOND_BUCKET, '').slice(0, -1)}`,
  });

  return ({ live, studio, person, me }: Caller) => {
    const { state, user_id } = studio.push;
    // The shop must exist, as nothing catches a missing one. A shop without `has_all_tools` counts
    // as 0, which switches the tools off and selects `NO_SECOND_STORAGE`.
    const { app_version_type, has_all_tools: hasAllTools = 0 } = world.data.shops[live.app_id]!;
    // The order of keys matters: `studio.switches` overrides keys of the same name above it, but
    // not those below it. Times are cut to whole seconds, so 10.9 seconds become 10.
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
  };
}
