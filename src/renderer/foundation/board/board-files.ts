import type { Whiteboard } from '@platform/whiteboard';
import type { FileRow } from '../courseware';

/** The board's own blank file: never listed, never deleted. */
export const DEFAULT_FILE = '#DEFAULT';

/** The same file may be known by its plain and by its secure address. */
function addressKey(address: string): string | undefined {
  return /^https?:\/\/(.+)$/is.exec(address)?.[1];
}

/** Where the board loads a file from. */
export const boardAddress = ({ resultUrl, fileUrl }: FileRow): string => resultUrl || fileUrl;

const withoutQuery = (address: string) => address.split('?', 1)[0]!;

export interface BoardContent {
  /** File that is shown. */
  current: string;
  files: readonly { fid: string; downloadURL: string }[];
  /** On one page, usually the shown one. */
  elements: readonly { url: string }[];
}

/** The board's file that was made from a courseware file. */
export function fileOnBoard({ files }: BoardContent, row: FileRow): string | undefined {
  const key = addressKey(boardAddress(row));
  return key === undefined
    ? undefined
    : files.find(({ downloadURL }) => addressKey(downloadURL) === key)?.fid;
}

/** Music and pictures are no files of the board but elements on one of its pages. */
export function countElements({ elements }: BoardContent, address: string): number {
  const key = addressKey(withoutQuery(address));
  if (key === undefined) return 0;
  return elements.filter(({ url }) => addressKey(withoutQuery(url ?? '')) === key).length;
}

export const contentOf = (board: Whiteboard, page?: string): BoardContent => ({
  current: board.getCurrentFile(),
  files: board.getFileInfoList(),
  elements: board.getElementList(page),
});
