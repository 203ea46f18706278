import { computed, ref } from 'vue';
import { ChatKind } from '@common/live-messages';
import { failureText, leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import { toast, useSubmit } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { discussionCommands, ownLive, type ReminderService } from '../../services/api';
import { sendCard } from '../../services/chat/cards';
import type { AnnouncedLive, LiveSource } from './announced-lives';

/** Lives that are announced in this one: the teacher adds some and sends one of them into the chat. */
export function useAnnouncedLives(close: () => void) {
  const { quorvoTim, sensorsLogService } = usePublicClass().services;
  const click = (button: string) => sensorsLogService.click(button, { platform: 'pcclient' });

  const source = ref<LiveSource>('announced');
  /** Another number loads the list anew. */
  const version = ref(0);
  const chosen = ref(new Set<string>());
  const service = ref<ReminderService>();

  /** Why nobody can be reminded now; empty when everything is fine, or not known yet. */
  const warning = computed(() => {
    if (!service.value) return '';
    const { is_person_message_push: push, live_switch_state: state } = service.value;
    if (state !== 1) return t('l_reverse_switch');
    return ['1', 'true'].includes(String(push)) ? '' : t('l_reserve_push');
  });

  function reload(): void {
    version.value += 1;
    chosen.value = new Set();
    discussionCommands
      .getPreviewConfig()
      .then((answer) => (service.value = answer))
      // The list itself tells of a lost connection.
      .catch(leaveTrace);
  }
  reload();

  function show(next: LiveSource): void {
    if (next === 'others') click('添加直播');
    source.value = next;
    reload();
  }

  function choose({ alive_id }: AnnouncedLive): void {
    if (!chosen.value.delete(alive_id)) chosen.value.add(alive_id);
  }

  const { loading: isAdding, submit: add } = useSubmit(
    async () => {
      await discussionCommands.createPreview({ preview_ids: [...chosen.value], ...ownLive() });
      toast.success(t('l_reverse_add_success'));
      show('announced');
    },
    (error) => toast.error(`${t('l_reverse_add_failed')}: ${failureText(error)}`),
  );

  function send({ title, img_url_compressed: img_url, zb_start_at, preview_id }: AnnouncedLive): void {
    click('发送预告');
    close();
    void sendCard(quorvoTim, ChatKind.livePreview, { title, img_url, zb_start_at, preview_id });
  }

  return { source, version, chosen, warning, isAdding, reload, show, choose, add, send };
}
