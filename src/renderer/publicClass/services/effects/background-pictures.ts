import { getFileExtension } from '@foundation/utilities/text';
import { publicClassIpc } from '../../bridge';
import { useBeautyModule } from '../../store';

interface BackgroundPicture {
  key: string;
  path: string;
  isOwn: boolean;
  /** The picture's file is not on this computer: it may be removed, and is never applied. */
  isLost?: boolean;
}

/** The time of its upload; it names a file here. */
export const ACCOUNT_KEY = /^\d+$/;
const KINDS = ['jpeg', 'jpg', 'png'];
const USUAL_COUNT = 7;
/** Nobody sees more of it behind a person. */
const LARGEST_WIDTH = 1920;
const SHRUNK = 0.9;

function usualPictures(): BackgroundPicture[] {
  return Array.from({ length: USUAL_COUNT }, (_, number) => {
    const key = `0${number}_virtual.jpeg`;
    const path = publicClassIpc.getStaticFilePath(`static/img/${key}`, 'platformStatic');
    return { key, path, isOwn: false };
  });
}

const accountPath = (key: string) => `${publicClassIpc.request('customVirtualPath')}${key}_upload.png`;
export const hasAccountPicture = (key: string) => publicClassIpc.request('fileExistsSync', accountPath(key));

const accountPictures = (): BackgroundPicture[] =>
  Object.keys(useBeautyModule().uploadBgMap).map((key) => {
    return { key, path: accountPath(key), isOwn: true, isLost: !hasAccountPicture(key) };
  });

/** Those that no account keeps. */
export function computerPictures(): BackgroundPicture[] {
  const folder = publicClassIpc.request('getStaticImg', '', 2);
  if (typeof folder === 'string') return [];
  return folder.files
    .filter((name) => KINDS.includes(getFileExtension(name)))
    .sort()
    .map((key) => ({ key, path: folder.filePath + key, isOwn: true }));
}

/** The program's own first. */
export const backgroundPictures = (): BackgroundPicture[] => [
  ...usualPictures(),
  ...(useBeautyModule().abvbUserConfig ? accountPictures() : computerPictures()),
];

/** On this computer, whether or not it is known already that the account keeps the pictures. */
function pathOf(key: string): string | undefined {
  if (ACCOUNT_KEY.test(key)) return hasAccountPicture(key) ? accountPath(key) : undefined;
  return [...usualPictures(), ...computerPictures()].find((one) => one.key === key)?.path;
}

/** Where the file of a picture is; undefined when it isn't there, or holds no picture. */
export async function readablePath(key: string): Promise<string | undefined> {
  const path = pathOf(key);
  if (!path) return undefined;
  try {
    const file = await fetch(window.shell.fileUrl(path));
    (await createImageBitmap(await file.blob())).close();
    return path;
  } catch {
    return undefined;
  }
}

/** The middle of a picture in the shape of the camera's. */
async function cut(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file);
  const width = Math.min(picture.width, Math.floor((picture.height * 16) / 9));
  const height = Math.min(picture.height, Math.floor((picture.width * 9) / 16));
  const scale = Math.min(SHRUNK, LARGEST_WIDTH / width);
  const canvas = document.createElement('canvas');
  canvas.width = Math.floor(width * scale);
  canvas.height = Math.floor(height * scale);
  const [left, top] = [Math.floor((picture.width - width) / 2), Math.floor((picture.height - height) / 2)];
  canvas.getContext('2d')!.drawImage(picture, left, top, width, height, 0, 0, canvas.width, canvas.height);
  picture.close();
  return canvas.toDataURL('image/png');
}

/** Copies a picture to the backgrounds of this computer or of the account; one at a time. */
export async function writeBackground(file: Blob, stamp: string, isAccounts: boolean): Promise<void> {
  const picture = await cut(file);
  const path = await new Promise<string | false>((resolve) => {
    const answer = isAccounts ? (`async-save-image-${stamp}` as const) : 'async-save-image';
    publicClassIpc.registerIpcEventOnce(answer, resolve);
    publicClassIpc.send(isAccounts ? 'saveImageGray' : 'saveImage', picture, stamp);
  });
  if (!path) throw new Error('The background could not be written');
}

/** Gives the key of the new picture. */
export async function addBackground(file: Blob): Promise<string> {
  const { abvbUserConfig, uploadBgMap } = useBeautyModule();
  const stamp = String(Date.now());
  await writeBackground(file, stamp, abvbUserConfig);
  if (!abvbUserConfig) return `${stamp}_upload.png`;
  uploadBgMap[stamp] = { name: stamp, path: '', localPath: null };
  return stamp;
}

export function removeBackground(key: string): void {
  const { abvbUserConfig, uploadBgMap } = useBeautyModule();
  if (abvbUserConfig) {
    delete uploadBgMap[key];
    publicClassIpc.request('removeFile', accountPath(key), 1);
  } else {
    publicClassIpc.request('removeFile', key);
  }
}
