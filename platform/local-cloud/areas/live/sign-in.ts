/*
 * Lets teachers start a timed sign-in, watch its countdown, end it early and see who signed. All
 * records are in the studio's `sign_ins`, newest first. No timer ends them: whether one is running
 * is worked out from its start, its length and the `ended` flag whenever somebody asks. The lists
 * of those who signed are only read here.
 */
import { Refusal, type CloudRequest, type Routes } from '../../contract';
import { SECOND, timeText } from '../../world/clock';
import type { LiveSignIn, Studio } from '../../world/studio-model';
import type { World } from '../../world/world';
import { pageOf } from '../support/paging';
import { badFields, notThere } from '../support/refusals';
import { numberOf, textOf, type Studios } from './studios';

const endOf = ({ created_at, seconds }: LiveSignIn) => created_at + seconds * SECOND;

/** The sign-in that viewers can answer now, and when it ends. */
export function runningSignIn({ sign_ins }: Studio, now: number) {
  // At the exact moment of its end a sign-in is over already. As `publish` refuses a second one
  // while this finds a record, one at most is running.
  const record = sign_ins.find((one) => !one.ended && endOf(one) > now);
  return record && { record, until: endOf(record) };
}

/** Sign-ins of a live. */
export function signInRoutes(world: World, studios: Studios): Routes {
  // Rounded up, so that a sign-in with 0.2 seconds left still shows 1, and 0 means that it is
  // really over. This keeps `records` in step with `runningSignIn`.
  const secondsLeft = (record: LiveSignIn) =>
    record.ended ? 0 : Math.max(0, Math.ceil((endOf(record) - world.now()) / SECOND));

  // These commands name only a sign-in, so it is searched for in the lives where the asking person
  // teaches. One from another live is treated as not existing.
  function findSignIn(request: CloudRequest): { studio: Studio; record: LiveSignIn } {
    const id = textOf(request.record('buz_data').sign_id);
    for (const { studio } of studios.own(request)) {
      const record = studio.sign_ins.find(({ sign_id }) => sign_id === id);
      if (record) return { studio, record };
    }
    throw notThere('签到不存在', 'There is no such sign-in');
  }

  return {
    '_signin/publish': (request) => {
      const { studio, fields } = studios.caller(request);
      if (runningSignIn(studio, world.now()))
        throw new Refusal(33, { zh: '已有签到正在进行', en: 'A sign-in is running already' });
      // Only text is read as a number: "60" gives 60, while a missing field gives 0 and is refused
      // below.
      const seconds = numberOf(fields.type);
      if (seconds <= 0) throw badFields('签到时长无效', 'The sign-in needs a time');
      const sign_id = `sign${world.nextId()}`;
      // Put in front, which gives `records` its order.
      studio.sign_ins.unshift({ sign_id, created_at: world.now(), seconds, ended: false, signed: [] });
      return sign_id;
    },
    '_signin/last': (request) => {
      const running = runningSignIn(studios.caller(request).studio, world.now());
      if (!running) return { state: 0, is_signed_in: 0 };
      const { sign_id, seconds } = running.record;
      const sign = { sign_id, cutdown: secondsLeft(running.record), type: seconds };
      return { state: 1, is_signed_in: 0, sign };
    },
    '_signin/records': (request) =>
      studios.caller(request).studio.sign_ins.map((record) => ({
        sign_id: record.sign_id,
        created_at: timeText(record.created_at).replaceAll('-', '.'),
        users_count: record.signed.length,
        state: secondsLeft(record) > 0 ? 1 : 2,
      })),
    '_signin/get_users': (request) => {
      const { studio, record } = findSignIn(request);
      const { page_index, page_size } = request.record('buz_data');
      return {
        list: pageOf(record.signed, numberOf(page_index, 1), numberOf(page_size, 20)).map((id) => ({
          wx_avatar: studio.viewers[id]?.avatar ?? '',
          wx_nickname: studio.viewers[id]?.nickname ?? '',
        })),
        total: record.signed.length,
      };
    },
    '_signin/users_count': (request) => ({ users_count: findSignIn(request).record.signed.length }),
    '_signin/finish': (request) => {
      // Only the flag changes, so the record and its signatures can still be listed, and finishing
      // twice does no harm.
      findSignIn(request).record.ended = true;
      return {};
    },
  };
}
