/*
 * Moves a student's own connection through its states: applied or invited, then agreed, then
 * linked, or removed at any point. Each step checks the state it starts from, changes the stored
 * connection and then tells the clients through the studio's sync. The clocks limit how long an
 * agreed student may take to connect, so accepting starts one, connecting stops it and removal
 * goes through them. Steps that come twice or too late are either ignored or refused, depending on
 * whether the student needs to know.
 */
import { ConnectStates, ConnectTypes, type StudentDevice } from '@common/live-messages';
import type { CloudServices, FieldValue } from '../../contract';
import type { Connection } from '../../world/studio-model';
import { plainRefusal } from '../support/refusals';
import { ANSWER_WITHIN, type ConnectionClocks } from './connection-clocks';
import {
  isApplicant,
  isInvited,
  modeOf,
  newConnection,
  type ConnectionLists,
  type Place,
} from './connection-lists';
import type { Studios } from './studios';

/** What students do about their own connection. */
export function ownConnection(
  { world }: CloudServices,
  studios: Studios,
  { entry, nameOf }: ConnectionLists,
  clocks: ConnectionClocks,
) {
  return {
    apply(place: Place, userId: string, mode: FieldValue | undefined): void {
      if (!place.studio.connect_switch)
        throw plainRefusal('讲师暂未开启连麦', 'The teacher takes no applications');
      // A second application keeps the first one's time and mode, and one from an invited student
      // leaves the invitation as it is. No message is sent.
      if (place.studio.connections[userId]) return;
      place.studio.connections[userId] = newConnection(ConnectTypes.applied, modeOf(mode), world.now());
      // Read back from the stored connection, so the message carries the converted mode: voice
      // goes out as 2.
      const { connect_mode, user_name, avatar } = entry(place, userId, place.studio.connections[userId]!);
      studios.sync(place.live, 'apply_connect', [
        { from_user_id: userId, from_user_name: user_name, from_user_avatar: avatar, connect_mode },
      ]);
    },
    accept(place: Place, userId: string, mode?: FieldValue): void {
      const connection = place.studio.connections[userId];
      if (!connection || !isInvited(connection))
        throw plainRefusal('邀请已失效', 'There is no invitation any more');
      // Has to be read before the assignment below overwrites it, as the message reports both
      // modes.
      const before = connection.mode;
      const after = mode === undefined ? before : modeOf(mode);
      Object.assign(connection, { state: ConnectStates.agreed, accepted_at: world.now(), mode: after });
      // From now on he has to connect in time; the same limit is sent along as the timeout.
      clocks.start(place, userId);
      studios.sync(place.live, 'agree_invite', {
        prev_connect_mode: before,
        connect_mode: after,
        from_user_name: nameOf(place, userId),
        timeout: ANSWER_WITHIN,
      });
    },
    refuse(place: Place, userId: string): void {
      const connection = place.studio.connections[userId];
      // Without an open invitation a refusal counts as leaving, which also withdraws an
      // application. It uses this, so the method must be called on an object that has interrupt.
      if (!connection || !isInvited(connection)) return this.interrupt(place, userId);
      clocks.remove(place, userId);
      studios.sync(place.live, 'reject_connect', { connect_type: 2, from_user_name: nameOf(place, userId) });
    },
    connected(place: Place, userId: string): void {
      const connection = place.studio.connections[userId];
      // Waiting covers applications and invitations nobody has answered: a student can't link
      // himself before the agreement.
      if (!connection || connection.state === ConnectStates.waiting)
        throw plainRefusal('连麦已结束', 'There is no connection any more');
      // A repeated report keeps the first connected_at and sends nothing.
      if (connection.state === ConnectStates.linked) return;
      // Stopped first, or the time limit would still run for a student who is linked.
      clocks.stop(place.live, userId);
      Object.assign(connection, { state: ConnectStates.linked, connected_at: world.now() });
      const fields = { ext_desc: 'connect_success', from_user_name: nameOf(place, userId) };
      studios.sync(place.live, 'updateOnlineList', fields);
    },
    /** A linked student's own camera and microphone. */
    switchDevices(place: Place, userId: string, devices: Partial<Pick<Connection, StudentDevice>>): void {
      const connection = place.studio.connections[userId];
      if (!connection) return;
      Object.assign(connection, devices);
      // A device that is on now has fulfilled the teacher's request. With two asked for and one
      // switched on, the other stays asked for.
      connection.asked_for = connection.asked_for?.filter((device) => !connection[device]);
      studios.sync(place.live, 'updateOnlineList', { action: 'switch_device' });
    },
    /** The student leaves, whatever he was waiting for. */
    interrupt(place: Place, userId: string): void {
      // Takes the connection out and returns it, since its former state decides the message. With
      // none left there is nothing to tell, so leaving twice does no harm.
      const connection = clocks.remove(place, userId);
      if (!connection) return;
      const name = nameOf(place, userId);
      if (isApplicant(connection)) studios.sync(place.live, 'cancel_apply', { from_user_id: userId });
      else if (isInvited(connection)) studios.sync(place.live, 'timeout_connect', { to_user_name: name });
      else
        studios.sync(place.live, 'updateOnlineList', { ext_desc: 'interrupt_connect', from_user_name: name });
    },
  };
}
