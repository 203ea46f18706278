/*
 * Loads the community that the shop has bound, then the link to it, and exposes both as reactive
 * state. The link request needs the id from the first answer, so the first load starts the second
 * one from its success handler. A change announced over the messaging service empties the link and
 * runs the same chain again. Failure and loading are each merged from the two loads.
 */
import { computed, onScopeDispose, ref } from 'vue';
import { again } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { toast, useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { shopCommands, type Community } from '../../services/api';

const PAUSES_MS = [3000, 2000];

const TAGS: Record<string, TextKey> = {
  圈子入口: 'l_quorvoCircleSpaces',
  领资料: 'l_quorvoCircleFile',
  看回放: 'l_quorvoCircleReplay',
  答疑圈: 'l_quorvoCircleDiscuss',
};

const withRetries = <Answer>(request: () => Promise<Answer>) => again(request, { pauses: PAUSES_MS });

/** The space of the shop that goes with this live; it can change while the live runs. */
export function useCommunity() {
  const { quorvoTim } = usePublicClass().services;
  const community = ref<Community>();
  /** "" while it loads. */
  const link = ref('');

  const way = useLoad(
    async () => {
      // The assertion holds because this load is started only after `community` has been set.
      const { is_bind_community, community_item } = community.value!;
      const id = is_bind_community && community_item?.community_id;
      return id ? withRetries(() => shopCommands.getQuorvoCircleUrl(id)) : undefined;
    },
    (answer) => (link.value = answer?.jumpUrl ?? ''),
  );
  const record = useLoad(
    () => withRetries(() => shopCommands.getQuorvoCircleData()),
    (answer) => {
      community.value = answer;
      link.value = '';
      void way.load();
    },
  );
  void record.load();
  onScopeDispose(
    quorvoTim.on('change_quorvo_circle', () => {
      toast.info(t('l_quorvoCircleChangeCircle'));
      // Emptied at once, so the former link is not offered while the new record loads.
      link.value = '';
      void record.load();
    }),
  );

  const tag = computed(() => {
    const name = community.value?.community_item?.tag_name ?? '';
    // An unlisted tag is shown as it came; `hasOwn` keeps a name like "constructor" from matching
    // an inherited property.
    return Object.hasOwn(TAGS, name) ? t(TAGS[name]!) : name;
  });
  return {
    isBound: computed(() => Boolean(community.value?.is_bind_community)),
    tag,
    link,
    hasFailed: computed(() => Boolean(record.failure.value || way.failure.value)),
    isLoading: computed(() => record.isLoading.value || way.isLoading.value),
    load: record.load,
  };
}
