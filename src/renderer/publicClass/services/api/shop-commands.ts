import type { Flag } from '@common/records';
import { numbersOf } from '@common/wire-numbers';
import type { StorageToken } from '@foundation/courseware';
import type { RoomInfo } from '../../records';
import {
  getThumbs,
  me,
  ownLive,
  postToShop,
  postThumbs,
  PublicClassHttp,
  shopRecord,
  type Fields,
} from './posts';

interface ShareLinks {
  page_url: string;
  short_page_url: string;
  little_program: string;
  short_url: string;
}

/** A live that has ended, in figures. */
export interface LiveSummary {
  title: string;
  total_time: string;
  pv: number;
  comment_count: number;
}

/** The shop's space for viewers that goes with a live. */
export interface Community {
  is_bind_community: number;
  community_item?: { community_id: string; tag_name?: string };
}

/** Commands of the shop's server about the live. */
export const shopCommands = {
  getshareInfo: () => {
    const { app_id, alive_id } = ownLive();
    return postToShop<Record<string, string>>('get_share_info', { app_id, buz_data: { alive_id } });
  },
  getShareLink: () => PublicClassHttp.post('_alive/afs/sharelink', { ...ownLive(), ...me() }),
  getOtherEndUrl: () =>
    PublicClassHttp.post<ShareLinks>('_alive/pc_teacher/teacher_go_to_alive', {
      bizData: { resource_type: 4, alive_id: ownLive().alive_id, is_anchor: 0 },
    }),
  getQuorvoCircleUrl: (community_id: string, live_type = 1) =>
    postToShop<{ jumpUrl: string }>('alive_jump_community', {
      ...ownLive(),
      ...me(),
      community_id,
      live_type,
    }),
  getQuorvoCircleData: () =>
    postToShop<Community>('community/get_alive_community_info', ownLive()).then(
      numbersOf('is_bind_community'),
    ),
  getHelpCenterLink: () =>
    PublicClassHttp.post<string[]>('_alive/afs/doc', { app_id: ownLive().app_id, ...me() }),
  /** "" unless the shop has a page for emergencies. */
  getEmergencyUrl: () =>
    postToShop<{ url?: string }>('check_alive_graylist', { app_id: ownLive().app_id, ...me() }).catch(
      () => '' as const,
    ),

  /** This teacher presents from now on. */
  changeLecture: () => postToShop('change_lecturer', shopRecord({ alive_id: ownLive().alive_id })),
  /** Viewers no longer see the documents that a web page shows them. */
  cancelWebCourseware: () =>
    postToShop('cancel_courseware', {
      app_id: ownLive().app_id,
      buz_data: { alive_id: ownLive().alive_id, courseware_id: '', cancel_current: true },
    }),
  isRushToBroadcast: () =>
    postToShop<{ is_successful: number }>('to_rush_start_live', { ...ownLive(), ...me() }).then(
      numbersOf('is_successful'),
    ),
  mainTeacherInfo: () =>
    postToShop<Pick<RoomInfo, 'main_teacher' | 'main_user_id'>>('get_main_teacher_info', ownLive()),
  /** `state` 1: stopped. */
  manualStopAlive: (groupId: string, action: string | number) =>
    postToShop<{ state: number }>(
      'manual_stop',
      shopRecord({ alive_id: ownLive().alive_id, room_id: groupId, action }),
    ).then(numbersOf('state')),
  getEndAliveMsg: () => {
    const live = ownLive();
    return postToShop<LiveSummary>('end_alive_msg', { app_id: live.app_id, buz_data: live });
  },

  /** Which of these switches the server has turned on for the shop. */
  async isInGrayList<Key extends string>(keys: Key[]): Promise<Record<Key, boolean>> {
    const { app_id } = ownLive();
    const asked = Object.fromEntries(keys.map((key) => [key, app_id]));
    const answers = await postToShop<Record<string, Record<string, Flag | boolean>>>(
      'is_in_special_menu',
      asked,
    );
    return Object.fromEntries(keys.map((key) => [key, Boolean(answers[key]?.[app_id])])) as Record<
      Key,
      boolean
    >;
  },

  /** The page of a vote, a draw …; without a form's id it shows all that are prepared. */
  getToolPage: (tool: string, form_id = '') =>
    postToShop<{ url: string }>('live_tool_page', { ...ownLive(), ...me(), tool, form_id, theme: 'dark' }),

  reportLiveHeat: (record: Fields) => postThumbs('report_heat', record),
  getLiveHeat: () => getThumbs<number>('heat', ownLive()),
  getThumbCount: () =>
    postThumbs<{ thumb_switch: number; thumb_count: number }>('thumb_count', ownLive()).then(
      numbersOf('thumb_switch', 'thumb_count'),
    ),

  /** Temporary credentials of the file storage. */
  getUploadToken: () => postToShop<StorageToken>('uploader_file_auth', { app_id: ownLive().app_id }),
  /** Credentials for the other storage, which some lives name. */
  getSts: () =>
    PublicClassHttp.post<{ AccessKeyId: string; AccessKeySecret: string; SecurityToken: string }>(
      'PCAlive/getSTS',
      { app_id: ownLive().app_id, ...me() },
    ),
  /** Allows the upload of a film. */
  getSignature: () => postToShop<{ signature: string }>('getSignV4', { app_id: ownLive().app_id, ...me() }),
};
