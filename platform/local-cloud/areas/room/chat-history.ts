import { escapeText } from '@common/escaped-text';
import { isStudentId } from '@common/member-ids';
import { realIdOf } from '@common/message-id';
import type { WireMessage } from '../../../im/wire';
import { BIG_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import { quotedIn, saidIn } from '../../hubs/rights/class-chat';
import { find } from '../../world/find';
import type { ChatRow, Member, Room } from '../../world/room-model';

/** The history stands in memory, and is written anew with each change of the class. */
const MOST_CHARACTERS = 2_000_000;
/** Of a row beside its texts. */
const ROW_CHARACTERS = 150;

/** Ids come from the members' clients, too, and can be as long as a message. */
const sizeOf = (row: ChatRow) =>
  Object.values(row).reduce((size: number, text) => size + String(text).length, ROW_CHARACTERS);

/** A flood pushes out only itself: the oldest words of the student who fills most of the history go. */
function makeRoom(chat: ChatRow[]): void {
  const sizes = new Map<string, number>();
  let all = 0;
  for (const row of chat) {
    all += sizeOf(row);
    if (isStudentId(row.member_id)) {
      sizes.set(row.member_id, (sizes.get(row.member_id) ?? 0) + sizeOf(row));
    }
  }
  while (all > MOST_CHARACTERS) {
    const [talker] = [...sizes].reduce((one, other) => (other[1] > one[1] ? other : one), ['', 0]);
    const place = Math.max(
      0,
      chat.findIndex(({ member_id }) => member_id === talker),
    );
    const size = sizeOf(chat[place]!);
    all -= size;
    sizes.set(talker, (sizes.get(talker) ?? 0) - size);
    chat.splice(place, 1);
  }
}

export interface Said {
  id: string;
  content: string;
  /** Of the quoted message, as the author's client gives them. */
  srcId: string;
  srcUserId: string;
  srcUserName: string;
  srcContent: string;
}

/** From the quoted message itself; only the teaching side quotes what the history doesn't know. */
function quoteIn(chat: ChatRow[], author: string, { srcId, srcUserId, srcUserName, srcContent }: Said) {
  const quoted = srcId ? quotedIn(chat, srcId, srcUserId) : undefined;
  const isTaken = quoted || (srcId && !isStudentId(author));
  return {
    src_msg_id: isTaken ? srcId : '',
    src_user_id: isTaken ? srcUserId : '',
    src_user_name: quoted?.nick ?? (isTaken ? srcUserName : ''),
    src_msg_content: quoted?.content ?? (isTaken ? srcContent : ''),
  };
}

/** Keeps a message once: it may come over IM and over the gateway, and its author stores it as well. */
export function keepMessage({ chat }: Room, { user_id, user_name, avatar }: Member, said: Said): void {
  if (chat.some(({ id }) => id === said.id)) return;
  chat.push({
    id: said.id,
    member_id: user_id,
    nick: user_name,
    avatar,
    content: said.content,
    ...quoteIn(chat, user_id, said),
  });
  makeRoom(chat);
}

const asText = (value: unknown) => (typeof value === 'string' ? value : '');

/** The history has what the class has heard: nothing that a muted student says, and all that he has said before. */
export function keepHeardChat({ world, messenger }: CloudServices): void {
  messenger.onSaid((appId: string, message: WireMessage) => {
    const said = appId === BIG_CLASS_APP_ID ? saidIn(message) : undefined;
    if (!said) return;
    const lesson = Object.values(world.data.lessons).find(({ room_id }) => room_id === message.to);
    const author = find(lesson?.room?.members ?? {}, message.from);
    if (!lesson?.room || !author) return;
    keepMessage(lesson.room, author, {
      id: [lesson.id, message.from, realIdOf(message.ID)].join('-'),
      content: asText(said.allContent) || escapeText(asText(said.content)),
      srcId: asText(said.srcId),
      srcUserId: asText(said.srcUserId),
      srcUserName: asText(said.srcUserName),
      srcContent: asText(said.srcContent),
    });
  });
}
