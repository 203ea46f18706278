import { computed, shallowReactive } from 'vue';
import type { DraftPart } from '@foundation/chat';
import { t } from '@foundation/language';
import { copyPicture } from './copied-pictures';
import type { DraftPictures } from './draft-pictures';
import { hasPicture, isLost, partsOfMarkup } from './markup-parts';
import { LARGEST_PICTURE_BYTES } from './segments';
import { composerText } from './texts';

/** Photos of some phones, for one, no page can show. */
const SHOWN_TYPES = ['png', 'jpeg', 'gif', 'webp', 'bmp'].map((name) => `image/${name}`);
const isPicture = ({ type }: File) => SHOWN_TYPES.includes(type);

interface Draft {
  pictures: DraftPictures;
  insert(...parts: DraftPart[]): void;
  /** Keeps the place of the caret for parts that are still on their way. */
  reserve(): (parts: readonly DraftPart[]) => void;
  warn(text: string): void;
}

/** Pictures that are chosen, pasted or dropped into a draft. */
export function useInsertedFiles(draft: Draft) {
  /** Pictures of pasted pages on their way into the draft. */
  const copying = shallowReactive(new Set<Promise<void>>());
  const isCopying = computed(() => copying.size > 0);

  function addPictures(files: readonly File[]): void {
    const found = files.filter(isPicture);
    if (found.length < files.length) draft.warn(t('l_supportedPictureFormat'));
    const small = found.filter(({ size }) => size <= LARGEST_PICTURE_BYTES);
    if (small.length < found.length) draft.warn(t('l_pic_max_10M'));
    if (small.length === 0) return;
    draft.insert(
      ...small.map(
        (file) => ({ kind: 'picture', address: draft.pictures.add(file), name: file.name }) as const,
      ),
    );
  }

  /** Pictures of other pages are copied: their addresses may end, or be open to this computer alone. */
  async function copy(parts: readonly DraftPart[]): Promise<void> {
    const fill = draft.reserve();
    const copies = await Promise.all(
      parts.map(async (part) => {
        if (part.kind !== 'picture') return part;
        const picture = await copyPicture(part.address).catch(() => undefined);
        const isSmall = picture && picture.size <= LARGEST_PICTURE_BYTES;
        return isSmall ? { ...part, address: draft.pictures.add(picture) } : undefined;
      }),
    );
    const found = copies.filter((part) => part !== undefined);
    if (found.length < parts.length) draft.warn(composerText('notCopied'));
    fill(found);
  }

  /** Plain text is left to the browser: it keeps the lines, and can undo it. */
  function take(event: Event, data: DataTransfer | null): void {
    const parts = partsOfMarkup(data?.getData('text/html') ?? '');
    const files = [...(data?.files ?? [])];
    const text = data?.getData('text/plain');
    if (hasPicture(parts) && files.length === 0) {
      event.preventDefault();
      const task: Promise<void> = copy(parts).finally(() => copying.delete(task));
      copying.add(task);
      return;
    }
    // Beside a file stands its name, beside a picture its address, beside a part of a document a picture of it.
    const isOnlyPicture = parts.length > 0 && parts.every(({ kind }) => kind === 'picture');
    const isOnlyName = files.some(({ name }) => text === name);
    if (files.length === 0 && parts.some(isLost)) draft.warn(composerText('notCopied'));
    if (text && !isOnlyName && !isOnlyPicture) return;
    event.preventDefault();
    addPictures(files);
    // Some programs give markup alone.
    if (files.length === 0 && !text) draft.insert(...parts.filter(({ kind }) => kind === 'text'));
  }

  return {
    isCopying,
    async copied(): Promise<void> {
      while (isCopying.value) await Promise.allSettled(copying);
    },
    addPictures,
    take,
  };
}
