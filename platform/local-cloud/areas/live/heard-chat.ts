/*
 * Overhears text messages in the viewers' group and files them in the chat history. The sender's
 * right to teach decides the way: teachers' messages become full teacher records, while those of
 * others are cut down to a few checked fields before viewers saves them. A message may also take
 * back an earlier one, which is handled before anything is kept.
 */
import { BUBBLE_KINDS } from '@common/live-messages';
import { decodeTextRecord } from '@common/text-record';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices, Fields, FieldValue } from '../../contract';
import { contentOf, isMessageId } from '../../hubs/rights/live-chat';
import { liveAt, teachesIn } from '../../hubs/rights/may-enter';
import { addRecord, takeBack, teacherRecord } from './chat-history';
import type { Studios } from './studios';
import type { Said, Viewers } from './viewers';

/** As a form would carry it. */
function asField(value: unknown): FieldValue {
  // Lists and records keep their shape and only the values inside turn into text: { a: 1, b:
  // [null] } becomes { a: '1', b: [''] }.
  if (Array.isArray(value)) return value.map(asField);
  if (typeof value === 'object' && value) return asFields(value);
  return String(value ?? '');
}
const asFields = (record: object): Fields =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, asField(value)]));

/** Undefined for what is not kept of viewers. */
function saidByViewer(record: Record<string, unknown>): Said | undefined {
  const { comment_id, content_type, type } = record;
  const org_msg_content = contentOf(record);
  // Without content or a valid id there is nothing to file.
  if (!org_msg_content || !isMessageId(comment_id)) return undefined;
  return {
    comment_id,
    content_type: Number(content_type),
    org_msg_content,
    type: type === 1 ? 1 : 0,
  };
}

/**
 * Keeps the talk that the viewers' group or the gateway has passed on, for members who enter later. Teachers' clients
 * save theirs as well, but one whose window closes just then can't.
 */
export function keepHeardChat({ world, messenger }: CloudServices, studios: Studios, viewers: Viewers): void {
  messenger.onMessage((appId, { type, to, from, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMTextElem') return;
    const live = liveAt(world, to);
    // The live must have been found by its viewers' group; talk in its other groups is not kept.
    const place = live?.group_id === to ? viewers.place(live.alive_id) : undefined;
    const author = studios.teacherOf(from);
    if (!place || !author) return;
    const said = decodeTextRecord(payload.text);
    // Stands before the next check because a recall need not carry a content_type.
    if (said?.system_action === 'deleteMineMsg') takeBack(place.studio, String(said.comment_id));
    if (!said?.comment_id || typeof said.content_type !== 'number') return;
    if (BUBBLE_KINDS.includes(said.content_type)) return;
    if (teachesIn(world, place.live, from)) {
      // Only an explicit is_show of 0 sets the state to 1; a message without the field gets 0.
      const msg_state = said.is_show === 0 ? 1 : 0;
      addRecord(place, teacherRecord(asFields({ ...said, msg_state }), author, world.now()));
      return;
    }
    const record = saidByViewer(said);
    if (record) viewers.save(place, author, record);
  });
}
