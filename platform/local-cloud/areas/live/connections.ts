import { ConnectStates, ConnectTypes, LARGEST_STAGE, type StudentDevice } from '@common/live-messages';
import { Refusal, type CloudServices, type FieldValue } from '../../contract';
import { SECOND } from '../../world/clock';
import { find } from '../../world/find';
import type { Live } from '../../world/model';
import type { Connection, Studio } from '../../world/studio-model';
import { plainRefusal } from '../support/refusals';
import {
  createConnectionLists,
  isApplicant,
  isInvited,
  isUnderWay,
  newConnection,
  type Place,
} from './connection-lists';
import { textOf, type Studios } from './studios';

/** For every step of a connection. */
const ANSWER_WITHIN = 30 * SECOND;

export const answerUntil = ({ invited_at, agreed_at, accepted_at }: Connection): number =>
  Math.max(invited_at, agreed_at, accepted_at) + ANSWER_WITHIN;

/** Students hold a place from the invitation or the acceptance on. */
export function checkFreePlace({ stage, connections }: Studio): void {
  const students = Object.values(connections).filter((connection) => !isApplicant(connection));
  if (Object.keys(stage).length + students.length >= LARGEST_STAGE)
    throw plainRefusal('台上人数已满', 'The stage is full');
}

function checkPresent({ studio }: Place, userId: string): void {
  if (!studio.viewers[userId]?.online) throw new Refusal(3, { zh: '学员已离开', en: 'The student has left' });
}

/** One caller sends words, the others numbers. */
const modeOf = (value: FieldValue | undefined): 1 | 2 => (['2', 'voice'].includes(textOf(value)) ? 2 : 1);

/** Students who come on stage: they apply or are invited, are agreed on, and then their pictures arrive. */
export function createConnections({ world }: CloudServices, studios: Studios) {
  const deadlines = new Map<string, () => void>();

  const { applicants, connecting, stageEntries, entry, nameOf } = createConnectionLists(studios);
  const key = (live: Live, userId: string) => `${live.alive_id} ${userId}`;

  function stopClock(live: Live, userId: string): void {
    deadlines.get(key(live, userId))?.();
    deadlines.delete(key(live, userId));
  }

  function startClock(place: Place, userId: string, left = ANSWER_WITHIN): void {
    stopClock(place.live, userId);
    const expire = () => {
      delete place.studio.connections[userId];
      studios.sync(place.live, 'timeout_connect', { to_user_name: nameOf(place, userId) });
    };
    deadlines.set(key(place.live, userId), world.later(left, expire));
  }

  function remove({ live, studio }: Place, userId: string): Connection | undefined {
    const connection = studio.connections[userId];
    stopClock(live, userId);
    delete studio.connections[userId];
    return connection;
  }

  return {
    applicants,
    connecting,
    stageEntries,
    /** After a restart of the server. */
    goOn(place: Place): void {
      for (const [userId, connection] of Object.entries(place.studio.connections)) {
        if (isUnderWay(connection)) startClock(place, userId, answerUntil(connection) - world.now());
      }
    },

    /** What teachers do about a student's connection. */
    invite(place: Place, userId: string, mode: FieldValue | undefined): void {
      checkPresent(place, userId);
      if (place.studio.muted.includes(userId)) throw plainRefusal('该学员已被禁言', 'This student is muted');
      const connection = place.studio.connections[userId];
      // Teacher and student have asked each other at the same time, so both have agreed.
      if (connection && isApplicant(connection)) return this.agree(place, userId);
      if (connection) throw plainRefusal('该学员正在连麦中', 'This student is busy already');
      checkFreePlace(place.studio);
      place.studio.connections[userId] = newConnection(ConnectTypes.invited, modeOf(mode), world.now());
      startClock(place, userId);
      studios.sync(place.live, 'invite_connect', { timeout: ANSWER_WITHIN });
    },
    agree(place: Place, userId: string): void {
      checkPresent(place, userId);
      const connection = place.studio.connections[userId];
      if (!connection) throw plainRefusal('该申请已取消', 'This application is gone');
      // Another teacher was quicker.
      if (!isApplicant(connection)) return;
      checkFreePlace(place.studio);
      Object.assign(connection, { state: ConnectStates.agreed, agreed_at: world.now() });
      startClock(place, userId);
      studios.sync(place.live, 'agree_apply', { to_user_id: userId, timeout: ANSWER_WITHIN });
    },
    /** A student whom another teacher has accepted meanwhile stays. */
    refuseApplicant(place: Place, userId: string): void {
      const connection = place.studio.connections[userId];
      if (connection && !isApplicant(connection))
        throw plainRefusal('其他讲师已接受该申请', 'Another teacher has accepted this application');
      this.end(place, userId);
    },
    end(place: Place, userId: string): void {
      const connection = remove(place, userId);
      if (!connection) return;
      if (isApplicant(connection)) studios.sync(place.live, 'cancel_apply', { from_user_id: userId });
      else studios.sync(place.live, isInvited(connection) ? 'cancel_invite' : 'updateOnlineList');
    },
    /** A teacher turns a device off; nobody is seen or heard without his own word. */
    orderDevice(place: Place, userId: string, device: StudentDevice, isOn: boolean): void {
      const connection = find(place.studio.connections, userId);
      if (connection?.state !== ConnectStates.linked) return;
      if (isOn && !connection[device])
        connection.asked_for = [...new Set([...(connection.asked_for ?? []), device])];
      else if (!isOn) this.switchDevices(place, userId, { [device]: 0 });
    },
    /** Muting ends whatever there is. */
    mute(place: Place, userId: string): void {
      if (remove(place, userId)) studios.sync(place.live, 'updateOnlineList');
    },

    /** What students do about their own connection. */
    apply(place: Place, userId: string, mode: FieldValue | undefined): void {
      if (!place.studio.connect_switch)
        throw plainRefusal('讲师暂未开启连麦', 'The teacher takes no applications');
      if (place.studio.connections[userId]) return;
      place.studio.connections[userId] = newConnection(ConnectTypes.applied, modeOf(mode), world.now());
      const { connect_mode, user_name, avatar } = entry(place, userId, place.studio.connections[userId]!);
      studios.sync(place.live, 'apply_connect', [
        { from_user_id: userId, from_user_name: user_name, from_user_avatar: avatar, connect_mode },
      ]);
    },
    accept(place: Place, userId: string, mode?: FieldValue): void {
      const connection = place.studio.connections[userId];
      if (!connection || !isInvited(connection))
        throw plainRefusal('邀请已失效', 'There is no invitation any more');
      const before = connection.mode;
      const after = mode === undefined ? before : modeOf(mode);
      Object.assign(connection, { state: ConnectStates.agreed, accepted_at: world.now(), mode: after });
      startClock(place, userId);
      studios.sync(place.live, 'agree_invite', {
        prev_connect_mode: before,
        connect_mode: after,
        from_user_name: nameOf(place, userId),
        timeout: ANSWER_WITHIN,
      });
    },
    refuse(place: Place, userId: string): void {
      const connection = place.studio.connections[userId];
      if (!connection || !isInvited(connection)) return this.interrupt(place, userId);
      remove(place, userId);
      studios.sync(place.live, 'reject_connect', { connect_type: 2, from_user_name: nameOf(place, userId) });
    },
    connected(place: Place, userId: string): void {
      const connection = place.studio.connections[userId];
      if (!connection || connection.state === ConnectStates.waiting)
        throw plainRefusal('连麦已结束', 'There is no connection any more');
      if (connection.state === ConnectStates.linked) return;
      stopClock(place.live, userId);
      Object.assign(connection, { state: ConnectStates.linked, connected_at: world.now() });
      const fields = { ext_desc: 'connect_success', from_user_name: nameOf(place, userId) };
      studios.sync(place.live, 'updateOnlineList', fields);
    },
    /** A linked student's own camera and microphone. */
    switchDevices(place: Place, userId: string, devices: Partial<Pick<Connection, StudentDevice>>): void {
      const connection = place.studio.connections[userId];
      if (!connection) return;
      Object.assign(connection, devices);
      connection.asked_for = connection.asked_for?.filter((device) => !connection[device]);
      studios.sync(place.live, 'updateOnlineList', { action: 'switch_device' });
    },
    /** The student leaves, whatever he was waiting for. */
    interrupt(place: Place, userId: string): void {
      const connection = remove(place, userId);
      if (!connection) return;
      const name = nameOf(place, userId);
      if (isApplicant(connection)) studios.sync(place.live, 'cancel_apply', { from_user_id: userId });
      else if (isInvited(connection)) studios.sync(place.live, 'timeout_connect', { to_user_name: name });
      else
        studios.sync(place.live, 'updateOnlineList', { ext_desc: 'interrupt_connect', from_user_name: name });
    },
  };
}

export type Connections = ReturnType<typeof createConnections>;
