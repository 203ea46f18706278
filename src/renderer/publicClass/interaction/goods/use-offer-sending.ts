/*
 * Sends one offered item at a time as a chat message and logs the click. The offer shapes the
 * message, and `sending` tells the page which item is on its way.
 */
import { shallowRef } from 'vue';
import { ChatKind } from '@common/live-messages';
import { usePublicClass } from '../../page';
import { textIn, type Fields } from '../../received';
import { keepingIds, sendCard } from '../../services/chat/cards';
import type { Offer } from './offers';

/** Sends what the teacher offers into the chat, one after the other. */
export function useOfferSending() {
  const { quorvoTim, sensorsLogService } = usePublicClass().services;
  /** On its way. */
  const sending = shallowRef<Fields>();
  const sendWithId = keepingIds();

  async function send(offer: Offer, item: Fields): Promise<void> {
    if (sending.value) return;
    // Set before anything is awaited, so a second call finds it at once and is dropped, not
    // queued.
    sending.value = item;
    if (offer.kind === ChatKind.card)
      sensorsLogService.click(textIn(item, 'card_link') ? '发送广告卡片' : '发送推荐卡片');
    sensorsLogService.click(offer.button);
    await sendCard(quorvoTim, offer.kind, offer.messageOf(item), sendWithId);
    sending.value = undefined;
  }

  return { sending, send };
}
