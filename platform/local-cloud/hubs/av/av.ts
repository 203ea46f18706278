/*
 * Runs the hub through which members of audio/video rooms enter, learn of each other and set up
 * their connections. The signalling hub gets admit to check an entry and build the member's state,
 * greet to put the member into the room and answer with the others, operations that work on that
 * state, and ended to take the member out again. Input, roles and rates are checked here, while
 * AvRoom decides who is told what. All of them share the map of rooms, which holds a room from its
 * first entry until its last member is gone.
 */
import {
  AV_PATH,
  COMMAND_LIMITS,
  isAllowedCommand,
  MEDIA_KINDS,
  RateLimit,
  REFUSED_COMMAND,
  REFUSED_ENTRY,
  REFUSED_STATE,
  type EnterAnswer,
  type MediaKind,
} from '../../../av-engine/wire';
import { ERROR_CODES, GRACE_MS } from '../../../signalling/wire';
import type { AreaFactory } from '../../contract';
import { AvRoom, ChangeNews, push, readPublishedState, SILENT, type AvMember, type AvSession } from './room';
import { AvTestHook } from './test-hook';
import { mayEnter } from '../rights/may-enter';
import { mediaRights } from '../rights/media-rights';
import { SignallingHub, SignallingRefusal, type EndReason } from '../signalling';

const ANCHOR = 20;
const AUDIENCE = 21;
const LIVE_SCENE = 1;
/** Averaged over a longer time, since commands queued during a broken connection arrive all at once. */
const COMMAND_SPAN_MS = GRACE_MS + 1000;
/**
 * The limit per second stretched over the whole span: 10 per second and a span of 11,000 ms would
 * allow 110 commands, in whatever bursts they come.
 */
const COMMANDS_PER_SPAN = (COMMAND_LIMITS.perSecond * COMMAND_SPAN_MS) / 1000;
/** Descriptions of connections have some thousand characters. */
const LONGEST_SIGNAL = 100_000;
const LEAVE_REASONS: Record<EndReason, number> = { left: 0, broken: 1, replaced: 2 };

/**
 * Numeric strings, fractions, zero and negative numbers fail, so an id has just one spelling in
 * the room keys.
 */
const isId = (value: unknown) => Number.isSafeInteger(value) && Number(value) > 0;
const badRequest = (message: string) => new SignallingRefusal(ERROR_CODES.badRequest, message);

/** Presence, signalling and commands of the audio/video rooms. Media goes directly between the clients. */
export const createAvHub: AreaFactory = ({ signatures, log, testMode, world, media, rates }) => {
  const rooms = new Map<string, AvRoom>();
  const testHook = new AvTestHook();
  let lastEntry = 0;

  // Rights are worked out from the world, so a change there makes each room compare its members'
  // rights and push the differences.
  world.onChanged(() => rooms.forEach((room) => room.followRights()));

  function admit(data: any) {
    const { userId } = data;
    if (!isId(data.appId) || !isId(data.roomId) || typeof userId !== 'string' || !userId) {
      throw badRequest('An entry needs an app id, a room id and a user id');
    }
    const appId = String(data.appId);
    if (!signatures.verify(appId, userId, String(data.userSig ?? ''))) {
      throw new SignallingRefusal(ERROR_CODES.badSignature, 'The signature is not valid');
    }
    const roomId = String(data.roomId);
    // The prepared refusal is asked for first and is used up even if mayEnter would refuse as
    // well. Both come after the signature check, so a badly signed entry uses up nothing.
    if (testHook.takeRefusal(userId) || !mayEnter(world, appId, roomId, userId, 'media')) {
      throw new SignallingRefusal(REFUSED_ENTRY, 'The entry was refused');
    }
    // A new room is not in the map yet. Only greet puts it there, so an entry that gets no further
    // leaves no empty room behind.
    const room =
      rooms.get(`${appId}/${roomId}`) ?? new AvRoom(appId, roomId, () => mediaRights(world, appId, roomId));
    // Entry numbers run on across all rooms and start at 1, while the whiteboard's own record has
    // 0. Here an unknown scene becomes 0 and an unknown role becomes ANCHOR; the role operation
    // refuses unknown roles instead.
    const state: AvMember = {
      ...{ room, userId, entry: ++lastEntry },
      rights: room.rightsNow()(userId),
      published: SILENT,
      news: new ChangeNews(),
      known: new Map(),
      subscriptions: new Map(),
      scene: data.scene === LIVE_SCENE ? LIVE_SCENE : 0,
      role: data.role === AUDIENCE ? AUDIENCE : ANCHOR,
      commandRate: new RateLimit(COMMANDS_PER_SPAN, COMMAND_SPAN_MS),
      links: new Map(),
    };
    return { key: `${appId}/${roomId}/${userId}`, state };
  }

  function greet(session: AvSession, _data: unknown, resumed: boolean): EnterAnswer {
    const { room, userId, entry } = session.state;
    // A resumed session has its place in the room already and just gets the answer again. For a
    // new one, room.enter has to run before membersFor, because it fills the known members from
    // which the answer is made.
    if (!resumed) {
      // This also puts back a room that emptied between admit and greet and was therefore deleted
      // by ended.
      rooms.set(room.key, room);
      room.enter(session);
      media.enter(room.appId, room.roomId, userId);
      testHook.welcome(session);
    }
    return { entry, members: room.membersFor(session), journal: testMode };
  }

  const hub: SignallingHub<AvMember> = new SignallingHub({
    path: AV_PATH,
    greeting: 'enter',
    replacedEvent: 'removed',
    rates,
    log,
    admit,
    greet,
    operations: {
      exit: (session) => hub.end(session, 'left'),
      ping: () => undefined,
      role(session, data) {
        const { state } = session;
        if (data.role !== ANCHOR && data.role !== AUDIENCE) throw badRequest('There is no such role');
        state.role = data.role;
        // Becoming audience ends what the member was sending. Going back to ANCHOR restores
        // nothing: the client has to report its state anew.
        if (isSilenced(state)) state.room.publish(session, SILENT);
      },
      state(session, data) {
        const published = readPublishedState(data);
        if (isSilenced(session.state) && MEDIA_KINDS.some((kind) => published[kind])) {
          throw new SignallingRefusal(REFUSED_STATE, 'An audience member publishes nothing');
        }
        session.state.room.publish(session, published);
      },
      want(session, data) {
        if (!MEDIA_KINDS.includes(data.kind as MediaKind)) throw badRequest('There is no such track');
        const { room } = session.state;
        const want = { on: Boolean(data.on), small: Boolean(data.small), width: Number(data.width) || 0 };
        room.want(session, String(data.to), { kind: data.kind, ...want });
      },
      signal(session, { connection, description, candidate, renew, ...data }) {
        const { room, userId: from, links } = session.state;
        // The sender's id is taken from the session, so a client cannot signal under another name.
        const signal = { from, connection, description, candidate, renew };
        if (JSON.stringify(signal).length > LONGEST_SIGNAL) throw badRequest('The signal is too long');
        // Undefined for a member who has just left; the sender gets a "left" push anyway.
        const to = room.peerOf(session, String(data.to));
        if (!to) return;
        // A signal counts as a new link if it has a description, asks for renewal or names another
        // connection than the last one with this member. After connection 5, a bare candidate for
        // 5 is charged as "candidate", one for 6 as "link".
        const isNew = description || renew || links.get(to.key) !== connection;
        if (!rates.take(isNew ? 'link' : 'candidate', `${session.key} ${to.key}`))
          throw badRequest('Too many connections');
        // Noted only after the rate has allowed it, so a refused connection counts as new again at
        // the next try.
        links.set(to.key, connection);
        push(to, 'signal', signal);
      },
      command(session, { cmdId, text }) {
        const { room, userId, rights, commandRate } = session.state;
        if (!isAllowedCommand(cmdId, text)) throw badRequest('The command has a wrong number or is too long');
        // The rate comes last because take uses up an allowance: commands refused for role or
        // rights cost nothing.
        if (
          isSilenced(session.state) ||
          !MEDIA_KINDS.some((kind) => rights.toMembers[kind]) ||
          !commandRate.take()
        ) {
          throw new SignallingRefusal(
            REFUSED_COMMAND,
            'Only members who publish send commands, and not that many',
          );
        }
        room.command(session, cmdId, text);
        if (testMode) testHook.record(userId, [`sendCustomCmdMsg(${cmdId}, ${JSON.stringify(text)})`]);
      },
      journal: (session, { calls }) => {
        if (testMode) testHook.record(session.state.userId, calls);
      },
    },
    ended(session, reason) {
      // room.leave removes by user id, whichever session is stored under it, so a replaced session
      // has to end before its successor enters. The media side hears nothing of a replacement,
      // since the same user goes on.
      const { room, userId } = session.state;
      room.leave(session, LEAVE_REASONS[reason]);
      if (reason !== 'replaced') media.leave(room.appId, room.roomId, userId);
      if (room.isEmpty) rooms.delete(room.key);
    },
  });

  return { hubs: [hub], testHooks: { av: (method, body) => testHook.answer(hub, method, body) } };
};

/**
 * The audience role silences a member in LIVE_SCENE only; with scene 0 the same role may publish
 * as far as the rights allow.
 */
const isSilenced = ({ scene, role }: AvMember) => scene === LIVE_SCENE && role === AUDIENCE;
