import type { Size } from '@common/geometry';
import type { ConnectMode, ConnectState, ConnectType, StudentDevice } from '@common/live-messages';
import type { StageEntry } from '@common/live-picture';

/** Protocol between the viewers' page of a live and the platform; `signalling` transports it. */

export const VIEWER_PATH = '/local/viewer';
/** POST: the bytes of a picture for the chat, with the header below; answers `{ url }`. */
export const VIEWER_PICTURES_PATH = '/local/viewer/pictures';
export const VIEWER_TOKEN_HEADER = 'x-viewer-token';
/** GET: a document of the live's library; behind it the live's id, a slash, and the id of the message that holds it. */
export const VIEWER_DOCUMENTS_PATH = '/local/viewer/documents/';
/** The page's own scripts, styles and fonts. */
export const VIEWER_FILES_PATH = '/local/viewer-page/';

/** Characters of one message; the platform cuts off the rest. */
export const LONGEST_TEXT = 1000;
/** Messages that `history` answers at the most. */
export const MOST_KEPT_RECORDS = 60;

/** `StateNews` */
export const STATE_EVENT = 'state';
/** A record of the teachers' whiteboard as JSON text, while it is shown. */
export const BOARD_EVENT = 'board';
export const REPLACED_EVENT = 'replaced';

/** `state` of a live that is over for good. */
export const LIVE_ENDED = 2;

export interface Viewer {
  user_id: string;
  nickname: string;
  avatar: string;
}

export interface StageMember extends StageEntry {
  user_name: string;
  avatar: string;
  /** 2: a student. */
  role_type: number;
  mic_on: number;
}

/** A chat record as the history keeps it. */
export interface KeptRecord {
  comment_id: string;
  content_type: number;
  user_id: string;
  user_type: number;
  wx_avatar: string;
  wx_nickname: string;
  created_at: string;
  /** Text; lists and records as JSON. */
  org_msg_content: string;
  more_info: unknown;
  /** 0 plain, 1 question, 2 answered question. */
  type: number;
  src_nick_name?: string;
  org_src_msg_content?: string;
}

export interface Goods {
  resource_id: string;
  title: string;
  img_url: string;
  /** Prices are in fen; the last one holds during an activity. */
  price: number;
  line_price: number;
  is_activity: number;
  activity_price: number;
}

/** A form or an offer from the teacher to the viewers. */
export interface ViewerForm {
  form_id: string;
  kind: 'vote' | 'questionnaire' | 'red_packet';
  /** Counts up when the teacher sends it again. */
  round: number;
  title: string;
  description: string;
  questions: { title: string; options: string[] }[];
  ended: boolean;
  /** This viewer's: the chosen option of each question, or the fen out of a red packet. */
  answer?: number[];
}

/** Everything that a viewer sees of a live beside its talk. */
export interface ViewerState {
  /** The server's clock, for the moments below; all in milliseconds since 1970. */
  now: number;
  title: string;
  class_title: string;
  cover: string;
  start_at: number;
  /** 0 never started, 1 started, 2 ended. */
  state: 0 | 1 | 2;
  /** Somebody is streaming at this moment. */
  on_air: boolean;
  /** Members whose orders about the talk are obeyed. */
  teachers: string[];
  /** The sent layout, as it came. */
  template: Record<string, string>;
  stage: StageMember[];
  background: { color: string; image: string };
  /** Size of the stream. */
  quality: Size;
  /** Nobody may write, or this viewer may not. */
  silenced: boolean;
  /** Students may ask to come on stage. */
  takes_applications: boolean;
  connection: {
    state: ConnectState;
    type: ConnectType;
    mode: ConnectMode;
    until: number;
    /** The teacher would like to see or hear this viewer. */
    asked_for?: StudentDevice[];
  } | null;
  sign_in: { until: number; signed: boolean } | null;
  forms: ViewerForm[];
  goods: Goods[];
  /** `resource_id` of those that a teacher shows to everybody; empty while there are none. */
  displayed_goods: string;
  views: number;
  likes: number;
}

/** Fields that have changed. */
export type StateNews = Pick<ViewerState, 'now'> & Partial<ViewerState>;

export interface ViewerEntry {
  /** Proves who this browser is when it comes again. */
  token: string;
  viewer: Viewer;
  /** For the groups, the audio/video room and the whiteboard. */
  account: {
    app_id: string;
    sign: string;
    room_id: string;
    group_id: string;
    shop_id: string;
    alive_id: string;
  };
  state: ViewerState;
}

export interface ViewerRequests {
  enter: { alive_id: string; token: string; language: string; preview?: boolean };
  /** Stage: the student asks, answers an invitation, says that the pictures flow, leaves. */
  apply: { mode: ConnectMode };
  withdraw: undefined;
  accept: undefined;
  refuse: undefined;
  connected: undefined;
  interrupt: undefined;
  /** Fields that are left out stay as they are. */
  switch_device: { [Device in StudentDevice]?: number };
  sign: undefined;
  /** The number of the chosen option of each question; none for a red packet. */
  answer_form: { form_id: string; choices: number[] };
  like: undefined;
  /** Answered at once. */
  ping: undefined;
  /** Answers the latest `KeptRecord`s, oldest first. */
  history: undefined;
}
