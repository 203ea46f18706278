/*
 * Connects viewers' pages to the lives they watch. A connection is admitted under a key of live
 * and person, greeted with the whole present state, and then sends operations that change the
 * shared studio through `viewers`, `connections` and `forms`. Except for `history`, operations
 * answer with no data: they mark the world as changed, and what follows from it reaches the pages
 * as news. Refusals from those helpers are turned into signalling refusals in the language that
 * the page chose on entering.
 */
import type { Flag } from '@common/records';
import { ANSWER_MS } from '../../../signalling/wire';
import {
  MOST_KEPT_RECORDS,
  REPLACED_EVENT,
  VIEWER_PATH,
  type KeptRecord,
  type ViewerEntry,
  type ViewerRequests,
} from '../../../viewer/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { Refusal, type CloudServices } from '../../contract';
import { SignallingHub, SignallingRefusal } from '../../hubs/signalling';
import type { Person } from '../../world/model';
import { picture, studentName } from '../../world/seed-people';
import { atMostEvery } from '../support/at-most-every';
import { signUp } from '../support/people';
import { plainRefusal } from '../support/refusals';
import type { Connections } from './connections';
import type { StageList } from './stage-list';
import type { Forms } from './tools/forms';
import { NEWS_MS, tellViewers, type ViewerSession, type WatchingMember } from './viewer-news';
import { createViewerStates } from './viewer-states';
import type { LivePlace, Viewers } from './viewers';

const NO_LIVE = 404;
/** Pages wait for an answer a little longer. */
const LONGEST_LINE_MS = ANSWER_MS - 2000;
const PREVIEW_NAME = '直播预览';

/**
 * Anything but the number 1 counts as off, even `true` or the text '1'.
 */
const flag = (value: unknown): Flag => (value === 1 ? 1 : 0);
/**
 * Only the devices named in the request are passed on: `{ camera_on: 1 }` stays without a
 * `mic_on`, because a missing microphone must not read as one that was switched off.
 */
const switched = ({ camera_on, mic_on }: ViewerRequests['switch_device']) => ({
  ...(camera_on !== undefined && { camera_on: flag(camera_on) }),
  ...(mic_on !== undefined && { mic_on: flag(mic_on) }),
});

type Entry = Partial<ViewerRequests['enter']>;

/** Who a browser is: the person behind its token, or a new student. */
function createGuestList({ world, rates, origin }: CloudServices) {
  // A missing token, one that is not text and one without a living owner all give undefined, so
  // their bearers are treated alike, as newcomers.
  const personOf = ({ token }: Entry) =>
    typeof token === 'string' ? world.data.people[world.sessionOwner(token)] : undefined;
  return {
    // Somebody known gets 0 without touching the queue; only newcomers line up, each address in a
    // line of its own.
    turnOf: (data: Entry, address: string) =>
      personOf(data) ? 0 : rates.queue('newcomer', address, LONGEST_LINE_MS),
    identify(data: Entry): { person: Person; token: string } {
      const known = personOf(data);
      // The token is certainly there, since `personOf` finds nobody without one.
      if (known) return { person: known, token: data.token! };
      const number = world.nextId();
      // A page with a stale token ends here too, so it must go on with the token returned and not
      // with the one it sent.
      const person = signUp(world, '', {
        nickname: data.preview === true ? PREVIEW_NAME : studentName(number),
        headimgurl: picture(origin(), 'avatar', `viewer${number}`),
        is_guest: 1,
      });
      return { person, token: world.startSession(person.unionid) };
    },
  };
}

/** The viewers' pages: who watches, what each of them sees now, and what they do. */
export function createViewerHub(
  services: CloudServices,
  parts: { viewers: Viewers; connections: Connections; stageList: StageList; forms: Forms },
): SignallingHub<WatchingMember> {
  const { world, signatures, rates, log } = services;
  const { viewers, connections, forms } = parts;
  const { identify, turnOf } = createGuestList(services);
  const states = createViewerStates(services, parts);
  // Shared by all operations, so that a burst of them does not save the world once for each. The
  // promise is dropped: answers do not wait for the saving.
  const changed = atMostEvery(NEWS_MS, () => void world.changed());

  // A session holds only the live's id, so the live is looked up anew for each request, and one
  // that has gone in the meantime is refused with 404.
  function placeOf({ state }: ViewerSession): LivePlace {
    const place = viewers.place(state.aliveId);
    if (!place) throw new SignallingRefusal(NO_LIVE, 'There is no such live');
    return place;
  }

  type Act<Op extends keyof ViewerRequests> = (
    place: LivePlace,
    userId: string,
    data: Partial<NonNullable<ViewerRequests[Op]>>,
  ) => void;

  /** Changes are saved and told to everybody once the operation is done. */
  const operation =
    <Op extends keyof ViewerRequests>(act: Act<Op>) =>
    (session: ViewerSession, data: Partial<NonNullable<ViewerRequests[Op]>>) => {
      const { person, isEnglish } = session.state;
      try {
        act(placeOf(session), person.real_user_id, data);
      } catch (error) {
        // Only a `Refusal` carries texts meant for people; other errors are thrown on as they are.
        if (!(error instanceof Refusal)) throw error;
        throw new SignallingRefusal(error.code, isEnglish ? error.text.en : error.text.zh);
      }
      // Not reached when the act has thrown, so a refused operation announces nothing.
      changed();
    };
  const onStage = <Op extends keyof ViewerRequests>(act: Act<Op>) =>
    operation<Op>((place, userId, data) => {
      // The allowance is taken before the act, so attempts that are refused afterwards count as
      // well. All stage operations of a person draw on the same one.
      if (!rates.take('stage', userId))
        throw plainRefusal('操作过于频繁，请稍后再试', 'That was too often: please wait a moment');
      act(place, userId, data);
    });

  const hub: SignallingHub<WatchingMember> = new SignallingHub<WatchingMember>({
    path: VIEWER_PATH,
    greeting: 'enter',
    replacedEvent: REPLACED_EVENT,
    rates,
    log,
    turnOf,
    admit(data: Entry) {
      const place = viewers.place(data.alive_id);
      // This comes before `identify`, so that asking for an unknown live signs nobody up.
      if (!place) throw new SignallingRefusal(NO_LIVE, 'There is no such live');
      const { person, token } = identify(data);
      const isEnglish = data.language === 'en';
      const state = { aliveId: place.live.alive_id, person, token, isEnglish, known: undefined };
      // Two tabs of one person in the same live share a key; the same person in another live has a
      // different one.
      return { key: `${place.live.alive_id}/${person.real_user_id}`, state };
    },
    greet(session, _data, resumed): ViewerEntry {
      const place = placeOf(session);
      const { person, token } = session.state;
      // A resumed session has entered before; entering again would write the viewer's entry anew
      // and might count another view.
      if (!resumed) viewers.enter(place, person);
      // The page may have missed news that follow now, and are older than this answer.
      session.state.known = undefined;
      changed();
      const { live } = place;
      return {
        token,
        viewer: { user_id: person.real_user_id, nickname: person.nickname, avatar: person.headimgurl },
        account: {
          app_id: PUBLIC_CLASS_APP_ID,
          sign: signatures.sign(PUBLIC_CLASS_APP_ID, person.real_user_id),
          room_id: live.room_id,
          group_id: live.group_id,
          shop_id: live.app_id,
          alive_id: live.alive_id,
        },
        state: { now: world.now(), ...states.shared(place), ...states.own(place, person.real_user_id) },
      };
    },
    operations: {
      apply: onStage<'apply'>((place, userId, { mode }) => {
        // Checked here for applying alone, so a muted viewer can still withdraw or leave the
        // stage.
        if (place.studio.muted.includes(userId)) throw plainRefusal('你已被禁言', 'You are muted');
        connections.apply(place, userId, String(mode));
      }),
      withdraw: onStage((place, userId) => connections.interrupt(place, userId)),
      accept: onStage((place, userId) => connections.accept(place, userId)),
      refuse: onStage((place, userId) => connections.refuse(place, userId)),
      connected: onStage((place, userId) => connections.connected(place, userId)),
      interrupt: onStage((place, userId) => connections.interrupt(place, userId)),
      switch_device: onStage<'switch_device'>((place, userId, devices) =>
        connections.switchDevices(place, userId, switched(devices)),
      ),
      sign: operation((place, userId) => viewers.sign(place, userId)),
      answer_form: operation<'answer_form'>((place, userId, { form_id = '', choices }) =>
        forms.answer(place, userId, form_id, choices),
      ),
      like: operation((place, userId) => viewers.like(place, userId)),
      // Reads only, so it skips `operation` and announces no change. Hidden records are dropped
      // before the cut, or they would take places from visible ones.
      history: (session): KeptRecord[] =>
        placeOf(session)
          .studio.chat.filter(({ is_show }) => is_show)
          .slice(-MOST_KEPT_RECORDS),
    },
    ended(session, reason) {
      const place = viewers.place(session.state.aliveId);
      // After a replacement another session of the same person serves this live, so leaving now
      // would show somebody present as offline and interrupt the connection.
      if (!place || reason === 'replaced') return;
      viewers.leave(place, session.state.person.real_user_id);
      changed();
    },
  });
  // The sessions are handed over as a function, so that the list can be read at the time of
  // telling and not once at the start.
  tellViewers(services, viewers, states, () => hub.sessions());
  return hub;
}
