import { BUBBLE_KINDS } from '@common/live-messages';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, Fields, FieldValue } from '../../contract';
import { readRecord } from '../../hubs/rights/live-chat';
import { liveAt, teachesIn } from '../../hubs/rights/may-enter';
import { addRecord, teacherRecord } from './chat';
import type { Studios } from './studios';
import { saidByViewer, type Viewers } from './viewers';

/** As a form would carry it. */
function asField(value: unknown): FieldValue {
  if (Array.isArray(value)) return value.map(asField);
  if (typeof value === 'object' && value) return asFields(value);
  return String(value ?? '');
}
const asFields = (record: object): Fields =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, asField(value)]));

/**
 * Keeps the talk that the viewers' group or the gateway has passed on. Its authors save it as well, but one whose
 * window closes just then can't, and whoever enters later would miss what all others have read.
 */
export function keepTalk({ world, messenger }: CloudServices, studios: Studios, viewers: Viewers): void {
  messenger.onMessage((appId, { type, to, from, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMTextElem') return;
    const live = liveAt(world, to);
    const place = live?.group_id === to ? viewers.place(live.alive_id) : undefined;
    const author = studios.teacherOf(from);
    if (!place || !author) return;
    const said = readRecord(payload.text);
    if (!said?.comment_id || typeof said.content_type !== 'number') return;
    if (BUBBLE_KINDS.includes(said.content_type)) return;
    if (teachesIn(world, place.live, from)) {
      const msg_state = said.is_show === 0 ? 1 : 0;
      addRecord(place, teacherRecord(asFields({ ...said, msg_state }), author, world.now()));
      return;
    }
    const record = saidByViewer(said);
    if (record) viewers.save(place, author, record);
  });
}
