import { computed, ref } from 'vue';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed, toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import {
  useMeetingListModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  type MixBackground,
} from '../../store';
import { backgroundOf } from '../../views/stage/use-background';
import { numberOfColour } from './palette';
import { layoutText } from './texts';

const PICTURE = 1;
const COLOUR = 2;
/** The server's words for a picture of more than 2 MB. */
const TOO_LARGE = '图片大小最大只支持2MB';

/** Background and layout of the viewers' picture. Nothing holds before it is saved. */
export function useLayout(close: () => void) {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();
  const bar = useStatusBarModule();

  const background = ref<MixBackground>({ ...room.finalType });
  const template = ref(bar.positionTemplate);
  const cameraSize = ref({ width: bar.cameraWidth, height: bar.cameraHeight });
  const isSaving = ref(false);
  let isTouched = false;

  /** With several people on stage the picture has a row of faces, and no place to choose. */
  const hasPositions = computed(() => !room.isRoundTable && useMeetingListModule().onStageList.length === 0);

  function change(part: Partial<MixBackground>): void {
    isTouched = true;
    background.value = { ...background.value, ...part };
  }

  async function load(): Promise<void> {
    try {
      const stored = backgroundOf(await services.room.getMixinBackground());
      // What the teacher has chosen meanwhile stays.
      if (isTouched) return;
      background.value = stored;
    } catch (error) {
      ipc.consoleLog(error, 'warn');
    }
  }
  void load();

  /** Before the own live begins another teacher may be sending. */
  async function mayChange(): Promise<boolean> {
    if (usePublicClassStore().inClass) return true;
    const { push_state } = await services.room.getRoundTableData();
    if (Number(push_state) !== 1) return true;
    return isConfirmed({
      title: t('l_teacher_confirmTop'),
      message: t('l_teacher_confirm'),
      confirmText: t('l_sure'),
    });
  }

  function place(position: number, size: { width: number; height: number }): void {
    bar.positionTemplate = position;
    bar.setCameraSize(size);
    bar.updateMixinPosition();
  }

  async function saveLayout(): Promise<void> {
    const before = {
      position: bar.positionTemplate,
      size: { width: bar.cameraWidth, height: bar.cameraHeight },
    };
    place(template.value, cameraSize.value);
    try {
      await services.run.updateTemplate();
    } catch (error) {
      place(before.position, before.size);
      throw error;
    }
  }

  async function save(): Promise<void> {
    if (isSaving.value) return;
    isSaving.value = true;
    const { type, colorVal, backgroundVal } = background.value;
    try {
      if (!(await mayChange())) return;
      await saveLayout();
      await services.room.saveBackground(type === 'color' ? COLOUR : PICTURE, {
        background_color: numberOfColour(colorVal),
        background_image: backgroundVal,
      });
      room.setFinalType(background.value);
      toast.success(t('l_set_success'));
      close();
    } catch (error) {
      const reason = failureText(error, layoutText('notSaved'));
      toast.error(reason === TOO_LARGE ? t('l_set_fail') : reason);
    } finally {
      isSaving.value = false;
    }
  }

  return { background, template, cameraSize, hasPositions, isSaving, change, save };
}
