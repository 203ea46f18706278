/*
 * Builds what a page shows of a live, split into a part for all its viewers and a part for one of
 * them. Both are computed afresh from the live and its studio at each call and store nothing. The
 * hub joins them for a greeting, and the news compare them field by field to send only what has
 * changed.
 */
import type { ViewerState } from '../../../../viewer/wire';
import type { CloudServices } from '../../../contract';
import { seedGoods, sellsIn } from '../../../world/seed/goods';
import { answerUntil } from '../connection-clocks';
import { runningSignIn } from '../sign-in';
import type { StageList } from '../stage-list';
import type { Forms } from '../tools/forms';
import type { LivePlace } from '../viewers';

/**
 * Stands in while the studio has no quality of its own.
 */
const USUAL_QUALITY = { width: 1280, height: 720 };
const USUAL_BACKGROUND = '#18191f';

type OwnState = Pick<ViewerState, 'silenced' | 'connection' | 'sign_in' | 'forms'>;
/**
 * The time is left out, since it differs at each call and would count as news every time; senders
 * add `now` themselves.
 */
type SharedState = Omit<ViewerState, keyof OwnState | 'now'>;

/** The state of a live as its viewers see it, without the talk. */
export function createViewerStates(
  { world, origin }: CloudServices,
  { stageList, forms }: { stageList: StageList; forms: Forms },
) {
  return {
    /** The part that is the same for all viewers. */
    shared(place: LivePlace): SharedState {
      // Lecturers without a record in `people` drop out of the teachers, as flatMap flattens their
      // empty list away.
      const { live, studio } = place;
      // Type 2 is a plain colour and type 1 a picture; other types get the usual colour and no
      // picture. The colour is a number padded to six hex digits: 255 becomes 'ff', then
      // '#0000ff'.
      const { type, color, image } = studio.background;
      return {
        title: live.title,
        class_title: live.class_title,
        cover: live.cover,
        start_at: live.start_at,
        state: live.state,
        on_air: studio.push.state === 1,
        teachers: live.lecturers.flatMap((unionid) => world.data.people[unionid]?.real_user_id ?? []),
        template: studio.template,
        stage: stageList(place) as ViewerState['stage'],
        background: {
          color: type === 2 ? `#${color.toString(16).padStart(6, '0')}` : USUAL_BACKGROUND,
          image: type === 1 ? image : '',
        },
        quality: studio.quality ?? USUAL_QUALITY,
        takes_applications: studio.connect_switch === 1,
        goods: sellsIn(live.alive_id) ? seedGoods(origin()) : [],
        displayed_goods: studio.displayed_goods ?? '',
        views: studio.views,
        likes: studio.likes,
      };
    },
    /** The part that concerns one viewer alone. */
    own(place: LivePlace, userId: string): OwnState {
      const { studio } = place;
      // No connection becomes null below, not undefined: JSON drops undefined fields, and the page
      // would not learn that its connection has ended.
      const connection = studio.connections[userId];
      // Depends on the time as well as the studio, so `sign_in` can turn null without anybody
      // changing it.
      const signIn = runningSignIn(studio, world.now());
      return {
        silenced: Boolean(studio.switches.forbid_talk) || studio.muted.includes(userId),
        connection: connection
          ? {
              state: connection.state,
              type: connection.type,
              mode: connection.mode,
              until: answerUntil(connection),
              asked_for: connection.asked_for,
            }
          : null,
        sign_in: signIn ? { until: signIn.until, signed: signIn.record.signed.includes(userId) } : null,
        forms: forms.seenBy(place, userId),
      };
    },
  };
}

export type ViewerStates = ReturnType<typeof createViewerStates>;
