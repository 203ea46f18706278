import { onScopeDispose, shallowRef } from 'vue';
import { ChatKind } from '@common/live-messages';
import { leaveTrace } from '@foundation/http';
import { t, translator, type TextKey } from '@foundation/language';
import { usePublicClass } from '../../page';
import { asFields, textIn } from '../../received';
import type { ReceivedChat } from '../../services/chat/records';
import { isOwn, useInteractionModule, useRoomModule } from '../../store';

/** From the most to the least telling: a bubble shows one kind, and leaves out the others. */
const KINDS: { kind: number; text: TextKey }[] = [
  { kind: ChatKind.purchased, text: 'l_msg_purchased' },
  { kind: ChatKind.buying, text: 'l_msg_added_cart' },
  { kind: ChatKind.sharing, text: 'l_msg_shared_live' },
  { kind: ChatKind.entering, text: 'l_msg_entered' },
];
const TICK_MS = 1000;
const SHOWN_MS = 1400;
const MOST_WAITING = 1000;
/** Values of the room's `msg_bubble_type` that show bubbles: in vertical lives, in others. */
const VERTICAL_TYPES = [1, 3];
const OTHER_TYPES = [1, 2];

interface Bubble {
  kind: number;
  text: string;
}

/** "Li Mei and 3 people purchased": who has entered is named alone. */
function summaryOf(records: readonly ReceivedChat[]): Bubble {
  const { kind, text } = KINDS.find((one) => records.some((record) => record.content_type === one.kind))!;
  const chosen = records.filter((record) => record.content_type === kind);
  const people = new Set(chosen.map(({ user_id }) => user_id)).size;
  const isSum = people > 1 && kind !== ChatKind.entering;
  const { wx_nickname, msg_content } = chosen.at(-1)!;
  const nickname = wx_nickname || textIn(asFields(msg_content), 'user_name');
  const name = isSum && translator.locale === 'en' ? '' : nickname;
  const count = isSum ? t('l_msg_people', { num: people }) : '';
  return { kind, text: [name, count, t(text)].filter(Boolean).join(' ') };
}

/** Viewers' entries, purchases and likes, shown for a moment; dropped while `isShown` is false. */
export function useBubbles(isShown: () => boolean) {
  const { quorvoTim } = usePublicClass().services;
  const interaction = useInteractionModule();
  const bubble = shallowRef<Bubble>();
  let waiting: ReceivedChat[] = [];
  let hiding: ReturnType<typeof setTimeout> | undefined;

  const isOn = () => {
    const { msg_bubble_type, alive_mode } = useRoomModule().roomInfo;
    return (Number(alive_mode) ? VERTICAL_TYPES : OTHER_TYPES).includes(Number(msg_bubble_type));
  };

  /** The others follow the own entry, whether it has reached anybody or not. */
  async function enter(): Promise<void> {
    if (interaction.comingMyselfIsEnd || !isOn()) return;
    await quorvoTim.sendNormalIm({ content: '来了', content_type: ChatKind.entering }).catch(leaveTrace);
    interaction.comingMyselfIsEnd = true;
  }

  const subscriptions = [
    quorvoTim.on('txIm-enter-room', () => void enter()),
    quorvoTim.on('bubble_event', (record) => {
      const isDue = interaction.comingMyselfIsEnd || isOwn(record.user_id);
      if (isDue && isOn() && isShown() && waiting.length < MOST_WAITING) waiting.push(record);
    }),
  ];
  if (quorvoTim.status === 'joined') void enter();

  const ticker = setInterval(() => {
    if (bubble.value || waiting.length === 0) return;
    bubble.value = summaryOf(waiting);
    waiting = [];
    hiding = setTimeout(() => (bubble.value = undefined), SHOWN_MS);
  }, TICK_MS);

  onScopeDispose(() => {
    subscriptions.forEach((end) => end());
    clearInterval(ticker);
    clearTimeout(hiding);
  });
  return bubble;
}
