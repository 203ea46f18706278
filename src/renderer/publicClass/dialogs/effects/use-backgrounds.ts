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

/** What stands behind the teacher; a choice shows at once and is kept. */
export function useBackgrounds() {
  const { services, ipc } = usePublicClass();
  const { effects, sensorsLogService } = services;
  const pictures = ref(backgroundPictures());
  const chosen = ref(effects.background);
  const isAdding = ref(false);

  const report = (button: string) => sensorsLogService.click(button, { cmm3: '虚拟背景' });
  const nameOf = (key: string) => {
    if (!key) return '禁用虚拟背景';
    if (key === BLURRED) return '背景虚化';
    return pictures.value.find((one) => one.key === key)?.isOwn ? '使用自定义图片' : '默认图片';
  };

  function choose(key: string): void {
    if (effects.setBackground(key)) {
      chosen.value = key;
      report(nameOf(key));
    } else {
      toast.warning(t('l_fileLost'));
      pictures.value = backgroundPictures();
    }
  }

  async function add(file: File): Promise<void> {
    if (isAdding.value) return;
    if (effects.account.isFull) return void toast.error(t('l_virtualImageLimit'));
    if (!KIND.test(file.type)) return void toast.error(t('l_onlyImage'));
    if (file.size > LARGEST_BYTES) return void toast.error(t('l_imageMax10'));
    isAdding.value = true;
    try {
      const key = await addBackground(file);
      pictures.value = backgroundPictures();
      choose(key);
      report('上传图片');
      await effects.account.addPicture(key, file);
    } catch (error) {
      ipc.consoleLog(error, 'warn');
      toast.error(t('uploadFailReUploadMsg'));
    } finally {
      isAdding.value = false;
    }
  }

  function remove(key: string): void {
    if (chosen.value === key) choose('');
    removeBackground(key);
    effects.account.removePicture(key);
    pictures.value = backgroundPictures();
    // One that was gone already is as good as deleted.
    if (pictures.value.some((one) => one.key === key)) toast.error(effectsText('notRemoved'));
    else toast.success(t('l_backgroundDeleted'));
  }

  return { pictures, chosen, isAdding, choose, add, remove };
}
