import { decodeTextRecord } from '@common/text-record';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, Routes } from '../../contract';
import { liveAt, teachesIn } from '../../hubs/rights/may-enter';
import { durationText, SECOND } from '../../world/clock';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { noRight, plainRefusal } from '../support/refusals';
import { isApplicant, type Place } from './connection-lists';
import type { Connections } from './connections';
import { createLayouts, dropStream } from './layouts';
import { textOf, type Caller, type Studios } from './studios';

/** Simulated delay of a stream's start. */
const PUSH_STARTS_AFTER = 1.2 * SECOND;

/** The running push counts too. */
const secondsOnAir = ({ total_seconds }: Live, { push }: Studio, now: number) =>
  total_seconds + (push.state ? Math.max(0, Math.round((now - push.since) / SECOND)) : 0);

function endPush(live: Live, studio: Studio, now: number): void {
  live.total_seconds = secondsOnAir(live, studio, now);
  studio.push = { state: 0, user_id: '', since: 0 };
}

/** A former presenter with a dead line would stand beside the new one until the server notices. */
function giveWay({ is_round_table }: Live, studio: Studio): void {
  if (is_round_table) return;
  delete studio.stage[studio.push.user_id];
  dropStream(studio, studio.push.user_id);
}

/** Another client of this teacher counts by now. */
function isFormer({ studio, me, fields }: Caller): boolean {
  const client = textOf(fields.request_union_id);
  return Boolean(client && studio.clients[me]) && client !== studio.clients[me];
}

/** A client whose line is back hears a moment later that this teacher is live on another one. */
function checkIsCurrent(caller: Caller, presenterId: string): void {
  if (presenterId === caller.me && isFormer(caller))
    throw noRight('你的账号已在其他设备登录直播间', 'You are in this live on another device');
}

/**
 * The live is this client's: its own claim may still come, and must not take it for that of a former one. The next
 * client's has to end it, though the presence was lost in a break.
 */
function nameClient({ studio, me, fields }: Caller): void {
  const client = textOf(fields.request_union_id);
  if (!client) return;
  studio.presences[me] ??= { request_union_id: client, entered: true };
  studio.presences[me].request_union_id = client;
}

/** Start, layout, pause and end of a live. */
export function createPush(services: CloudServices, studios: Studios, connections: Pick<Connections, 'end'>) {
  const { world, messenger } = services;
  const layouts = createLayouts(services, studios);
  /** Starts under way, by live. */
  const starting = new Map<string, { userId: string; callOff: () => void }>();
  world.onReset(() => starting.clear());

  // The former presenter leaves when he hears it; the picture is the new one's before that.
  messenger.onMessage((appId, { type, to, from, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMTextElem') return;
    const live = liveAt(world, to);
    if (!live?.studio || !teachesIn(world, live, from)) return;
    if (decodeTextRecord(payload.text)?.system_action !== 'tickTeacher') return;
    live.studio.rushed_by = from;
    layouts.endTakeOver(live, live.studio, from);
  });

  function dropStart(live: Live): void {
    starting.get(live.alive_id)?.callOff();
    starting.delete(live.alive_id);
  }

  /** The teacher who is on air, or about to be. */
  const presenter = (live: Live, { push }: Studio) => starting.get(live.alive_id)?.userId ?? push.user_id;

  /** Nobody presents any more. */
  function endRun(live: Live, studio: Studio): void {
    dropStart(live);
    endPush(live, studio, world.now());
    studio.main_user_id = '';
  }

  /** Applicants go on waiting; a presenter whose line broke finds the others on the stage again. */
  function clearStage(place: Place): void {
    for (const [userId, connection] of Object.entries(place.studio.connections)) {
      if (!isApplicant(connection)) connections.end(place, userId);
    }
  }

  function end(live: Live, studio: Studio): void {
    endRun(live, studio);
    studios.sync(live, 'pauseStreaming');
  }

  /** Outside a round table one teacher presents, until another takes the live over. */
  function checkIsFree({ live, studio, me }: Caller): void {
    const other = presenter(live, studio);
    if (!other || other === me || studio.rushed_by === me) return;
    const name = studios.teacherOf(other)?.nickname ?? '';
    throw plainRefusal(`${name}正在直播中`, `${name} is live now`);
  }

  function start(caller: Caller): object {
    const { live, studio, me } = caller;
    if (live.state === 2) throw plainRefusal('直播已结束', 'This live is over');
    checkIsFree(caller);
    nameClient(caller);
    dropStart(live);
    const callOff = world.later(PUSH_STARTS_AFTER, () => {
      starting.delete(live.alive_id);
      if (studio.push.user_id !== me) giveWay(live, studio);
      // A take-over is no end of the push: send no "pauseStreaming".
      endPush(live, studio, world.now());
      studio.push = { state: 1, user_id: me, since: world.now() };
      // The client that has started it may be gone, and never tell.
      studio.main_user_id = me;
      studio.rushed_by = '';
      live.state = 1;
      studios.sync(live, 'startLive', { from_user_id: me });
    });
    starting.set(live.alive_id, { userId: me, callOff });
    layouts.endTakeOver(live, studio, me);
    return {};
  }

  /** With its presenter, who pauses or ends it, a live leaves the air. */
  function leave(place: Place, userId: string): void {
    if (presenter(place.live, place.studio) !== userId) return;
    end(place.live, place.studio);
    clearStage(place);
  }

  function stop(caller: Caller): object {
    // Teachers who only looked on send this too when they close.
    if (!isFormer(caller)) leave(caller, caller.me);
    return {};
  }

  const routes: Routes = {
    '_live_client_sever/_live_client/v2/update_template': (request) => {
      const caller = studios.caller(request);
      const { live, studio } = caller;
      checkIsCurrent(caller, presenter(live, studio));
      layouts.checkMayLayOut(caller);
      if (!live.is_round_table) checkIsFree(caller);
      layouts.take(caller, request.body, presenter(live, studio));
      return {};
    },
    '_live_client_sever/_live_client/start_live': (request) => start(studios.caller(request)),
    '_live_client_sever/_live_client/v2/get_push_state': (request) => ({
      push_state: studios.caller(request).studio.push.state,
    }),
    '_live_client_sever/_live_client/stop_live': (request) => stop(studios.caller(request)),

    '_alive/client/change_lecturer': (request) => {
      const { live, studio, me } = studios.caller(request);
      // The request may come late, when another teacher presents by now.
      if (presenter(live, studio) === me) studio.main_user_id = me;
      return {};
    },
    '_alive/client/to_rush_start_live': (request) => {
      const { live, studio, me } = studios.caller(request);
      studio.rushed_by = me;
      layouts.beginTakeOver(live, me);
      return { is_successful: 1 };
    },

    '_alive/client/manual_stop': (request) => {
      const { live, studio, me } = studios.caller(request);
      if (![me, ''].includes(presenter(live, studio))) {
        throw noRight('只有正在直播的讲师可以结束直播', 'Only the teacher who is live can end it');
      }
      endRun(live, studio);
      live.state = 2;
      for (const userId of Object.keys(studio.connections)) connections.end({ live, studio }, userId);
      studios.sync(live, 'endLive');
      studios.notice(live, '3');
      return { state: 1 };
    },
    '_alive/client/end_alive_msg': (request) => {
      const { live, studio } = studios.caller(request);
      return {
        title: live.title,
        total_time: durationText(secondsOnAir(live, studio, world.now())),
        pv: studio.views,
        comment_count: studio.chat.length,
      };
    },
  };

  return {
    routes,
    leave,
    /** Ends the push when the presenter's last connection has ended. */
    presenterGone(live: Live, studio: Studio, userId: string): void {
      if (presenter(live, studio) === userId) end(live, studio);
      else if (studio.main_user_id === userId) studio.main_user_id = '';
    },
  };
}

export type Push = ReturnType<typeof createPush>;
