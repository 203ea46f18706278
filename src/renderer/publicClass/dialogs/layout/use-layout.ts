import { computed, ref, shallowRef } from 'vue';
import { carryOut, failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { isConfirmed, toast, useLoad } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { usePublicClass } from '../../page';
import { liveCommands } from '../../services/api';
import { placeCamera } from '../../services/picture/kept-layout';
import {
  useMeetingListModule,
  useMulTeachersModule,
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
/** The dialog may be closed and opened again before the server has answered. */
const beginSaving = latestOnly();

/** Background and layout of the viewers' picture. Nothing holds before it is saved. */
export function useLayout(close: () => void) {
  const { services } = usePublicClass();
  const room = useRoomModule();
  const bar = useStatusBarModule();

  /** The stored colours, and the teacher's changes. */
  const stored = shallowRef<MixBackground>(room.finalType);
  const changes = shallowRef<Partial<MixBackground>>({});
  const background = computed<MixBackground>(() => ({ ...stored.value, ...changes.value }));
  const template = ref(bar.positionTemplate);
  const cameraSize = ref({ width: bar.cameraWidth, height: bar.cameraHeight });
  const isSaving = ref(false);

  /** With several people on stage the picture has a row of faces, and no place to choose. */
  const hasPositions = computed(() => !room.isRoundTable && useMeetingListModule().onStageList.length === 0);

  const change = (part: Partial<MixBackground>) => (changes.value = { ...changes.value, ...part });

  let isKnown = false;
  const { load, failure } = useLoad(
    () => liveCommands.getMixinBackground(),
    (answer) => {
      stored.value = backgroundOf(answer);
      isKnown = true;
    },
  );
  void load();

  const isMoved = () => template.value !== bar.positionTemplate || cameraSize.value.width !== bar.cameraWidth;
  const isRecoloured = () => Object.keys(changes.value).length > 0;

  /** Before the own live begins another teacher may be sending. */
  async function mayChange(): Promise<boolean> {
    const isLayoutLater = isMoved() && !useMulTeachersModule().mayLayOut;
    // A layout that waits until this teacher is on stage changes nobody's picture.
    if (usePublicClassStore().inClass || (isLayoutLater && !isRecoloured())) return true;
    const { push_state } = await liveCommands.getRoundTableData();
    if (push_state !== 1) return true;
    return isConfirmed({
      title: t('l_teacher_confirmTop'),
      message: isLayoutLater ? layoutText('onlyBackgroundNow') : t('l_teacher_confirm'),
      confirmText: t('l_sure'),
    });
  }

  /** False: the new layout waits until this teacher is on stage. */
  async function saveLayout(isLatest: () => boolean): Promise<boolean> {
    const before = {
      position: bar.positionTemplate,
      size: { width: bar.cameraWidth, height: bar.cameraHeight },
    };
    const waits = isMoved() && !useMulTeachersModule().mayLayOut;
    placeCamera(template.value, cameraSize.value);
    try {
      await services.layouts.send();
    } catch (error) {
      // One that was saved meanwhile stays.
      if (isLatest()) placeCamera(before.position, before.size);
      throw error;
    }
    return !waits;
  }

  /** Only with a change: it would undo another teacher's. */
  async function saveBackground(isLatest: () => boolean): Promise<void> {
    if (!isRecoloured()) return;
    // Colour and picture are stored together: one that isn't known here would be lost.
    if (!isKnown && !(await load())) throw new Error(failure.value);
    const saved = background.value;
    const { type, colorVal, backgroundVal } = saved;
    const send = () =>
      liveCommands.saveBackground(type === 'color' ? COLOUR : PICTURE, {
        background_color: numberOfColour(colorVal),
        background_image: backgroundVal,
      });
    const isThere = async () => {
      const there = backgroundOf(await liveCommands.getMixinBackground());
      const part = type === 'color' ? 'colorVal' : 'backgroundVal';
      return (there.type === type && there[part] === saved[part]) || undefined;
    };
    await carryOut<unknown>(send, isThere);
    if (isLatest()) room.setFinalType(saved);
  }

  async function save(): Promise<void> {
    if (isSaving.value) return;
    isSaving.value = true;
    try {
      if (!(await mayChange())) return;
      const isLatest = beginSaving();
      const isShown = await saveLayout(isLatest);
      await saveBackground(isLatest);
      if (isShown) toast.success(t('l_set_success'));
      else toast.info(layoutText('later'));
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
