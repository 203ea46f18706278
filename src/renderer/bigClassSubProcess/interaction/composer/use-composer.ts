/*
 * Carries a message from the field to the class page and back. Sending moves parts and quote out
 * of the field into the single `underway` slot; an answer over IPC or the timer empties that slot,
 * and the draft then joins the unsent messages, returns to the field or stays in the list alone.
 * Changes to field, quote or slot end in `keep`, which stores what is left of all of them. The
 * field exists only once the component is mounted, so nothing that reads or writes it may be
 * called earlier.
 */
import { useEventListener } from '@vueuse/core';
import { onMounted, ref, shallowRef, type Ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { Quote, SendRefusal } from '@classroom/chat';
import { LocalChatKinds } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule, useStudentModule } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { DraftField, type DraftPart } from '@foundation/chat';
import { storeDraft, storedDraft, toOutgoing, type Draft } from './draft';
import { useInsertedPictures } from './use-inserted-pictures';
import { useUnsent } from './use-unsent';
import { askClass, useDiscussionPage } from '../page';

/**
 * Used twice: for the timer here and for the deadline that goes out with the message.
 */
const PATIENCE_MS = 5000;

/** Joins two drafts, the second one on a new line. */
const join = (first: DraftPart[], next: DraftPart[]): DraftPart[] =>
  first.length > 0 && next.length > 0
    ? [...first, { kind: 'text', text: '\n' }, ...next]
    : [...first, ...next];

/**
 * The message that is being written. It leaves the field as it is sent and comes back when it couldn't be;
 * meanwhile the next one can be begun. None of it is lost when the window closes.
 */
export function useComposer(element: Readonly<Ref<HTMLElement | null>>, onSent: () => void) {
  const { ipc } = useDiscussionPage();
  const chat = useStudentModule();
  const self = usePersonalInfoModule();
  const classGlobal = useClassGlobalModule();

  const quote = shallowRef<Quote>();
  const isEmpty = ref(true);
  /** Sent, and not answered yet. */
  const underway = shallowRef<Draft & { sendId: number; timer: ReturnType<typeof setTimeout> }>();
  let field!: DraftField;
  let lastId = 0;

  const isMuted = () => Boolean(self.getUserForbidWordState);
  const takeFocus = () => void (isMuted() || element.value?.focus());
  const current = (): Draft => ({ parts: field.read(), quote: quote.value });

  /** Call it after every change. */
  function keep(): void {
    const { parts, quote: own } = current();
    isEmpty.value = parts.length === 0;
    const sent = underway.value;
    // With "Hello" underway and "And" in the field, "Hello", a line break and "And" are stored, so
    // closing the window now loses neither.
    const all = join(sent?.parts ?? [], parts);
    // Only one quote can be stored: the one in the composer wins over the one that was sent.
    storeDraft({ parts: all, quote: own ?? sent?.quote, unsent: unsent.list() });
  }

  const unsent = useUnsent({
    changed: keep,
    giveBack(draft) {
      field.giveBack(draft.parts);
      quote.value ??= draft.quote;
      keep();
    },
  });

  function send(): void {
    // One message at a time: a second call does nothing until the first is answered or its time is
    // up.
    if (underway.value || isMuted()) return;
    const draft = current();
    const message = toOutgoing(draft);
    if (!message) {
      toast.warning(t('c_enterMessageSend'));
      return;
    }
    const sendId = ++lastId;
    // The slot must be filled before `keep` runs below, or the stored draft would lack the message
    // that has just left the field.
    underway.value = { ...draft, sendId, timer: setTimeout(() => giveBack('failed'), PATIENCE_MS) };
    field.write([]);
    quote.value = undefined;
    keep();
    const deadline = Date.now() + PATIENCE_MS;
    askClass({ actionType: 'sendMsg', data: { ...message, sendId, deadline } });
  }

  /** Late answers, about messages that have been given back, change nothing. */
  const isAwaited = (sendId: number) => underway.value?.sendId === sendId;

  // Needs a message underway. Stopping its timer ensures that the same message isn't given back a
  // second time.
  function finish(): Draft {
    const sent = underway.value!;
    clearTimeout(sent.timer);
    underway.value = undefined;
    return sent;
  }

  function giveBack(reason: SendRefusal): void {
    // Emptied before `keep`, which would otherwise store these parts twice, from the slot and from
    // the field.
    const sent = finish();
    field.giveBack(sent.parts);
    quote.value ??= sent.quote;
    keep();
    if (reason === 'failed') toast.error(t('l_FailSend'));
    else if (reason === 'tooLong') toast.warning(t('c_sendMessageLimit'));
  }

  function reply(to: Quote, name: string): void {
    // Compared before the quote is replaced. A repeated reply to the same message only moves to
    // the end and adds no second mention; nor does a reply to oneself.
    const isRepeated = quote.value?.srcId === to.srcId;
    quote.value = to;
    if (isRepeated || to.srcUserId === self.getSelfUserId) field.toEnd();
    else insert({ kind: 'mention', userId: to.srcUserId, name }, { kind: 'text', text: ' ' });
    keep();
  }

  function dropQuote(): void {
    quote.value = undefined;
    keep();
  }

  function insert(...parts: DraftPart[]): void {
    field.insert(...parts);
    keep();
  }

  // Passed as a function because the field isn't there yet.
  const { hasRoomFor, addPictures, paste } = useInsertedPictures(() => field, insert);

  onMounted(() => {
    field = new DraftField(element.value!);
    // A page whose window begins hidden doesn't hear that it gets the focus.
    takeFocus();
    const draft = storedDraft();
    if (!draft) return;
    field.write(draft.parts);
    quote.value = draft.quote;
    // Must come before `keep`, which would otherwise overwrite the stored unsent messages with an
    // empty list.
    unsent.resume(draft.unsent ?? []);
    keep();
  });
  useEventListener(window, 'focus', takeFocus);

  endWithScope(
    ipc.registerIpcEvent('afterSubmitted', (sendId) => {
      if (!isAwaited(sendId)) return;
      unsent.holdLatest(finish());
      keep();
      onSent();
    }),
    ipc.registerIpcEvent('sendMsgFail', ({ sendId, type, content }) => {
      const isRefused = type === 'sensitiveWord' && content;
      if (isRefused) {
        chat.commit('pushAllMsgList', content);
        const tip = { type: LocalChatKinds.SENSITIVE_WORD_TIP, content: t('c_sensitiveWord') };
        chat.commit('pushAllMsgList', tip);
      }
      // Checked only after the lines above: a refused message belongs in the list even when its
      // time here has run out.
      if (!isAwaited(sendId)) return;
      if (!isRefused) {
        giveBack(type);
        return;
      }
      // The refused text stays visible in the list; only the quote goes back into the composer.
      const sent = finish();
      quote.value ??= sent.quote;
      keep();
      onSent();
    }),
    ipc.registerIpcEvent('getCaptureData', (address) => {
      if (hasRoomFor(1)) insert({ kind: 'picture', address, name: `截图${Date.now()}.png` });
    }),
  );

  return {
    field: () => field,
    quote,
    isEmpty,
    underway,
    isMuted,
    isMutedWithAll: () => isMuted() && classGlobal.getIsGlobalForbidWords,
    keep,
    send,
    reply,
    dropQuote,
    insert,
    addPictures,
    paste,
  };
}
