import { UnreadableDocument } from './problems';

/** Formats that are told apart by their content; `text`: whatever else a word processor can open. */
export type DocumentFormat = 'pdf' | 'pptx' | 'docx' | 'ppt' | 'doc' | 'text';

const HEAD_BYTES = 1024;
const ZIP = 'PK\x03\x04';
const COMPOUND_FILE = Buffer.from('d0cf11e0a1b11ae1', 'hex');
/** Begins the main stream since Word 97; flags stand behind it. */
const WORD_HEAD = Buffer.from('eca5c100', 'hex');
const WORD_FLAGS_OFFSET = 10;
const WORD_ENCRYPTED = 0x100;
/** Stands in the "Current User" stream of an encrypted PowerPoint file. */
const POWERPOINT_ENCRYPTED = Buffer.from('dfc4d1f3', 'hex');

const streamName = (name: string) => Buffer.from(name, 'utf16le');

/** Files that programs wrote before 2007, and encrypted newer ones. */
function compoundFormat(file: Buffer): DocumentFormat {
  if (file.includes(streamName('EncryptedPackage'))) throw new UnreadableDocument('password');
  if (file.includes(streamName('PowerPoint Document'))) {
    if (file.includes(POWERPOINT_ENCRYPTED)) throw new UnreadableDocument('password');
    return 'ppt';
  }
  if (!file.includes(streamName('WordDocument'))) throw new UnreadableDocument('damaged');
  const head = file.indexOf(WORD_HEAD);
  const flags = head > 0 ? file.readUInt16LE(head + WORD_FLAGS_OFFSET) : 0;
  if (flags & WORD_ENCRYPTED) throw new UnreadableDocument('password');
  return 'doc';
}

export const isPdf = (bytes: Uint8Array): boolean =>
  Buffer.from(bytes.subarray(0, HEAD_BYTES)).includes('%PDF-');

/** The name of a file may lie: who renames an old presentation hasn't converted it. */
export function formatOf(bytes: Uint8Array): DocumentFormat {
  if (bytes.length === 0) throw new UnreadableDocument('empty');
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
  const head = file.subarray(0, HEAD_BYTES);
  if (isPdf(bytes)) return 'pdf';
  if (head.indexOf(COMPOUND_FILE) === 0) return compoundFormat(file);
  if (head.indexOf(ZIP) === 0) {
    if (file.includes('ppt/presentation.xml')) return 'pptx';
    if (file.includes('word/document.xml')) return 'docx';
    throw new UnreadableDocument('damaged');
  }
  if (head.includes(0)) throw new UnreadableDocument('damaged');
  return 'text';
}
