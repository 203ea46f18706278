import type { Size } from '@common/geometry';
import type { StudentDevice } from '@common/live-messages';
import type { Flag } from '@common/records';

/** The state of a public class while teachers prepare and run it. */

export interface Presence {
  /** The client of this teacher that counts now; "" until it has said so. */
  request_union_id: string;
  entered: boolean;
  /** Switched before coming on stage. */
  devices?: Pick<OnStage, 'camera_on' | 'mic_on'>;
}

export interface OnStage {
  camera_on: Flag;
  mic_on: Flag;
  sort: number;
}

/** 0 none, 1 waiting, 2 agreed and connecting, 3 linked. */
export interface Connection {
  state: 1 | 2 | 3;
  /** 1 applied, 2 invited. */
  type: 1 | 2;
  /** 1 video, 2 voice. */
  mode: 1 | 2;
  applied_at: number;
  invited_at: number;
  agreed_at: number;
  accepted_at: number;
  connected_at: number;
  camera_on: Flag;
  mic_on: Flag;
  /** Devices that a teacher asks the student to turn on. */
  asked_for?: StudentDevice[];
  sort: number;
}

export interface Viewer {
  user_id: string;
  nickname: string;
  avatar: string;
  online: boolean;
  /** Watches with a client; the audience of demo lives is simply there. */
  has_client?: boolean;
}

/** Viewers whose pages return by themselves after a restart of the server. */
export const isWatching = ({ online, has_client }: Viewer): boolean => Boolean(online && has_client);

export interface Slides {
  file_id: string;
  /** Whiteboard file. */
  fid: string;
  file_name: string;
  file_type: string;
  page_count: number;
  /** Counts from 1. */
  active_page: number;
  /** The teacher who shows it; "" = free. */
  active_user_id: string;
  active_user_name: string;
  thumbnail_url: string;
}

export interface ChatRecord {
  comment_id: string;
  content_type: number;
  user_id: string;
  user_type: number;
  wx_avatar: string;
  wx_nickname: string;
  user_title: string;
  created_at: string;
  org_msg_content: string;
  more_info: unknown;
  /** 1 question, 2 answered. */
  type: number;
  is_show: number;
  show_type: number;
  src_comment_id?: string;
  src_user_id?: string;
  src_nick_name?: string;
  org_src_msg_content?: string;
  src_content_type?: number;
  src_type?: number;
}

export interface LiveSignIn {
  sign_id: string;
  created_at: number;
  seconds: number;
  ended: boolean;
  signed: string[];
}

/** A vote, questionnaire, prize or red packet that the viewers have been given. */
export interface SentForm {
  /** How often it was sent; each time it begins anew. */
  round: number;
  ended: boolean;
  /** By viewer: the chosen option of each question, the fen out of a red packet, nothing for a prize. */
  answers: Record<string, number[]>;
}

/** A file, picture, sound or video of the material library, with its wire fields. */
export interface LibraryItem {
  id: string;
  /** 0 pictures, 1 files, 2 audio, 3 video. */
  kind: number;
  created_at: number;
  fields: Record<string, string | number>;
  /** Only viewers to whom it was sent still get it. */
  is_removed?: true;
}

export interface Studio {
  presences: Record<string, Presence>;
  /** Newest client of each teacher, kept after it has left. */
  clients: Record<string, string>;
  /** `seen`: the server ran at this time; a little older than its end when it is started anew. */
  push: { state: Flag; user_id: string; since: number; seen?: number };
  /** May start although another one pushes. */
  rushed_by: string;
  main_user_id: string;
  template: Record<string, string>;
  background: { type: number; color: number; image: string };
  /** Size of the stream; absent until a client has chosen one. */
  quality?: Size;
  stage: Record<string, OnStage>;
  viewers: Record<string, Viewer>;
  connect_switch: Flag;
  connections: Record<string, Connection>;
  slides: Slides[];
  board: { active: Flag; active_page: number; user_id: string; username: string };
  chat: ChatRecord[];
  /** Messages that nobody may see again, newest last. */
  taken_back?: string[];
  muted: string[];
  switches: { show_on_wall: number; can_record: number; forbid_talk: number };
  sign_ins: LiveSignIn[];
  library: LibraryItem[];
  /** By the id of the form; absent until the first is sent. */
  forms?: Record<string, SentForm>;
  /** `resource_id` of the goods that stand over the viewers' page; absent while there are none. */
  displayed_goods?: string;
  /** Other lives that are announced in this one. */
  previews: string[];
  /** People who want to be reminded of this live. */
  reminded: string[];
  views: number;
  heat: number;
  likes: number;
}

export const emptyStudio = (): Studio => ({
  presences: {},
  clients: {},
  push: { state: 0, user_id: '', since: 0 },
  rushed_by: '',
  main_user_id: '',
  template: {},
  background: { type: 0, color: 0, image: '' },
  stage: {},
  viewers: {},
  connect_switch: 0,
  connections: {},
  slides: [],
  board: { active: 0, active_page: 1, user_id: '', username: '' },
  chat: [],
  muted: [],
  switches: { show_on_wall: 0, can_record: 1, forbid_talk: 0 },
  sign_ins: [],
  library: [],
  previews: [],
  reminded: [],
  views: 0,
  heat: 0,
  likes: 0,
});
