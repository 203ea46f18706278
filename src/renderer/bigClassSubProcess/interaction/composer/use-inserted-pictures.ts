/*
 * Turns image files into picture parts and holds a draft to a fixed number of them. Pasted files
 * pass through the same check and compression as chosen ones, and the count is read from the field
 * each time.
 */
import type { DraftField, DraftPart } from '@foundation/chat';
import { toast } from '@foundation/ui';
import { compressImage } from '@foundation/utilities/files';
import { discussionText } from '../texts';

const MOST_PICTURES = 20;

/** Pictures that are chosen, pasted or captured for a draft. */
export function useInsertedPictures(field: () => DraftField, insert: (...parts: DraftPart[]) => void) {
  function hasRoomFor(count: number): boolean {
    const held = field()
      .read()
      .filter(({ kind }) => kind === 'picture').length;
    if (held + count <= MOST_PICTURES) return true;
    toast.error(discussionText('tooManyPictures'));
    return false;
  }

  async function addPictures(files: readonly File[]): Promise<void> {
    // All or none: with 18 pictures held, three more are refused together.
    if (!hasRoomFor(files.length)) return;
    try {
      // The results keep the order of the files, so `index` finds the right name. One failure
      // leaves out the whole batch.
      const addresses = await Promise.all(files.map(compressImage));
      insert(
        ...addresses.map(
          (address, index) => ({ kind: 'picture', address, name: files[index]!.name }) as const,
        ),
      );
    } catch {
      toast.error(discussionText('unreadable'));
    }
  }

  /** The browser itself pastes text: it keeps the lines, and can undo it. */
  function paste(event: ClipboardEvent): void {
    const { clipboardData } = event;
    if (clipboardData?.getData('text/plain')) return;
    event.preventDefault();
    const files = [...(clipboardData?.files ?? [])].filter(({ type }) => type.startsWith('image/'));
    if (files.length > 0) void addPictures(files);
  }

  return { hasRoomFor, addPictures, paste };
}
