import { BOARD_DATA } from '@common/live-messages';
import { BOARD_EVENT, STATE_EVENT } from '../../../../viewer/wire';
import { PUBLIC_CLASS_APP_ID } from '../../../app-ids';
import type { CloudServices } from '../../../contract';
import type { Session } from '../../../hubs/signalling';
import { isBoardOnShow } from '../../../hubs/rights/board-changes';
import { pushToAll } from '../../../hubs/signalling-session';
import type { Person } from '../../../world/model';
import { atMostEvery } from '../../support/at-most-every';
import type { ViewerStates } from './states';
import type { Viewers } from '../viewers';

/** A crowd that comes or presses "like" changes something all the time. */
export const NEWS_MS = 250;
/** The whiteboard's history has a record at the latest this long after its sender has said it. */
const STORING_MS = 3000;

/** What a viewer has been told, as JSON by field. */
type Known = Map<string, string>;

/** The state that all pages of a live get, with its layout, and whether it shows the whiteboard. */
interface WatchedLive {
  known: Known;
  template?: object;
  seesBoard: boolean;
}

export interface WatchingMember {
  aliveId: string;
  person: Person;
  token: string;
  isEnglish: boolean;
  /** The last state that this page was sent; undefined until it has got a whole one. */
  known: Known | undefined;
}
export type ViewerSession = Session<WatchingMember>;

/** The fields that have changed; from now on they are known. */
function changesOf<State extends object>(state: State, known: Known): Partial<State> | undefined {
  const changed = Object.entries(state).filter(([name, value]) => {
    const text = JSON.stringify(value);
    const isNew = text !== known.get(name);
    known.set(name, text);
    return isNew;
  });
  return changed.length ? (Object.fromEntries(changed) as Partial<State>) : undefined;
}

/** Keeps the viewers' pages up to date, and brings them the teachers' whiteboard while it is shown. */
export function tellViewers(
  { world, messenger }: CloudServices,
  viewers: Viewers,
  states: ViewerStates,
  sessions: () => ViewerSession[],
): void {
  const lives = new Map<string, WatchedLive>();

  /** The latest drawings: teachers turn to a page before they show the board. */
  let drawn: { groupId: string; data: string; at: number }[] = [];
  const justDrawn = () => drawn.filter(({ at }) => Date.now() - at < STORING_MS);

  function tellLive(aliveId: string, members: ViewerSession[]): void {
    const place = viewers.place(aliveId);
    if (!place) return;
    const now = world.now();
    const live: WatchedLive = lives.get(aliveId) ?? { known: new Map(), seesBoard: false };
    lives.set(aliveId, live);
    live.template = place.studio.template;
    const shared = states.shared(place);
    const news = changesOf(shared, live.known);
    if (news) {
      const known = members.filter(({ state }) => state.known);
      pushToAll(known, STATE_EVENT, { now, ...news });
    }
    for (const session of members) {
      const isNew = !session.state.known;
      const own = states.own(place, session.state.person.real_user_id);
      const ownNews = changesOf(own, (session.state.known ??= new Map()));
      if (ownNews) session.push(STATE_EVENT, { now, ...(isNew && shared), ...ownNews });
    }
    const seesBoard = isBoardOnShow(place.studio);
    if (seesBoard && !live.seesBoard) {
      for (const { groupId, data } of justDrawn())
        if (groupId === place.live.room_id) pushToAll(members, BOARD_EVENT, data);
    }
    live.seesBoard = seesBoard;
  }

  function tell(): void {
    const watching = new Map<string, ViewerSession[]>();
    for (const session of sessions()) {
      const { aliveId } = session.state;
      if (!watching.get(aliveId)?.push(session)) watching.set(aliveId, [session]);
    }
    watching.forEach((members, aliveId) => tellLive(aliveId, members));
  }
  const tellInTurn = atMostEvery(NEWS_MS, tell);
  const hasNewLayout = () =>
    [...lives].some(([aliveId, { template }]) => {
      const place = viewers.place(aliveId);
      return place && place.studio.template !== template;
    });
  // A teacher waits to see the layout that he has just chosen.
  world.onChanged(() => (hasNewLayout() ? tell() : tellInTurn()));

  messenger.onMessage((appId, { to: groupId, type, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMCustomElem' || payload.extension !== BOARD_DATA) return;
    const { data } = payload;
    drawn = [...justDrawn(), { groupId, data, at: Date.now() }];
    const isWatching = ({ state: { aliveId } }: ViewerSession) => {
      const place = viewers.place(aliveId);
      return place?.live.room_id === groupId && lives.get(aliveId)?.seesBoard && isBoardOnShow(place.studio);
    };
    pushToAll(sessions().filter(isWatching), BOARD_EVENT, data);
  });
}
