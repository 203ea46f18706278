import { atMost } from '@common/at-most';
import { bigClassIpc } from '@classroom/bridge';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { dataUrlToFile } from '@foundation/utilities/files';
import { formatDate } from '@foundation/utilities/time';
import type { ServicesRoot } from '../../services/services-root';

const DOWNLOAD_MS = 30_000;
/** No file system takes all of these in a name; the browser would save it under another one. */
const RESERVED = /^[\s.]+|[\\/:*?"<>|\p{Cc}]/gu;

export const boardFileName = (title: string, date: Date): string =>
  `${title.replace(RESERVED, '_')}_${formatDate('yyyyMMdd', date)}.png`;

/** True once the browser has the whole file. */
function downloaded(name: string): Promise<boolean> {
  return new Promise((resolve) => {
    const finish = (isComplete: boolean) => {
      clearTimeout(timer);
      stop();
      resolve(isComplete);
    };
    const timer = setTimeout(() => finish(false), DOWNLOAD_MS);
    const stop = bigClassIpc.registerIpcEvent('boardDownloadFinished', ({ state, fileName }) => {
      if (fileName === name) finish(state === 'completed');
    });
  });
}

/** The browser tells only the names of the files that it has saved, and two can have the same one. */
const inTurn = atMost(1);

async function download(image: string, name: string): Promise<boolean> {
  const address = URL.createObjectURL(dataUrlToFile(image, name));
  const finished = downloaded(name);
  Object.assign(document.createElement('a'), { href: address, download: name }).click();
  const isSaved = await finished;
  URL.revokeObjectURL(address);
  return isSaved;
}

/** Saves a picture of the board on this computer. Nobody draws here meanwhile. */
export async function saveBoard({ quorvoBoard: board, lesson }: ServicesRoot): Promise<void> {
  if (!board) return;
  const saving = toast.info({ message: t('c_savingHandler'), stay: true });
  board.setDrawEnable(false, true);
  let isSaved = false;
  try {
    const name = boardFileName(lesson.getLessonData('title').title, new Date());
    const image = await board.snapshot();
    isSaved = await inTurn(() => download(image, name));
  } catch (error) {
    bigClassIpc.consoleLog(error, 'error');
  }
  board.setDrawEnable(true, true);
  saving.close();
  if (isSaved) toast.success(t('c_downloadComplete'));
  else toast.error(t('c_downloadFailed'));
}
