/*
 * Turns two kinds of input into the messages that the hub passes on: readMessage checks what a
 * client has sent and rebuilds it field by field, while serverMessage and groupTip make the back
 * end's own. A client's value that breaks a rule ends in a SignallingRefusal with an IM error
 * code, so the caller gets either a full WireMessage or an exception. Both ways set the time here,
 * in whole seconds, and no state is kept between calls.
 */
import { randomBytes } from 'node:crypto';
import { BOARD_DATA } from '@common/live-messages';
import {
  ADMINISTRATOR,
  IM_ERROR_CODES,
  IM_FILES_PATH,
  LARGEST_MESSAGE_BYTES,
  type ElementType,
  type ImProfile,
  type Payloads,
  type WireMessage,
} from '../../../im/wire';
import { SignallingRefusal } from '../signalling';

const badMessage = (text: string) => new SignallingRefusal(IM_ERROR_CODES.badMessage, text);
/** Refuses other types instead of converting them, which would lose content silently. */
function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  // A missing field counts as an empty text, so optional ones may be left out. Where a value is
  // needed, the caller has to test for that, as readMessage does with ID and receiver.
  if (value === undefined || value === null) return '';
  throw badMessage('Only texts travel in messages');
}
const LONGEST_NAME = 200;
const LONGEST_ADDRESS = 2000;

function asShortText(value: unknown, most: number): string {
  // The limit itself still fits: a name of 200 characters passes, one of 201 is refused.
  const text = asText(value);
  if (text.length > most) throw badMessage(`A text of ${text.length} characters stands where ${most} fit`);
  return text;
}
/** A short text, as names and ids are. */
export const asName = (value: unknown) => asShortText(value, LONGEST_NAME);
export const asAddress = (value: unknown) => asShortText(value, LONGEST_ADDRESS);

export const isBoardRecord = ({ type, payload }: WireMessage) =>
  (type === 'TIMCustomElem' && payload.extension === BOARD_DATA) ||
  (type === 'TIMFileElem' && payload.fileName === BOARD_DATA);

const nowInSeconds = () => Math.floor(Date.now() / 1000);

/** Validates the payloads of clients. Notices and tips are missing: only the back end sends them. */
const PAYLOAD_READERS: Record<string, (payload: any, origin: string) => Payloads[ElementType]> = {
  // Each reader picks its fields by name, so whatever else a client adds is dropped here and
  // reaches nobody.
  TIMTextElem: ({ text }) => ({ text: asText(text) }),
  TIMCustomElem: ({ data, description, extension }) => ({
    data: asText(data),
    description: asText(description),
    extension: asText(extension),
  }),
  TIMFileElem({ fileName, fileSize, fileUrl }, origin) {
    const url = asText(fileUrl);
    // The slash after the path belongs to the test; without it, an address whose path merely
    // begins with the same letters would pass.
    if (!url.startsWith(`${origin}${IM_FILES_PATH}/`)) throw badMessage('The file was not uploaded here');
    // A size that is no number becomes 0, since NaN would turn into null in JSON.
    return { fileName: asText(fileName), fileSize: Number(fileSize) || 0, fileUrl: url };
  },
};

/** Validates a message; sender and time are set by the server. */
export function readMessage(value: any, sender: ImProfile, origin: string): WireMessage {
  const type = asText(value?.type);
  // Names that every object inherits, such as "constructor", are no readers, hence hasOwn. A
  // missing value ends here too, as its type is read as an empty text; the lines below may
  // therefore use value without a question mark.
  if (!Object.hasOwn(PAYLOAD_READERS, type)) throw badMessage(`Clients send no "${type}"`);
  if (!asName(value.ID) || !asName(value.to)) throw badMessage('A message needs an ID and a receiver');
  if (value.conversationType !== 'CONV_GROUP' && value.conversationType !== 'CONV_C2C') {
    throw badMessage('A message goes to a group or to a user');
  }
  const payload = PAYLOAD_READERS[type]!(value.payload ?? {}, origin);
  // Counts UTF-8 bytes of the values without their field names: the text "é" takes 2, and a file
  // size of 1000 takes 4 for its digits.
  const size = Object.values(payload).reduce((sum, part) => sum + Buffer.byteLength(String(part)), 0);
  if (size > LARGEST_MESSAGE_BYTES) {
    throw new SignallingRefusal(IM_ERROR_CODES.payloadTooLarge, 'The message is too long');
  }
  // Built anew instead of copied from value, so a sender, name or time that the client wrote has
  // no effect. A priority other than high becomes normal.
  return {
    ID: value.ID,
    from: sender.userID,
    to: value.to,
    nick: sender.nick,
    avatar: sender.avatar,
    conversationType: value.conversationType,
    priority: value.priority === 'MSG_PRIORITY_HIGH' ? 'MSG_PRIORITY_HIGH' : 'MSG_PRIORITY_NORMAL',
    time: nowInSeconds(),
    type,
    payload,
  } as WireMessage;
}

/** From the back end to a group. */
export function serverMessage<Type extends ElementType>(
  type: Type,
  groupId: string,
  payload: Payloads[Type],
  from = ADMINISTRATOR,
): WireMessage {
  // The 8 random bytes keep apart the ids of messages that one sender gets within the same
  // millisecond.
  return {
    ID: `${from}-${Date.now()}-${randomBytes(8).toString('hex')}`,
    from,
    to: groupId,
    nick: '',
    avatar: '',
    conversationType: 'CONV_GROUP',
    priority: 'MSG_PRIORITY_HIGH',
    time: nowInSeconds(),
    type,
    payload,
  } as WireMessage;
}

export const groupTip = (groupId: string, operationType: number, userId: string) =>
  serverMessage('TIMGroupTipElem', groupId, { operationType, userIDList: [userId] });
