import type { WireMessage } from '../../../im/wire';
import type { World } from '../../world/world';
import { liveAt, teachesIn } from './may-enter';

type ChatRecord = Record<string, unknown>;

/**
 * A live's chat record as the others get it; undefined: not at all. A viewer has the own name and no teacher's
 * marks, and sends no system records, which clients obey without asking who sent them.
 */
export function liveRecord(
  world: World,
  groupId: string,
  userId: string,
  record: ChatRecord,
): ChatRecord | undefined {
  const live = liveAt(world, groupId);
  if (!live || teachesIn(world, live, userId)) return record;
  const { switches, muted, viewers } = live.studio ?? {};
  if (switches?.forbid_talk || muted?.includes(userId) || 'system_type' in record) return undefined;
  const viewer = viewers?.[userId];
  return {
    ...record,
    user_id: userId,
    user_type: 0,
    user_title: '',
    ...(viewer ? { wx_nickname: viewer.nickname, wx_avatar: viewer.avatar } : {}),
  };
}

export function readRecord(text: string): ChatRecord | undefined {
  // Some clients encode the text as if it stood in an address.
  for (const decode of [String, decodeURIComponent]) {
    try {
      const record = JSON.parse(decode(text));
      if (typeof record === 'object' && record && !Array.isArray(record)) return record;
    } catch {
      // not in this form
    }
  }
  return undefined;
}

/** The same for a message in the viewers' group: viewers send chat records and nothing else. */
export function liveMessage(world: World, message: WireMessage): WireMessage | undefined {
  const live = liveAt(world, message.to);
  if (!live || teachesIn(world, live, message.from)) return message;
  const record = message.type === 'TIMTextElem' && readRecord(message.payload.text);
  const checked = record && liveRecord(world, message.to, message.from, record);
  return checked ? ({ ...message, payload: { text: JSON.stringify(checked) } } as WireMessage) : undefined;
}
