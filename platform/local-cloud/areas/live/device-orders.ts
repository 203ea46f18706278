/*
 * Listens to the messages teachers send one another and carries out those that switch a student's
 * camera or microphone. A message passes only if its kind, its order, its room and its sender all
 * fit; the order then goes to connections, which decides what becomes of it.
 */
import { LIVE_SYNC, type StudentDevice } from '@common/live-messages';
import { parsedJson } from '@common/parsed-json';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { liveAt, teachesIn } from '../../hubs/rights/may-enter';
import type { Connections } from './connections';

const ORDERS: Record<string, { device: StudentDevice; field: string }> = {
  switchOthersCamera: { device: 'camera_on', field: 'cameraOn' },
  switchOthersMic: { device: 'mic_on', field: 'micOn' },
};

/** Students on stage are not in the teachers' group, where teachers say whose camera or microphone they switch. */
export function passDeviceOrders({ world, messenger }: CloudServices, connections: Connections): void {
  messenger.onMessage((appId, { type, to, from, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMCustomElem' || payload.extension !== LIVE_SYNC) return;
    // The description comes from the message, so only the table's own names count as orders.
    const order = Object.hasOwn(ORDERS, payload.description) && ORDERS[payload.description];
    const live = liveAt(world, to);
    // The live must have been found by its room, since the same words in another of its groups are
    // no order.
    if (!order || !live?.studio || live.room_id !== to || !teachesIn(world, live, from)) return;
    const data = parsedJson<Record<string, unknown>>(payload.data) ?? {};
    // Both 1 and '1' switch on; anything else, a missing field included, switches off.
    const isOn = Number(data[order.field]) === 1;
    connections.orderDevice({ live, studio: live.studio }, String(data.targetTeacherId), order.device, isOn);
    void world.changed();
  });
}
