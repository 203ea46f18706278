import { BOARD_DATA } from '@common/live-messages';
import { needsFileMessage, type ImClient, type ImMessage } from '@platform/im/contract';

/** A member's drawing, as the whiteboard sends it to the others. */
export interface BoardRecord {
  value?: { boardId?: string; operator?: string; actions?: { action: number }[] };
}

/** A large record goes as a file. */
export function createBoardMessage(client: ImClient, groupId: string, record: unknown): ImMessage {
  const group = {
    to: groupId,
    conversationType: 'CONV_GROUP',
    priority: 'MSG_PRIORITY_NORMAL',
  } as const;
  const text = JSON.stringify(record);
  if (!needsFileMessage(text)) {
    const payload = { data: text, description: '', extension: BOARD_DATA };
    return client.createCustomMessage({ ...group, payload });
  }
  // The text once more as JSON: so other clients expect it.
  const file = new File([JSON.stringify(text)], BOARD_DATA, { type: 'text/plain' });
  return client.createFileMessage({ ...group, payload: { file } });
}

function readRecord(text: string, operator: string): BoardRecord | undefined {
  // Records that travel as a file may have been made into text twice.
  const parsed: unknown = JSON.parse(text);
  const record = typeof parsed === 'string' ? JSON.parse(parsed) : parsed;
  if (!record?.value || typeof record.value !== 'object') return undefined;
  // The sender counts as the one who drew, whatever name the record gives.
  return { ...record, value: { ...record.value, operator } };
}

async function loadText(address: string): Promise<string | undefined> {
  if (!/^https?:$/.test(new URL(address).protocol)) return undefined;
  const response = await fetch(address);
  if (!response.ok) throw new Error(`A large drawing could not be loaded: ${response.status}`);
  return response.text();
}

/** Passes on the record that a message carries, if any: at once, or when its file is loaded. */
export async function hearBoardMessage(
  message: ImMessage,
  pass: (record: BoardRecord) => void,
): Promise<void> {
  let text: string | undefined;
  if (message.type === 'TIMCustomElem' && message.payload.extension === BOARD_DATA) {
    text = message.payload.data;
  } else if (message.type === 'TIMFileElem' && message.payload.fileName === BOARD_DATA) {
    text = await loadText(message.payload.fileUrl);
  }
  const record = text === undefined ? undefined : readRecord(text, message.from);
  if (record) pass(record);
}
