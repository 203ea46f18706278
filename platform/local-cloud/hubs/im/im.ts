/*
 * Serves the IM protocol through a `SignallingHub`: `admit` checks a login, and the operations
 * join and quit groups, send messages and change profiles. A send is read, compared with the ids
 * delivered lately, and given to `deliver`, which asks the rate limits and the app's own check
 * before it pushes to one receiver or to a group. `ImGroups` reports who comes and goes, which
 * becomes tips for the group and calls of the listeners. Profiles and delivered ids are held in
 * memory.
 */
import {
  ADMINISTRATOR,
  GroupTip,
  IM_ERROR_CODES,
  IM_PATH,
  type ImProfile,
  type ImRequests,
  type WireMessage,
} from '../../../im/wire';
import { ERROR_CODES } from '../../../signalling/wire';
import { BIG_CLASS_APP_ID, PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { AreaFactory } from '../../contract';
import { createImFiles } from './files';
import { ImGroups, push, type ImMember, type ImSession } from './groups';
import { asAddress, asName, groupTip, isBoardRecord, readMessage } from './messages';
import { createMessenger, type GoneListener } from './messenger';
import { ImTestHook } from './test-hook';
import { Visits } from '../../visits';
import { classMessage } from '../rights/class-chat';
import { studentOf } from '../rights/class-members';
import { liveMessage, mayTalk, watchedLive } from '../rights/live-chat';
import { mayEnter } from '../rights/may-enter';
import { SignallingHub, SignallingRefusal } from '../signalling';

/** Messages repeated within this time, after a lost answer, are not delivered again. */
const REMEMBER_IDS_MS = 2 * 60_000;

/**
 * Clients may leave out each field, so the operations have to test or convert what they use.
 */
type Data<Op extends keyof ImRequests> = Partial<NonNullable<ImRequests[Op]['data']>>;

/** IM server: logins, groups, messages and profiles, and the `messenger` through which the back end writes. */
export const createImHub: AreaFactory = (services) => {
  const { signatures, log, world, testMode, origin, rates } = services;
  const profiles = new Map<string, ImProfile>();
  const deliveredIds = new Map<string, number>();
  // The messenger is given this same array, and `gone` reads it at each call, so listeners added
  // later are heard too.
  const goneListeners: GoneListener[] = [];
  const testHook = new ImTestHook();
  // By app: a check returns the message to deliver in place of the given one, or undefined to
  // refuse it. Messages of other apps go on as they are.
  const checks: Record<string, (message: WireMessage) => WireMessage | undefined> = {
    [BIG_CLASS_APP_ID]: (message) => classMessage(world, message),
    [PUBLIC_CLASS_APP_ID]: (message) => liveMessage(world, message),
  };

  const visits = new Visits(world);
  const liveOf = (appId: string, groupId: string, userId: string) =>
    appId === PUBLIC_CLASS_APP_ID ? watchedLive(world, groupId, userId) : undefined;

  const groups = new ImGroups({
    joined(group, userId) {
      // A viewer of a live whose visit goes on causes no new tip. `ImGroups` calls this before it
      // adds the session, so the newcomer isn't sent the tip about itself.
      const isBack = liveOf(group.appId, group.id, userId) && visits.goesOn(`${group.id} ${userId}`);
      if (!isBack) group.send(groupTip(group.id, GroupTip.joined, userId));
    },
    gone(appId, groupId, userId, hasLeft) {
      visits.end(`${groupId} ${userId}`);
      // The group is deleted already if this was its last member; the listeners are called all the
      // same.
      groups.find(appId, groupId)?.send(groupTip(groupId, GroupTip.left, userId));
      for (const listener of goneListeners) listener(appId, groupId, userId, hasLeft);
      void world.changed();
    },
  });

  const keyOf = (appId: string, userId: string) => `${appId}/${userId}`;

  function profileOf({ key, state }: ImSession): ImProfile {
    // Until `profile` has stored one, each call makes a new default, so changes to it are lost
    // unless they are put into the map.
    return profiles.get(key) ?? { userID: state.userId, nick: '', avatar: '', role: 0 };
  }

  function admit(data: Data<'login'>) {
    const appId = String(data.appId ?? '');
    const userId = String(data.userId ?? '');
    // The administrator's name is refused whatever the signature.
    const isKnown = userId !== ADMINISTRATOR && signatures.verify(appId, userId, String(data.userSig ?? ''));
    if (!isKnown) throw new SignallingRefusal(ERROR_CODES.badSignature, 'The signature is not valid');
    return { key: keyOf(appId, userId), state: { appId, userId, groups: new Set() } as ImMember };
  }

  function wasDelivered(id: string): boolean {
    const now = Date.now();
    // Ids are added in the order of delivery, so the first one that is young enough ends the
    // clean-up: of entries 150, 130 and 10 seconds old, the first two go and the loop stops at the
    // third.
    for (const [old, at] of deliveredIds) {
      if (now - at < REMEMBER_IDS_MS) break;
      deliveredIds.delete(old);
    }
    return deliveredIds.has(id);
  }

  function mayFollow(appId: string, message: WireMessage): boolean {
    const { from, to, type } = message;
    const live = liveOf(appId, to, from);
    if (live) return mayTalk(rates, live, from);
    const isStudent = appId === BIG_CLASS_APP_ID && studentOf(world, from);
    // Whatever a student of a big class sends counts as a message, even when it isn't text, except
    // board records, which count as flow for everybody.
    const isText = isStudent || type === 'TIMTextElem';
    return rates.take(isText && !isBoardRecord(message) ? 'message' : 'flow', `im ${from}`);
  }

  function deliver(session: ImSession, given: WireMessage): void {
    const { appId } = session.state;
    // Asked before the app's check, so messages that the check refuses count towards the limit
    // too.
    if (!mayFollow(appId, given)) {
      throw new SignallingRefusal(IM_ERROR_CODES.rateLimit, 'Too many messages a second');
    }
    const message = checks[appId] ? checks[appId](given) : given;
    if (!message) throw new SignallingRefusal(IM_ERROR_CODES.notAllowed, 'This member may not write that');
    if (message.conversationType === 'CONV_C2C') {
      // Nothing is stored for a receiver who has no session, and the sender gets the usual answer.
      // A message to oneself isn't echoed.
      const receiver = hub.sessionOf(keyOf(appId, message.to));
      if (receiver && receiver !== session) push(receiver, message);
      return;
    }
    const group = groups.find(appId, message.to);
    // The session counts, not the user: a client that has logged in anew must join again before it
    // writes.
    if (!group?.members.has(session)) {
      throw new SignallingRefusal(IM_ERROR_CODES.notInGroup, 'Only members write to a group');
    }
    group.send(message, session);
    services.messenger.passedOn(appId, message);
  }

  const hub: SignallingHub<ImMember> = new SignallingHub({
    path: IM_PATH,
    greeting: 'login',
    replacedEvent: 'kicked',
    rates,
    log,
    admit,
    greet: profileOf,
    operations: {
      logout: (session) => hub.end(session, 'left'),
      join: (session, { groupId }: Data<'join'>) => {
        if (!asName(groupId)) throw new SignallingRefusal(ERROR_CODES.badRequest, 'Which group?');
        const { appId, userId } = session.state;
        if (!mayEnter(world, appId, String(groupId), userId, 'group')) {
          throw new SignallingRefusal(
            IM_ERROR_CODES.notInGroup,
            'This group is for the members of its class',
          );
        }
        // Comes after the right to enter is checked, so refused joins use up no entries, while
        // repeated ones do.
        if (!rates.take('entry', `groups ${session.key}`)) {
          throw new SignallingRefusal(IM_ERROR_CODES.rateLimit, 'Too many entries');
        }
        return { already: !groups.join(session, String(groupId)) };
      },
      quit(session, { groupId }: Data<'quit'>) {
        const group = groups.find(session.state.appId, String(groupId));
        if (group?.members.has(session)) groups.leave(session, group, 'left');
      },
      send(session, data: Data<'send'>) {
        testHook.checkSend(session.state.userId);
        const message = readMessage(data.message, profileOf(session), origin());
        // The session's key is part of the id, so the same message ID from two users doesn't make
        // the second one a repeat.
        const id = `${session.key} ${message.ID}`;
        if (!wasDelivered(id)) {
          deliver(session, message);
          // Remembered only once `deliver` has returned: if it throws, the client can send the
          // same message again and have it treated as new.
          deliveredIds.set(id, Date.now());
          if (testMode) testHook.record(message);
        }
        return { time: message.time };
      },
      profile(session, { nick, avatar, role }: Data<'profile'>) {
        const profile = profileOf(session);
        // Fields that are missing or of another type keep their old value, so a client can change
        // one alone.
        if (typeof nick === 'string') profile.nick = asName(nick);
        if (typeof avatar === 'string') profile.avatar = asAddress(avatar);
        if (typeof role === 'number') profile.role = role;
        profiles.set(session.key, profile);
        return profile;
      },
    },
    ended(session, reason) {
      // `leave` deletes from this same set, so the loop runs over a copy.
      for (const group of [...session.state.groups]) groups.leave(session, group, reason);
    },
  });

  const messenger = createMessenger(groups, goneListeners, testMode ? testHook : undefined);
  return {
    hubs: [hub],
    raw: [createImFiles(services)],
    messenger,
    testHooks: { im: testHook.answerer(hub, groups, messenger) },
    // Stops the timers of replaced sessions, so that no departure is reported after the end.
    close: () => groups.close(),
  };
};
