import { computed, ref, shallowRef, watch } from 'vue';
import { useLoad } from '@foundation/ui';
import { PAGE_SIZE, type Offer, type OfferPage } from './offers';

/** The list of one kind of offer, a page at a time. */
export function useOfferList(offer: Offer) {
  const page = ref(1);
  const answer = shallowRef<OfferPage>();

  const { failure, isLoading, load } = useLoad(
    () => offer.load(page.value),
    (next) => {
      // The last page has gone meanwhile.
      if (next.items.length === 0 && page.value > 1) page.value = 1;
      else answer.value = next;
    },
    () => (answer.value = undefined),
  );
  void load();
  watch(page, () => {
    if (offer.isPaged) void load();
  });

  const items = computed(() => {
    const all = answer.value?.items ?? [];
    return offer.isPaged ? all : all.slice((page.value - 1) * PAGE_SIZE, page.value * PAGE_SIZE);
  });
  const total = computed(() => answer.value?.total);

  return { page, items, total, failure, isLoading, load };
}
