import { ConnectStates, ConnectTypes, LARGEST_STAGE, type StudentDevice } from '@common/live-messages';
import { Refusal, type CloudServices, type FieldValue } from '../../contract';
import { find } from '../../world/find';
import type { Studio } from '../../world/studio-model';
import { plainRefusal } from '../support/refusals';
import { ANSWER_WITHIN, answerUntil, createConnectionClocks } from './connection-clocks';
import {
  createConnectionLists,
  isApplicant,
  isInvited,
  isUnderWay,
  modeOf,
  newConnection,
  type Place,
} from './connection-lists';
import { ownConnection } from './own-connection';
import type { Studios } from './studios';

/** Students hold a place from the invitation or the acceptance on. */
export function checkFreePlace({ stage, connections }: Studio): void {
  const students = Object.values(connections).filter((connection) => !isApplicant(connection));
  if (Object.keys(stage).length + students.length >= LARGEST_STAGE)
    throw plainRefusal('台上人数已满', 'The stage is full');
}

function checkPresent({ studio }: Place, userId: string): void {
  if (!studio.viewers[userId]?.online) throw new Refusal(3, { zh: '学员已离开', en: 'The student has left' });
}

/**
 * Students who come on stage: they apply or are invited, are agreed on, and then their pictures arrive. Beside what
 * teachers do about it stands what students do themselves.
 */
export function createConnections(services: CloudServices, studios: Studios) {
  const { world } = services;
  const lists = createConnectionLists(studios);
  const { applicants, connecting, stageEntries, nameOf } = lists;
  const clocks = createConnectionClocks(services, (place, userId) =>
    studios.sync(place.live, 'timeout_connect', { to_user_name: nameOf(place, userId) }),
  );

  return {
    ...ownConnection(services, studios, lists, clocks),
    applicants,
    connecting,
    stageEntries,
    /** After a restart of the server. */
    goOn(place: Place): void {
      for (const [userId, connection] of Object.entries(place.studio.connections)) {
        if (isUnderWay(connection)) clocks.start(place, userId, answerUntil(connection) - world.now());
      }
    },

    invite(place: Place, userId: string, mode: FieldValue | undefined): void {
      checkPresent(place, userId);
      if (place.studio.muted.includes(userId)) throw plainRefusal('该学员已被禁言', 'This student is muted');
      const connection = place.studio.connections[userId];
      // Teacher and student have asked each other at the same time, so both have agreed.
      if (connection && isApplicant(connection)) return this.agree(place, userId);
      if (connection) throw plainRefusal('该学员正在连麦中', 'This student is busy already');
      checkFreePlace(place.studio);
      place.studio.connections[userId] = newConnection(ConnectTypes.invited, modeOf(mode), world.now());
      clocks.start(place, userId);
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
      clocks.start(place, userId);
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
      const connection = clocks.remove(place, userId);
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
      if (clocks.remove(place, userId)) studios.sync(place.live, 'updateOnlineList');
    },
  };
}

export type Connections = ReturnType<typeof createConnections>;
