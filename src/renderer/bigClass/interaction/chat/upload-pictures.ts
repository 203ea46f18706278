import { isPicture, type ContentItem } from '@classroom/chat';
import type { UploadFile } from '@foundation/courseware';
import { dataUrlToFile, fileMd5 } from '@foundation/utilities/files';
import type { CoursewareService } from '../../services/courseware/courseware-service';

type Uploads = Pick<CoursewareService, 'uploadFile'>;

async function upload(item: ContentItem, uploads: Uploads): Promise<ContentItem> {
  if (!isPicture(item) || !item.content.startsWith('data:')) return item;
  const [, kind] = /^data:image\/(\w+)/.exec(item.content) ?? [];
  // Its own name may say another kind, or none: students' pictures are known by their ending.
  const file: UploadFile = dataUrlToFile(item.content, `picture.${kind}`);
  file.md5 = await fileMd5(file);
  const { width, height } = await createImageBitmap(file);
  const address = await new Promise<string>((success, fail) => {
    const error = (reason: unknown, isRepeated: boolean) => void (isRepeated || fail(reason));
    void uploads.uploadFile(file, { success, error }).catch(fail);
  });
  // Receivers keep the picture's place free until it is loaded.
  return { ...item, content: `${address}?width=${width}&height=${height}` };
}

/** The same content with all pictures in the storage. */
export const uploadPictures = (items: readonly ContentItem[], uploads: Uploads): Promise<ContentItem[]> =>
  Promise.all(items.map((item) => upload(item, uploads)));
