/*
 * Switches the reminder for an announced live on or off from its chat row. `press` chooses by the
 * row's present state and waits for `cancel` or `reserve`; only when that yields true does it
 * change the row in the chat store and tell of success. `reserve` may pass through `follow`, which
 * opens a dialog and waits for its answer. The request failures that `reserve` and `cancel` catch
 * are told in a toast and become false, so the row keeps its state.
 */
import { ref } from 'vue';
import { failureText, HttpFailure } from '@foundation/http';
import { t } from '@foundation/language';
import { answerOf, toast } from '@foundation/ui';
import FollowToReserve from '../../../dialogs/announced-lives/FollowToReserve.vue';
import { usePublicClass } from '../../../page';
import { discussionCommands, me, ownLive } from '../../../services/api';
import { textIn, webAddress, type ChatRow } from '../chat-row';
import { useChatStore } from '../chat-store';

const DESKTOP_CLIENT = 9;
const ALREADY_RESERVED = 10005;
const NEEDS_WECHAT = 10008;

interface ReservationAnswer {
  /** This teacher follows the shop's WeChat account. */
  is_attention?: number | string;
  qr_code_url?: string;
}

/** This teacher is reminded of the live that a message announces, or no longer. */
export function useReservation(row: () => ChatRow) {
  const { sensorsLogService } = usePublicClass().services;
  const chat = useChatStore();
  const isBusy = ref(false);
  const own = () => ({ app_id: ownLive().app_id, ...me() });

  /** Reminders come from the shop's account: a teacher who doesn't follow it yet scans its code first. */
  async function follow(code: string, alive_id: string): Promise<boolean> {
    // An empty answer counts as not reserved.
    const isReserved = async () => {
      const asked = { ...own(), alive_ids: [alive_id] };
      const [state] = await discussionCommands.getSubscriptionStates(asked);
      return state?.is_subscribe === 1;
    };
    const isDone = await answerOf<boolean>(FollowToReserve, () => ({ code: webAddress(code), isReserved }));
    sensorsLogService.click('取消');
    return isDone;
  }

  async function reserve(alive_id: string): Promise<boolean> {
    sensorsLogService.click('预约直播预告', { platform: 'pcclient' });
    try {
      const { is_attention, qr_code_url = '' } = await discussionCommands.subscribePreview<ReservationAnswer>(
        { ...own(), alive_id, client: DESKTOP_CLIENT, src_alive_id: ownLive().alive_id },
      );
      // The flag may come as the text "0", which would be truthy without `Number`; a missing flag
      // becomes NaN and leads to the dialog too. `await` keeps a failure of `follow` inside this
      // `try`.
      return Boolean(Number(is_attention)) || (await follow(qr_code_url, alive_id));
    } catch (error) {
      const code = error instanceof HttpFailure ? error.code : undefined;
      // The reminder exists already, so this counts as success and the row catches up with the
      // server.
      if (code === ALREADY_RESERVED) return true;
      if (code === NEEDS_WECHAT) toast.error(t('l_reverse_phone'));
      else toast.error(t(code === undefined || code < 0 ? 'l_reverse_try' : 'l_reverse_no'));
      return false;
    }
  }

  async function cancel(alive_id: string): Promise<boolean> {
    try {
      await discussionCommands.unSubscribePreview({ ...own(), alive_id });
      return true;
    } catch (error) {
      toast.error(failureText(error));
      return false;
    }
  }

  async function press(): Promise<void> {
    // A second press while the first is under way would send the opposite or the same request
    // again.
    if (isBusy.value) return;
    isBusy.value = true;
    // Read once before the waiting, so that the request, the new state and the toast all follow
    // from the same starting point.
    const { id, more, isReserved } = row();
    const aliveId = textIn(more, 'preview_id');
    if (await (isReserved ? cancel(aliveId) : reserve(aliveId))) {
      chat.setReserved(id, !isReserved);
      toast.success(t(isReserved ? 'l_reverse_canceled' : 'l_reverse_success'));
    }
    isBusy.value = false;
  }

  return { isBusy, press };
}
