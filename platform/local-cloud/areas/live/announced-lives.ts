/*
 * Serves the lives that a teacher announces inside another live, and the reminders that viewers
 * ask for. The announcing live keeps only ids in `previews`, and each announced live keeps the
 * viewers to remind in its own `reminded`. Teachers' routes reach their live through
 * `studios.caller`, while viewers' routes look the live up by the ids in `buz_data`. A
 * subscription takes effect at once for a person who follows already, and otherwise after a delay
 * that stands for the scan of a code.
 */
import { Refusal, type CloudServices, type Routes } from '../../contract';
import { SECOND, timeText } from '../../world/clock';
import { find } from '../../world/find';
import type { Live } from '../../world/model';
import { picture } from '../../world/seed/people';
import { emptyStudio } from '../../world/studio-model';
import { pageOf } from '../support/paging';
import { askingPerson } from '../support/people';
import { notThere, plainRefusal } from '../support/refusals';
import { numberOf, textOf, type Caller, type Studios } from './studios';

const HOME = '_alive/client';
const NO_WECHAT = 10008;
const SCANNED_AFTER = 6 * SECOND;

/** Lives that are announced inside another one. */
export function announcedLiveRoutes({ world, origin }: CloudServices, studios: Studios): Routes {
  // An unknown live, or one without a studio, counts as having nobody to remind.
  const remindedOf = (aliveId: string) => find(world.data.lives, aliveId)?.studio?.reminded ?? [];

  const previewRecord = (live: Live) => ({
    alive_id: live.alive_id,
    preview_id: live.alive_id,
    title: live.title,
    img_url_compressed: live.cover,
    zb_start_at: timeText(live.start_at),
    subscribe_num: live.studio?.reminded.length ?? 0,
  });

  // `total` is taken before paging, so it stays the same on each page. Without page fields the
  // first 20 lives are returned.
  function page({ fields }: Caller, lives: Live[]) {
    return {
      total: lives.length,
      list: pageOf(lives, numberOf(fields.page_index, 1), numberOf(fields.page_size, 20)).map(previewRecord),
    };
  }

  // Anything but a list, even a single id, counts as no ids.
  const ids = (value: Caller['fields'][string] | undefined) =>
    Array.isArray(value) ? value.map(textOf) : [];

  return {
    [`${HOME}/preview/get_config`]: () => ({ is_person_message_push: 1, live_switch_state: 1 }),
    [`${HOME}/preview/list`]: (request) => {
      const caller = studios.caller(request);
      // Ids whose live is gone are skipped, as `flatMap` drops the empty list.
      return page(
        caller,
        caller.studio.previews.flatMap((id) => world.data.lives[id] ?? []),
      );
    },
    [`${HOME}/preview/choose_list`]: (request) => {
      const caller = studios.caller(request);
      const { live, studio } = caller;
      // Offers lives of the same app that have state 0, without this live itself and those
      // announced already.
      const others = Object.values(world.data.lives).filter(
        (other) =>
          other !== live &&
          other.app_id === live.app_id &&
          other.state === 0 &&
          !studio.previews.includes(other.alive_id),
      );
      return page(caller, others);
    },
    [`${HOME}/preview/create`]: (request) => {
      const { studio, fields } = studios.caller(request);
      const added = ids(fields.preview_ids).filter((id) => find(world.data.lives, id));
      // The set keeps the first place of each id: adding b and c to a and b gives a, b, c. Unknown
      // ids were dropped one line above.
      studio.previews = [...new Set([...studio.previews, ...added])];
      return {};
    },

    [`${HOME}/preview/get_msg_data`]: (request) => {
      const fields = request.record('buz_data');
      const aliveIds = ids(fields.alive_ids);
      // The two lists belong together by position: the comment at index 2 is answered for the live
      // at index 2.
      return {
        list: ids(fields.comment_ids).map((comment_id, index) => ({
          comment_id,
          is_subscribe: remindedOf(aliveIds[index] ?? '').includes(request.unionid()) ? 1 : 0,
        })),
      };
    },
    [`${HOME}/get_subscription_state`]: (request) => ({
      list: ids(request.record('buz_data').alive_ids).map((id) => ({
        is_subscribe: remindedOf(id).includes(request.unionid()) ? 1 : 0,
      })),
    }),
    [`${HOME}/preview/subscribe`]: (request) => {
      const person = askingPerson(world, request);
      const live = find(world.data.lives, textOf(request.record('buz_data').alive_id));
      if (!live) throw notThere('直播不存在', 'There is no such live');
      if (!person.is_bind_wx)
        throw new Refusal(NO_WECHAT, { zh: '请先绑定微信', en: 'Please link your WeChat account first' });
      if (live.state !== 0) throw plainRefusal('直播已经开始', 'The live has begun already');
      // Creates the studio if the live has none yet, and adds a person just once, so
      // `subscribe_num` counts people and not requests.
      const remind = () => {
        const { reminded } = (live.studio ??= emptyStudio());
        if (!reminded.includes(person.unionid)) reminded.push(person.unionid);
      };
      // Followers need no code, so their reminder is stored before the answer goes out.
      if (person.is_following) {
        remind();
        return { is_attention: 1 };
      }
      // No phone reaches a code of this machine: it counts as scanned after a moment.
      world.later(SCANNED_AFTER, () => {
        // Following belongs to the person, not to the live, so the next subscription to another
        // live takes the short way above.
        person.is_following = 1;
        remind();
      });
      return { is_attention: 0, qr_code_url: picture(origin(), 'qr', encodeURIComponent(live.title)) };
    },
    // Succeeds without a change if the live or the reminder does not exist, so it can be repeated.
    [`${HOME}/preview/unsubscribe`]: (request) => {
      const studio = find(world.data.lives, textOf(request.record('buz_data').alive_id))?.studio;
      if (studio) studio.reminded = studio.reminded.filter((unionid) => unionid !== request.unionid());
      return {};
    },
  };
}
