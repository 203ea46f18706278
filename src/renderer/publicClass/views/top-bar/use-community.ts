import { computed, onScopeDispose, ref } from 'vue';
import { t, type TextKey } from '@foundation/language';
import { toast } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { usePublicClass } from '../../page';
import type { Community } from '../../services/api';

const TRIES = 3;
/** Times the tries that are left. */
const PAUSE_MS = 1000;

const TAGS: Record<string, TextKey> = {
  圈子入口: 'l_quorvoCircleSpaces',
  领资料: 'l_quorvoCircleFile',
  看回放: 'l_quorvoCircleReplay',
  答疑圈: 'l_quorvoCircleDiscuss',
};

async function withRetries<Answer>(request: () => Promise<Answer>): Promise<Answer> {
  for (let left = TRIES; ; left--) {
    try {
      return await request();
    } catch (error) {
      if (left <= 1) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, left * PAUSE_MS));
  }
}

/** The space of the shop that goes with this live; it can change while the live runs. */
export function useCommunity() {
  const { services, ipc } = usePublicClass();
  const { room, quorvoTim } = services;
  const community = ref<Community>();
  /** "" while it loads. */
  const link = ref('');
  const begin = latestOnly();

  async function load(): Promise<void> {
    const isLatest = begin();
    link.value = '';
    try {
      const found = await withRetries(() => room.getQuorvoCircleData());
      if (!isLatest()) return;
      community.value = found;
      const id = found.community_item?.community_id;
      if (!Number(found.is_bind_community) || !id) return;
      const { jumpUrl } = await withRetries(() => room.getQuorvoCircleUrl(id));
      if (isLatest()) link.value = jumpUrl;
    } catch (error) {
      ipc.consoleLog(error, 'warn');
    }
  }
  void load();
  onScopeDispose(
    quorvoTim.on('change_quorvo_circle', () => {
      toast.info(t('l_quorvoCircleChangeCircle'));
      void load();
    }),
  );

  const tag = computed(() => {
    const name = community.value?.community_item?.tag_name ?? '';
    return Object.hasOwn(TAGS, name) ? t(TAGS[name]!) : name;
  });
  return { isBound: computed(() => Boolean(Number(community.value?.is_bind_community))), tag, link };
}
