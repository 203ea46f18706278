/*
 * Carries out what viewers do in a live by changing its studio in place. A caller gets a
 * `LivePlace` from `place` first and hands it to the other methods. None of them announces the
 * change to the world, so callers see to that; likes alone are told from here, at a limited pace.
 * `viewerActs` reaches the same methods by name, for viewers who have no page.
 */
import { randomUUID } from 'node:crypto';
import type { CloudServices, FieldValue } from '../../contract';
import { timeText } from '../../world/clock';
import { find } from '../../world/find';
import type { Live, Person } from '../../world/model';
import { emptyStudio, type ChatRecord, type Studio } from '../../world/studio-model';
import { Visits } from '../../visits';
import { atMostEvery } from '../support/at-most-every';
import { plainRefusal } from '../support/refusals';
import { addRecord } from './chat-history';
import type { Connections } from './connections';
import { runningSignIn } from './sign-in';
import type { Studios } from './studios';

/** All clients of a live are told how many likes there are. */
const LIKES_MS = 500;

/**
 * `studio` is the live's own object and not a copy, so what is written through it is kept with the
 * live.
 */
export interface LivePlace {
  live: Live;
  studio: Studio;
}

/**
 * The part of a record that the speaker supplies; `save` fills in the rest.
 */
export type Said = Pick<ChatRecord, 'comment_id' | 'content_type' | 'org_msg_content' | 'type'>;

/** Viewers' actions in a live. */
export function createViewers({ world, rates }: CloudServices, studios: Studios, connections: Connections) {
  const visits = new Visits(world);
  // One limited teller for each live, so that likes in one do not hold up the news of another.
  const likeNews = new Map<string, () => void>();

  function tellLikes({ alive_id }: Live): void {
    // May run later than the like that caused it, so the live is looked up again and the total
    // read then: several likes can go out as one number.
    const tell = () => {
      const live = find(world.data.lives, alive_id);
      if (live?.studio) studios.system(live, 'showGiveLike', { totalLike: live.studio.likes });
    };
    if (!likeNews.has(alive_id)) likeNews.set(alive_id, atMostEvery(LIKES_MS, tell));
    likeNews.get(alive_id)!();
  }

  return {
    place(aliveId: string | undefined): LivePlace | undefined {
      const live = find(world.data.lives, aliveId);
      // Asking is enough to give a live its studio: an empty one is stored on first use and the
      // same one returned from then on.
      return live && { live, studio: (live.studio ??= emptyStudio()) };
    },
    enter({ live, studio }: LivePlace, { real_user_id, nickname, headimgurl }: Person): void {
      const viewer = { user_id: real_user_id, nickname, avatar: headimgurl, online: true, has_client: true };
      // Written anew at each entering, so a changed name or picture replaces the old one.
      studio.viewers[real_user_id] = viewer;
      // Coming back within a visit that still goes on adds no view. The key joins group and
      // person, so each live counts its own visits.
      if (!visits.goesOn(`${live.group_id} ${real_user_id}`)) studio.views += 1;
    },
    leave(place: LivePlace, userId: string): void {
      // Done before the entry is looked up, so it also happens for somebody without one.
      connections.interrupt(place, userId);
      const viewer = place.studio.viewers[userId];
      if (!viewer) return;
      // The entry stays, marked as offline, and is not deleted.
      viewer.online = false;
      visits.end(`${place.live.group_id} ${userId}`);
    },
    /** Keeps what a viewer has said. */
    save(place: LivePlace, { real_user_id, nickname, headimgurl }: Person, said: Said): ChatRecord {
      const { muted, switches } = place.studio;
      // `forbid_talk` silences everybody, `muted` single viewers. Either one throws before
      // anything is kept.
      if (switches.forbid_talk || muted.includes(real_user_id))
        throw plainRefusal('你已被禁言', 'You are muted');
      // `said` is spread first, so that a sender, user type or time hidden in it is overwritten by
      // the values below.
      const record: ChatRecord = {
        ...said,
        user_id: real_user_id,
        user_type: 0,
        wx_avatar: headimgurl,
        wx_nickname: nickname,
        user_title: '',
        created_at: timeText(world.now()),
        more_info: '',
        is_show: 1,
        show_type: 0,
      };
      addRecord(place, record);
      return record;
    },
    like({ live, studio }: LivePlace, userId: string): void {
      // Likes beyond the allowance are dropped without an error.
      if (!rates.take('like', userId)) return;
      studio.likes += 1;
      tellLikes(live);
    },
    sign({ studio }: LivePlace, userId: string): void {
      const running = runningSignIn(studio, world.now());
      if (!running) throw plainRefusal('签到已结束', 'The sign-in is over');
      const { signed } = running.record;
      // Signing twice is no error and leaves one entry.
      if (!signed.includes(userId)) signed.push(userId);
    },
  };
}

export type Viewers = ReturnType<typeof createViewers>;

interface ViewerAct {
  alive_id: string;
  user_id: string;
  act: string;
  text?: string;
  connect_mode?: FieldValue;
}

/** Test hook: viewers without a page of their own. */
export function viewerActs(viewers: Viewers, studios: Studios, connections: Connections) {
  return (_method: string, body: Partial<ViewerAct> = {}) => {
    const { user_id: userId = '', act = '', text = '', connect_mode } = body;
    const place = viewers.place(body.alive_id);
    const person = studios.teacherOf(userId);
    if (!place || !person) throw new Error('alive_id or user_id is unknown');
    const { live } = place;
    // A missing mode stays undefined rather than becoming the text 'undefined'; the number 1
    // becomes '1'.
    const mode = connect_mode === undefined ? undefined : String(connect_mode);

    function say(type: 0 | 1): void {
      const comment_id = randomUUID().replaceAll('-', '');
      const said = { comment_id, content_type: 0, org_msg_content: text || '老师好！', type };
      // Saving comes first: it throws for a muted viewer, and then nothing is sent. The text is
      // kept as `org_msg_content` but sent as `msg_content`.
      const { org_msg_content: msg_content, ...fields } = viewers.save(place!, person!, said);
      const { app_id, alive_id } = live;
      studios.chat(live, { ...fields, msg_content, msg_tag: comment_id, app_id, alive_id });
    }

    const acts: Record<string, () => void> = {
      enter: () => {
        // Entering by itself tells the studios nothing, so the arrival is reported in a second
        // step.
        viewers.enter(place, person);
        studios.viewerJoined(live, userId);
      },
      leave: () => viewers.leave(place, userId),
      say: () => say(0),
      ask: () => say(1),
      like: () => viewers.like(place, userId),
      apply: () => connections.apply(place, userId, mode),
      withdraw: () => connections.interrupt(place, userId),
      accept: () => connections.accept(place, userId, mode),
      refuse: () => connections.refuse(place, userId),
      connected: () => connections.connected(place, userId),
      interrupt: () => connections.interrupt(place, userId),
      sign: () => viewers.sign(place, userId),
    };
    // Looks at own keys only, so an inherited name such as 'toString' is not taken for an act.
    if (!Object.hasOwn(acts, act)) throw new Error(`There is no act "${act}"`);
    acts[act]!();
    return {};
  };
}
