/*
 * Drives the beauty settings: a switch, the open group, the selected item and one slider for its
 * strength. Every change of a strength or of the switch ends in apply, which hands the switch and
 * a copy of the strengths to the effects service; the slider is slowed down on the way. Remembered
 * strengths are held apart from the current ones and kept in LocalStore, so an item that choose
 * has set to 0 can get its old value back.
 */
import { computed, ref } from 'vue';
import { t } from '@foundation/language';
import { LocalStore } from '@foundation/settings';
import { isConfirmed } from '@foundation/ui';
import { limitRate } from '@foundation/utilities/rate-limits';
import { usePublicClass } from '../../page';
import { readBeauty, readRemembered } from '../../services/effects/beauty-config';
import {
  BEAUTY_GROUPS,
  USUAL_BEAUTY,
  usualStrength,
  type BeautyItem,
  type Strengths,
} from '../../services/effects/beauty-items';

/** The picture follows a moving slider at this pace. */
const PACE_MS = 150;

/** Every change shows at once and is kept. */
export function useBeauty() {
  const { effects, sensorsLogService } = usePublicClass().services;
  const stored = readBeauty();
  /** Opening the dialog is no choice that could outweigh the account's. */
  const isUsual = !stored && !effects.account.isAwaited;
  // The copy keeps later changes out of USUAL_BEAUTY, which useUsual needs unchanged.
  const strengths = ref<Strengths>(stored ?? { ...USUAL_BEAUTY });
  const remembered = ref(readRemembered());
  const isOn = ref(isUsual || effects.isBeautyOn);
  const group = ref(BEAUTY_GROUPS[0]!);
  const selected = ref(lastUsed());

  function lastUsed(): string {
    // The last item of the group whose strength isn't 0; the id is empty when there is none.
    return group.value.items.findLast(({ id }) => strengths.value[id])?.id ?? '';
  }

  function apply(): void {
    // With every strength at 0 the switch goes off too: if the only item in use is moved from 30
    // to 0, isOn turns false here.
    if (!Object.values(strengths.value).some(Boolean)) isOn.value = false;
    effects.setBeauty(isOn.value, { ...strengths.value });
  }
  const applySoon = limitRate(apply, PACE_MS);
  if (isUsual) apply();

  const report = (button: string) => sensorsLogService.click(button, { cmm3: '高级美颜' });

  function toggle(): void {
    isOn.value = !isOn.value;
    // With nothing but zeros, apply would switch it off again at once, so the usual strengths are
    // brought in first.
    if (isOn.value && !Object.values(strengths.value).some(Boolean)) useUsual();
    apply();
    report(t(isOn.value ? 'l_beautyOn' : 'l_closeBeauty'));
  }

  const rememberStrengths = () => LocalStore.setData({ customTypeDefault: { ...remembered.value } });

  function useUsual(): void {
    strengths.value = { ...USUAL_BEAUTY };
    isOn.value = true;
    openGroup(BEAUTY_GROUPS[0]!.key);
  }

  function openGroup(key: string): void {
    group.value = BEAUTY_GROUPS.find((one) => one.key === key) ?? group.value;
    selected.value = lastUsed();
  }

  /** Without an item: none of the group. */
  function choose(item?: BeautyItem): void {
    const { isSingle, items, label } = group.value;
    selected.value = item?.id ?? '';
    report(`${label}-${item?.label ?? '无'}`);
    // Strengths that belong together are changed by their common slider.
    if (item && !isSingle) return;
    for (const { id } of items) {
      // The strength may have come from the account.
      if (strengths.value[id]) remembered.value[id] = strengths.value[id];
      strengths.value[id] = 0;
    }
    rememberStrengths();
    if (item) {
      // A remembered 0, left by a slider moved all the way down, also gives way to the usual
      // strength; with ?? the chosen item would stay without effect.
      strengths.value[item.id] = remembered.value[item.id] || usualStrength(item.id);
      isOn.value = true;
    }
    apply();
  }

  const strength = computed({
    get: () => strengths.value[selected.value] ?? 0,
    set: (value) => {
      strengths.value[selected.value] = value;
      if (value) isOn.value = true;
      if (group.value.isSingle) {
        remembered.value[selected.value] = value;
        rememberStrengths();
      }
      // The refs have changed already; only the call to the effects service is held to the pace.
      void applySoon();
    },
  });

  async function reset(): Promise<void> {
    if (!(await isConfirmed({ title: t('l_reBackDefaultBeauty') }))) return;
    // Emptied in memory as well as in the store, or the next choose would write the old strengths
    // back.
    remembered.value = {};
    LocalStore.setData({ customTypeDefault: {} });
    useUsual();
    apply();
    report(t('l_reset'));
  }

  return { isOn, toggle, group, openGroup, strengths, selected, choose, strength, reset };
}
