/*
 * Runs the signalling connection of the viewers' pages. A page is admitted by its live and
 * identity, greeted with a whole state, and then sends requests that createViewerOperations
 * carries out. Requests and arrivals change the studio and call the shared `changed`, and
 * tellViewers pushes the differences to the open sessions. The greeting and the later news use one
 * `states` object, so both describe a live alike.
 */
import { REPLACED_EVENT, VIEWER_PATH, type ViewerEntry } from '../../../../viewer/wire';
import { PUBLIC_CLASS_APP_ID } from '../../../app-ids';
import type { CloudServices } from '../../../contract';
import { SignallingHub } from '../../../hubs/signalling';
import { atMostEvery } from '../../support/at-most-every';
import type { Connections } from '../connections';
import type { StageList } from '../stage-list';
import type { Forms } from '../tools/forms';
import { createGuestList, type Entry } from './guests';
import { NEWS_MS, tellViewers, type WatchingMember } from './news';
import { createViewerOperations, watchedPlace } from './operations';
import { createViewerStates } from './states';
import type { Viewers } from '../viewers';

/** The viewers' pages: who watches, what each of them sees now, and what they do. */
export function createViewerHub(
  services: CloudServices,
  parts: { viewers: Viewers; connections: Connections; stageList: StageList; forms: Forms },
): SignallingHub<WatchingMember> {
  const { world, signatures, rates, log } = services;
  const { viewers } = parts;
  const { identify, turnOf } = createGuestList(services);
  const states = createViewerStates(services, parts);
  const changed = atMostEvery(NEWS_MS, () => void world.changed());

  const hub: SignallingHub<WatchingMember> = new SignallingHub<WatchingMember>({
    path: VIEWER_PATH,
    greeting: 'enter',
    replacedEvent: REPLACED_EVENT,
    rates,
    log,
    turnOf,
    // The live is looked up first, so an unknown alive_id is refused before anybody is identified.
    // Any language but exactly 'en' gets Chinese refusals later on.
    admit(data: Entry) {
      const { live } = watchedPlace(viewers, data.alive_id);
      const { person, token } = identify(data);
      const isEnglish = data.language === 'en';
      const state = { aliveId: live.alive_id, person, token, isEnglish, known: undefined };
      // The key joins live and person: one person may watch two lives at once, but has the same
      // key again in a second page of the same live.
      return { key: `${live.alive_id}/${person.real_user_id}`, state };
    },
    greet(session, _data, resumed): ViewerEntry {
      const place = watchedPlace(viewers, session.state.aliveId);
      const { person, token } = session.state;
      // A resumed session continues an earlier visit, so it does not enter a second time.
      if (!resumed) viewers.enter(place, person);
      // The page may have missed news that follow now, and are older than this answer.
      session.state.known = undefined;
      // With `known` empty, the next round sends this page the shared and own parts whole, not
      // just differences.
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
    operations: createViewerOperations(services, parts, changed),
    ended(session, reason) {
      // Unlike watchedPlace this does not throw when the live has gone, as there is no request
      // left to refuse. A replaced session must not leave either: its viewer still watches through
      // the newer one.
      const place = viewers.place(session.state.aliveId);
      if (!place || reason === 'replaced') return;
      viewers.leave(place, session.state.person.real_user_id);
      changed();
    },
  });
  // Sessions are passed as a function, because they come and go after this call.
  tellViewers(services, viewers, states, () => hub.sessions());
  return hub;
}
