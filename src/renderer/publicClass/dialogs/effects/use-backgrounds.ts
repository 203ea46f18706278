/*
 * Lets the teacher pick, upload and delete the picture behind him and keeps the refs for the
 * dialog up to date. Each change of the background goes through choose, which hands the key to the
 * effects service and then reads the list and the selection back. An upload is stored first, then
 * chosen, then passed to the account; a deletion gives up the picture in use before it removes it.
 */
import { ref } from 'vue';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import {
  addBackground,
  backgroundPictures,
  removeBackground,
} from '../../services/effects/background-pictures';
import { BLURRED } from '../../services/effects/live-effects';
import { effectsText } from './texts';

const LARGEST_BYTES = 10 * 1024 * 1024;
const KIND = /^image\/(png|jpe?g)$/;

/** Backgrounds behind the teacher; a choice shows at once and is kept. */
export function useBackgrounds() {
  const { services, ipc } = usePublicClass();
  const { effects, sensorsLogService } = services;
  const pictures = ref(backgroundPictures());
  const chosen = ref(effects.background);
  const isAdding = ref(false);
  /** A chosen picture that isn't shown yet: one of the account may have to be fetched. */
  const awaited = ref<string>();

  const report = (button: string) => sensorsLogService.click(button, { cmm3: '虚拟背景' });
  const nameOf = (key: string) => {
    if (!key) return '禁用虚拟背景';
    if (key === BLURRED) return '背景虚化';
    return pictures.value.find((one) => one.key === key)?.isOwn ? '使用自定义图片' : '默认图片';
  };

  async function choose(key: string): Promise<void> {
    awaited.value = key;
    const outcome = await effects.setBackground(key);
    // By now a later choice owns awaited and chosen, so this call must not touch them.
    if (outcome === 'replaced') return;
    awaited.value = undefined;
    // Refreshed before nameOf looks up the key, since the reported name depends on isOwn in this
    // list.
    pictures.value = backgroundPictures();
    // Read back from the service instead of taken from key, so a choice that failed isn't shown as
    // chosen.
    chosen.value = effects.background;
    if (outcome === 'shown') report(nameOf(key));
    else toast.warning(t('l_fileLost'));
  }

  async function add(file: File): Promise<void> {
    if (isAdding.value) return;
    if (effects.account.isFull) return void toast.error(t('l_virtualImageLimit'));
    if (!KIND.test(file.type)) return void toast.error(t('l_onlyImage'));
    // A file of exactly 10 * 1024 * 1024 = 10485760 bytes still passes; one byte more is refused.
    if (file.size > LARGEST_BYTES) return void toast.error(t('l_imageMax10'));
    isAdding.value = true;
    try {
      const key = await addBackground(file);
      pictures.value = backgroundPictures();
      await choose(key);
      report('上传图片');
      // Comes last so that the choice needn't wait for the account. isAdding stays true until this
      // ends, and further calls of add return at once.
      await effects.account.addPicture(key, file);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      toast.error(t('uploadFailReUploadMsg'));
    } finally {
      isAdding.value = false;
    }
  }

  async function remove(key: string): Promise<void> {
    // The empty key turns the background off, so the picture is no longer in use when it is
    // removed.
    if (chosen.value === key) await choose('');
    removeBackground(key);
    effects.account.removePicture(key);
    pictures.value = backgroundPictures();
    // One that was gone already is as good as deleted.
    if (pictures.value.some((one) => one.key === key)) toast.error(effectsText('notRemoved'));
    else toast.success(t('l_backgroundDeleted'));
  }

  return { pictures, chosen, awaited, isAdding, choose, add, remove };
}
