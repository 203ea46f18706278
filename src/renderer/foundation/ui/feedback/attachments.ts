import { computed, onScopeDispose, reactive } from 'vue';
import type { TextKey } from '../../language';
import { fileMd5 } from '../../utilities/files';

/** Stores a file; `md5` names its content. An attempt that failed may still be followed by success. */
export type UploadFile = (
  file: File & { md5?: string },
  callbacks: { success(address: string): void; error(reason: unknown): void },
) => unknown;

interface Attachment {
  fileHash: string;
  fileType: 'image' | 'video';
  previewImageUrl: string;
  /** Whether the picture is still being uploaded. */
  isLoading: boolean;
  hasFailed: boolean;
  realUrl: string;
}

const MOST_ATTACHMENTS = 5;
const MEGABYTE = 1024 * 1024;

const KINDS = {
  image: { limit: 5 * MEGABYTE, tooLarge: 'moreThanPicturelimit', known: 'addedPicture' },
  video: { limit: 100 * MEGABYTE, tooLarge: 'videoExceedsLimit', known: 'addedVideo' },
} as const;

/** Pictures and videos of a report, uploaded as soon as they are added. */
export function useAttachments(upload: UploadFile, warn: (key: TextKey) => void) {
  const list = reactive<Attachment[]>([]);
  /** A queue: files are added one by one, so that duplicates are found. */
  let adding = Promise.resolve();

  async function add(file: File): Promise<void> {
    const fileType = file.type.includes('image') ? 'image' : 'video';
    const { limit, tooLarge, known } = KINDS[fileType];
    if (file.size >= limit) return warn(tooLarge);
    const fileHash = await fileMd5(file);
    if (list.some((item) => item.fileHash === fileHash)) return warn(known);
    if (list.length >= MOST_ATTACHMENTS) return warn('resourceLimitReached');

    const previewImageUrl = URL.createObjectURL(file);
    list.push({ fileHash, fileType, previewImageUrl, isLoading: true, hasFailed: false, realUrl: '' });
    const item = list.at(-1)!;
    upload(Object.assign(file, { md5: fileHash }), {
      success: (address) => Object.assign(item, { realUrl: address, isLoading: false, hasFailed: false }),
      error(reason) {
        item.hasFailed = true;
        console.error('An attachment could not be uploaded', reason);
      },
    });
  }

  /** Log and skip unreadable entries, such as folders or deleted files, and go on with the rest. */
  function tellUnreadable(reason: unknown): void {
    console.error('An attachment could not be read', reason);
    warn('uploadFailReUploadMsg');
  }

  function addAll(files: readonly File[]): Promise<void> {
    for (const file of files) adding = adding.then(() => add(file)).catch(tellUnreadable);
    return adding;
  }

  const release = (items: Attachment[]) => items.forEach((item) => URL.revokeObjectURL(item.previewImageUrl));
  onScopeDispose(() => release(list));

  return {
    list,
    isLoading: computed(() => list.some((item) => item.isLoading)),
    isFull: computed(() => list.length >= MOST_ATTACHMENTS),

    /** Takes as many as there is room for. */
    choose: (files: readonly File[]) => addAll(files.slice(0, MOST_ATTACHMENTS - list.length)),

    paste(event: ClipboardEvent): void {
      const files = [...(event.clipboardData?.files ?? [])];
      if (files.length === 0) return;
      // Copied pictures often come with their address as text, which must not be pasted.
      event.preventDefault();
      const room = MOST_ATTACHMENTS - list.length;
      void addAll(files.slice(0, room));
      if (files.length > room) warn('resourceLimitReached');
    },

    remove(item: Attachment): void {
      release(list.splice(list.indexOf(item), 1));
    },

    addressesOf: (fileType: Attachment['fileType']) =>
      list.filter((item) => item.fileType === fileType).map((item) => item.realUrl),
  };
}
