/*
 * Takes a picture from a file or from the stored address, has it cut in a dialog, uploads the
 * result and hands the new address to change. take and cutAgain both end in cut and share one
 * guard, so two croppings can't overlap. The current background is read through a getter on each
 * use, because it may change while a dialog or an upload is open. Removing asks first and then
 * clears the address.
 */
import { useImage } from '@vueuse/core';
import { computed, ref } from 'vue';
import { t } from '@foundation/language';
import { answerOf, isConfirmed, toast } from '@foundation/ui';
import { getFileExtension } from '@foundation/utilities/text';
import { usePublicClass } from '../../page';
import type { MixBackground } from '../../store';
import { USUAL_COLOUR } from './palette';
import PictureCropper from './PictureCropper.vue';
import { layoutText } from './texts';

const KINDS = ['png', 'jpg', 'jpeg'];
/**
 * The check uses >=, so a file of exactly 5242880 bytes is refused too.
 */
const LARGEST_BYTES = 5 * 1024 * 1024;

/** A picture of the teacher's own as background, cut to the shape of the stream. */
export function useOwnBackground(
  background: () => MixBackground,
  change: (part: Partial<MixBackground>) => void,
) {
  const { services, ipc } = usePublicClass();
  const isUploading = ref(false);
  const address = computed(() => background().backgroundVal);
  // The getter makes a new address load anew. The empty onError keeps a failure quiet, while error
  // still holds it for isLost.
  const { error } = useImage(() => ({ src: address.value }), { onError() {} });
  /** The viewers would see nothing in its place. */
  const isLost = computed(() => Boolean(address.value && error.value));
  let isTaking = false;

  /** A second press while a picture is loaded would open a second dialog. */
  async function alone(task: () => Promise<void>): Promise<void> {
    if (isTaking) return;
    isTaking = true;
    // Released after a failure as well; otherwise no further picture could be taken.
    await task().finally(() => (isTaking = false));
  }

  async function take(file: File): Promise<void> {
    // Goes by the name alone, in any case: "A.PNG" passes. Content that is no picture is found out
    // in cut, when decoding fails.
    if (!KINDS.includes(getFileExtension(file.name).toLowerCase())) toast.error(layoutText('wrongKind'));
    else if (file.size >= LARGEST_BYTES) toast.error(t('l_image_size_tips'));
    else await alone(() => cut(file));
  }

  async function cut(source: Blob): Promise<void> {
    let picture: ImageBitmap;
    try {
      picture = await createImageBitmap(source);
    } catch {
      toast.error(layoutText('unreadable'));
      return;
    }
    const part = await answerOf<Blob | undefined>(PictureCropper, () => ({ picture }));
    // Frees the bitmap's memory, and must wait until the cropper has answered, since the dialog
    // works on it.
    picture.close();
    if (!part) return;
    isUploading.value = true;
    // Compared by identity below, so the getter must give a new object after each change, as the
    // computed in use-layout.ts does. If white is chosen during the upload, the address alone is
    // handed on and the type stays 'color'.
    const before = background();
    try {
      const file = new File([part], `${Date.now()}.jpg`, { type: part.type });
      const backgroundVal = await services.uploads.upload(file);
      // A colour that was chosen meanwhile stays.
      change(background() === before ? { type: 'background', backgroundVal } : { backgroundVal });
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      toast.error(layoutText('notUploaded'));
    } finally {
      isUploading.value = false;
    }
  }

  async function cutAgain(): Promise<void> {
    let stored: Blob;
    try {
      const response = await fetch(address.value);
      // fetch resolves for a 404 too, and its body would otherwise be passed on as a picture.
      if (!response.ok) throw new Error(`The picture could not be loaded: ${response.status}`);
      stored = await response.blob();
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      toast.error(layoutText('unreadable'));
      return;
    }
    await cut(stored);
  }

  async function remove(): Promise<void> {
    if (!(await isConfirmed({ title: t('l_del_pic'), confirmText: t('delete') }))) return;
    const isShown = background().type !== 'color';
    // With a colour on show just the address goes. With the picture on show the background falls
    // back to '#18191f'.
    change({ backgroundVal: '', ...(isShown ? { type: 'color', colorVal: USUAL_COLOUR } : {}) });
  }

  return { isUploading, isLost, take, cutAgain: () => alone(cutAgain), remove };
}
