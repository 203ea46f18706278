/*
 * Turns the definitions into options for a menu, tracks which one is in force, and asks the
 * definition service for another. The status bar store supplies the current one, so the label
 * follows the store and not the last click. An option's value is its index in DEFINITIONS, and
 * that same number is the level sent to the service.
 */
import { computed, ref } from 'vue';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { DEFINITIONS } from '../../constants/definitions';
import { usePublicClass } from '../../page';
import { useStatusBarModule } from '../../store';
import { topBarText } from './texts';

/** The definition in force, and its change. */
export function useDefinition() {
  const { definition } = usePublicClass().services;
  const bar = useStatusBarModule();
  const options = DEFINITIONS.map(({ name }, value) => ({ value, label: t(name) }));
  const current = computed(() => options[bar.getRateModel]?.label ?? '');
  /** Until the server has answered. */
  const isChanging = ref(false);
  // A counter, since changes can overlap: when the first of two ends it goes from 2 to 1, and
  // `isChanging` stays true.
  let running = 0;

  /** False when it was refused, or when a later choice has taken its place. */
  async function changeQuality(level: number): Promise<boolean> {
    running += 1;
    isChanging.value = true;
    try {
      const isDone = await definition.change(level);
      const { label } = options[level]!;
      if (isDone && definition.isUntold) toast.info(topBarText('definitionLater', { level: label }));
      else if (isDone) toast.success(t('l_switchDefinition') + label);
      return isDone;
    } catch (error) {
      toast.error(failureText(error, topBarText('definitionFailed')));
      return false;
    } finally {
      running -= 1;
      isChanging.value = running > 0;
    }
  }

  return { options, current, isChanging, changeQuality };
}
