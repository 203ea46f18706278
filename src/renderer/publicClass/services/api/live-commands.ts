/*
 * Turns calls about the room, the stage, the mixed stream and its background into requests to the
 * live server. Most go through `postToLive`, which puts the ids of this window's live in front of
 * the given fields; `postPlainly` sends just what it is handed, so those commands name their ids
 * themselves. Store and ids are read at the moment of the call, not at import. Where an answer
 * holds numbers or lists that callers compare, a reader is chained on before the answer is handed
 * over.
 */
import { StreamKinds } from '@common/live-picture';
import type { MixTemplate } from '../../store';
import { eachOf, numbersOf } from '@common/wire-numbers';
import { useRoomModule } from '../../store';
import { readOnlineUser, readRoom, type OnlineUser, type RoomInfo } from '../../records';
import { report } from './video-call-reports';
import { account, getFromLive, me, ownFace, ownLive, postPlainly, postToLive, thisClient } from './posts';

/** A choice of the background dialog; the one with state 2 is in force. */
interface StoredBackground {
  /**
   * May be text or number and is left as it came; the reader below names `state` alone.
   */
  background_value: string | number;
  state: number;
}

/**
 * Names `state` as the numeric field, since the choice in force is found by comparing it with 2.
 */
const readBackground = numbersOf<StoredBackground>('state');
export type StoredBackgrounds = Partial<Record<'background_color' | 'background_image', StoredBackground>>;

/** The account's beauty filters and backgrounds, as JSON texts. */
export interface ClientSettings {
  background_info?: string;
  beauty_conf_info?: string;
}

/**
 * A function and not a constant, because the room's id comes from the store and has to be the one
 * held when the command is sent.
 */
const wyRoom = () => ({ wy_roomid: useRoomModule().roomInfo.wy_roomid });

/**
 * Maps the store's camelCase template to the server's field names. A new field of `MixTemplate`
 * reaches the server once it is added here as well.
 */
function templateFields(template: MixTemplate) {
  return {
    camera_x: template.cameraX,
    camera_y: template.cameraY,
    camera_width: template.cameraWidth,
    camera_height: template.cameraHeight,
    append_stream: template.appendStream,
    append_stream_id: template.appendStreamId,
    append_stream_x: template.appendStreamX,
    append_stream_y: template.appendStreamY,
    append_stream_width: template.appendStreamWidth,
    append_stream_height: template.appendStreamHeight,
  };
}

/** Room, stage and the stream that viewers see. */
export const liveCommands = {
  // The answer passes through `readRoom` before callers see it.
  getRoundTableData: () => postToLive<RoomInfo>('v2/room_info', me()).then(readRoom),
  enterRoom: () => postToLive('v2/enter_room', { ...me(), ...thisClient() }),
  leaveRoom: () => postToLive('v2/leave_room', { ...me(), ...thisClient() }),
  /** `source`: kinds of clients in which this teacher is present. */
  getTeacherOnlineStatus: () =>
    postToLive<{ source?: string[]; user_is_on_state?: number }>('get_teacher_online_status', me()).then(
      numbersOf('user_is_on_state'),
    ),
  /** Puts this teacher's other client out of the room. */
  tickOtherSelf: () => postToLive('remove_user', { ...me(), ...thisClient() }),
  setCurrentTeacher: () => postToLive('set_current_teacher', { ...me(), ...thisClient() }),

  // The switches go out as 1 or 0: camera on with the microphone off gives `camera_on: 1, mic_on:
  // 0`. Name and picture come from local storage through `ownFace`.
  joinLive: (cameraOn: boolean, micOn: boolean) =>
    postToLive('v2/join_live', {
      ...me(),
      ...wyRoom(),
      ...ownFace(),
      camera_on: Number(cameraOn),
      mic_on: Number(micOn),
      user_type: StreamKinds.camera,
      can_switch_camera: 1,
    }),
  // `targetId` may be this teacher or another member; `user_id` is the one who asks.
  async quitLive(targetId: string): Promise<void> {
    // Awaited first, so that a request that fails rejects here and no departure is reported.
    await postToLive('v2/quit_live', { ...me(), target_user_id: targetId });
    report('quit_live', me().user_id, targetId, '成员下麦');
  },
  // An answer of null becomes an empty list, so callers can loop over it unchecked.
  getOnlineTeacherList: () => postToLive<OnlineUser[]>('online_teacher_list').then(eachOf(readOnlineUser)),
  switchDevice: (device: { userId: string; cameraOn: boolean; micOn: boolean }) =>
    postToLive('v2/switch_device', {
      user_id: device.userId,
      camera_on: Number(device.cameraOn),
      mic_on: Number(device.micOn),
    }),
  /** Only the alive id goes with it, by the server's rules. */
  ctrlUserDevice: (userId: string, state: number, device = '1') =>
    postPlainly('ctrl_device', {
      alive_id: ownLive().alive_id,
      ctrl_userid: userId,
      device_type: device,
      switch_state: state,
    }),
  // The order of `userIds` is passed on as it is given.
  updateSort: (userIds: string[]) => postToLive('update_sort', { ...wyRoom(), user_ids: userIds }),

  // Start and stop carry the same three identities: user, room and client.
  startStreamMixin: () => postToLive('start_live', { ...me(), ...wyRoom(), ...thisClient() }),
  stopStreamMixin: () => postToLive('stop_live', { ...me(), ...wyRoom(), ...thisClient() }),
  /** 1: the viewers get the stream. */
  getPushState: () => postToLive<{ push_state: number }>('v2/get_push_state').then(numbersOf('push_state')),
  // Sends the whole template each time, not the difference from the last one, with the round-table
  // flag of the store as 1 or 0.
  updateTemplate: (template: MixTemplate) =>
    postToLive('v2/update_template', {
      ...me(),
      ...thisClient(),
      is_round_table: Number(useRoomModule().isRoundTable),
      ...templateFields(template),
    }),
  // Renames the encoder's settings for the server; `bitrate` travels as `video_byterate`, with its
  // number unchanged.
  updateQuality: (quality: { width: number; height: number; bitrate: number; framerate: number }) =>
    postToLive('update_quality', {
      ...wyRoom(),
      video_width: quality.width,
      video_height: quality.height,
      video_byterate: quality.bitrate,
      video_framerate: quality.framerate,
    }),

  // Addresses the room by its id, while `saveBackground` below sends the choice under the user's
  // id.
  setBackground: (imageId: string, colour: string) =>
    postToLive('set_background', { ...wyRoom(), background_image_id: imageId, background_color: colour }),
  /** `type`: 1 picture, 2 colour; the colour as one number. */
  saveBackground: (type: 1 | 2, value: { background_color: number; background_image: string }) =>
    postToLive('background_save', {
      ...me(),
      source_type: '2',
      background_type: type,
      background_value: value,
    }),
  /** Undefined: the live has none of its own yet. */
  async getMixinBackground(): Promise<StoredBackgrounds> {
    // The whole answer may be null, or either choice may be missing. With null both fields come
    // out undefined; with a colour alone just `background_image` does.
    const stored = await postToLive<StoredBackgrounds | null>('background_info');
    const read = (choice?: StoredBackground) => choice && readBackground(choice);
    return {
      background_color: read(stored?.background_color),
      background_image: read(stored?.background_image),
    };
  },

  // Filed under the account, not the live, hence `postPlainly` with `account()` and the shop's id.
  getUserClientConf: () =>
    postPlainly<ClientSettings>('get_user_client_conf', { ...account(), app_id: ownLive().app_id }),
  // A setting that is left out is sent as an empty text, not omitted. To change one of the two,
  // pass the other along with its present value.
  saveUserClientConf: ({ background_info = '', beauty_conf_info = '' }: ClientSettings) =>
    postPlainly('save_user_client_conf', {
      ...account(),
      app_id: ownLive().app_id,
      background_info,
      beauty_conf_info,
    }),
  // Unlike the two commands above, this one sends no `app_id`.
  clearUserClientConf: (type: number) => postPlainly('clear_user_client_conf', { ...account(), type }),

  /** An empty list, or a notice whose `content` is JSON text. */
  getCustomWindow: () =>
    postPlainly<[] | { content: string }>('popups/details', { app_id: ownLive().app_id }),
  openH5Preview: () => postToLive<{ ko_token: string }>('get_ko_token'),
  /** Tasks with state 0 or 1 are running. */
  getTrtcRetweetList: () =>
    postToLive<{ task_state: number }[]>('retweet/get_trtc_retweet_list').then(
      eachOf(numbersOf('task_state')),
    ),
  // The one GET request here; its path is given in full because `getFromLive` adds no prefix.
  getPosition: () =>
    getFromLive<{ city: string; city_en: string }>('_alive/_client_live/get_position', {
      app_id: ownLive().app_id,
    }),
};
