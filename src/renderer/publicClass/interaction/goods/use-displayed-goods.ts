/*
 * Tracks which goods the viewers see and lets the teacher change them. `displayed` follows the
 * loaded list, a repeated reload of the current page and the teacher's own toggles. While
 * `changing` holds an id, further toggles and polled answers are ignored, so an old list can't
 * undo a change under way.
 */
import { useTimeoutPoll } from '@vueuse/core';
import { ref, watch, type Ref } from 'vue';
import { carryOut, failureText, leaveTrace } from '@foundation/http';
import { toast } from '@foundation/ui';
import { DISPLAYED_GOODS_POLL_MS } from '../../constants/times';
import { numberIn, textIn, type Fields } from '../../received';
import type { Offer } from './offers';

const idOf = (item: Fields) => textIn(item, 'resource_id');
const isMarked = (item: Fields) => numberIn(item, 'is_display') === 1;

/** The goods that every viewer sees beside the live: one at a time, whichever teacher has chosen them. */
export function useDisplayedGoods(offer: Offer, page: Readonly<Ref<number>>, items: Readonly<Ref<Fields[]>>) {
  const displayed = ref('');
  /** Id of the goods whose change is on its way. */
  const changing = ref('');

  const follow = (list: Fields[]) => (displayed.value = idOf(list.find(isMarked) ?? {}));
  watch(items, follow);

  /** Another teacher may show something else meanwhile; no message tells it. */
  async function look(): Promise<void> {
    const asked = page.value;
    const isCurrent = () => asked === page.value && !changing.value;
    // Tested before and after the request, since the page may turn or a toggle begin while the
    // answer travels.
    const answer = isCurrent() ? await offer.load(asked).catch(leaveTrace) : undefined;
    if (answer && isCurrent()) follow(answer.items);
  }
  const looking = useTimeoutPoll(look, DISPLAYED_GOODS_POLL_MS, { immediate: false });
  // An offer without `display` is never polled.
  if (offer.display) looking.resume();

  async function toggle(item: Fields): Promise<void> {
    if (changing.value) return;
    const id = idOf(item);
    const isShown = displayed.value !== id;
    const asked = page.value;
    changing.value = id;
    try {
      await carryOut(
        async () => {
          await offer.display!(item, isShown);
          return true;
        },
        async () => {
          const { items: now } = await offer.load(asked);
          // Looks for the goods in the wanted state: after hiding g2, a g2 row without the mark
          // counts as done.
          return now.some((one) => idOf(one) === id && isMarked(one) === isShown) || undefined;
        },
      );
      displayed.value = isShown ? id : '';
    } catch (error) {
      toast.error(failureText(error));
    }
    // Cleared before `look`, which would otherwise return without asking.
    changing.value = '';
    void look();
  }

  return { isDisplayed: (item: Fields) => displayed.value === idOf(item), changing, toggle };
}
