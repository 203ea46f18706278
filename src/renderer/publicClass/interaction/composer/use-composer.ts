import { useTimeoutFn } from '@vueuse/core';
import { onMounted, onScopeDispose, ref, watch, type Ref } from 'vue';
import { steadyNow } from '@common/steady-time';
import { leaveTrace } from '@foundation/http';
import { t, type TextKey } from '@foundation/language';
import { DraftField, type DraftPart } from '@foundation/chat';
import { usePublicClass } from '../../page';
import { useBoardModule, useRoomModule, useStatusBarModule } from '../../store';
import type { ChatRow } from '../chat/chat-row';
import { useChatStore } from '../chat/chat-store';
import { DraftPictures } from './draft-pictures';
import { storeDraft, storedDraft } from './draft-store';
import { Outbox } from './outbox';
import { refusalOf, segmentsOf } from './segments';
import { useInsertedFiles } from './use-inserted-files';

const NOTICE_MS = 4000;
/** A second press of Enter within this time finds an empty field and is no mistake. */
const SECOND_PRESS_MS = 1000;
const QUESTIONS_TAB = 1;

/** The draft of a message to the live. It leaves the field as it is sent, and comes back if it can't be. */
export function useComposer(element: Readonly<Ref<HTMLElement | null>>) {
  const { services } = usePublicClass();
  const room = useRoomModule();
  const chat = useChatStore();
  const isEmpty = ref(true);
  /** Ask mode: the text becomes a question. */
  const isAskQuestion = ref(false);
  /** Why the last try was refused. */
  const notice = ref('');
  const hiding = useTimeoutFn(() => (notice.value = ''), NOTICE_MS, { immediate: false });
  let field!: DraftField;
  const pictures = new DraftPictures();

  /** The row that a returned text answers: the caret stays where it is. */
  let returned: ChatRow | undefined;
  const outbox = new Outbox(services, ({ text, isQuestion, repliesTo }) => {
    if (!chat.replyTo) chat.replyTo = returned = repliesTo;
    isAskQuestion.value ||= isQuestion;
    field.giveBack([{ kind: 'text', text }]);
  });

  function warn(text: string): void {
    notice.value = text;
    hiding.start();
  }

  /** Call it after every change. */
  function keep(): void {
    const parts = field.read();
    isEmpty.value = parts.length === 0;
    storeDraft(parts, outbox.unsentTexts);
  }

  watch(() => outbox.unsentTexts, keep);

  function insert(...parts: DraftPart[]): void {
    field.insert(...parts);
    keep();
  }

  const { isCopying, copied, addPictures, take } = useInsertedFiles({
    pictures,
    insert,
    warn,
    reserve() {
      const fill = field.reserve();
      return (parts) => {
        fill(parts);
        keep();
      };
    },
  });

  let isWaiting = false;
  let sentAt = 0;
  async function send(): Promise<void> {
    if (isWaiting) return;
    isWaiting = true;
    if (isCopying.value) await copied();
    isWaiting = false;
    const segments = segmentsOf(field.read());
    const refusal: TextKey | undefined = refusalOf(segments, {
      isOnline: useStatusBarModule().online,
      isQuestion: isAskQuestion.value,
      isReply: Boolean(chat.replyTo),
      needsReply: room.messageTabIndex === QUESTIONS_TAB,
    });
    if (refusal) {
      if (segments.length > 0 || steadyNow() - sentAt > SECOND_PRESS_MS) warn(t(refusal));
      return;
    }
    try {
      outbox.send(segments, isAskQuestion.value, chat.replyTo);
    } catch (error) {
      leaveTrace(error);
      // The messages of the live are not there yet: the words stay where they are.
      warn(t('l_networkErrorTextFail'));
      return;
    }
    sentAt = steadyNow();
    notice.value = '';
    pictures.leave(segments);
    services.heat.count('comment_heat');
    chat.replyTo = undefined;
    isAskQuestion.value = false;
    field.write([]);
    keep();
  }

  const endWords = services.quorvoTim.on('hitSensitiveWord', () =>
    warn(`${t('l_sensitiveWordPrompt_1')}${t('l_sensitiveWordPrompt_2')}`),
  );
  onScopeDispose(endWords);

  onMounted(() => {
    field = new DraftField(element.value!);
    const draft = storedDraft();
    if (draft.length === 0) return;
    field.giveBack(draft);
    keep();
  });
  watch(
    () => chat.replyTo,
    (row) => {
      if (row && row !== returned) {
        notice.value = '';
        isAskQuestion.value = false;
        field.toEnd();
      }
      returned = undefined;
    },
  );
  /** An answer belongs to the list in which it was begun. */
  watch(
    () => room.messageTabIndex,
    () => (chat.replyTo = undefined),
  );

  return {
    isEmpty,
    isAskQuestion,
    isCopying,
    notice,
    keep,
    send,
    insert,
    addPictures,
    insertLineEnd: () => field.insertLineEnd(),
    paste: (event: ClipboardEvent) => take(event, event.clipboardData),
    /** Everywhere else in the window files are refused. */
    allowFiles: (event: DragEvent) => event.dataTransfer?.types.includes('Files') && event.preventDefault(),
    drop: (event: DragEvent) => take(event, event.dataTransfer),
    sendAgain(row: ChatRow): void {
      if (useStatusBarModule().online) outbox.sendAgain(row);
      else warn(t('l_networkErrorTextFail'));
    },
    toggleAsk() {
      isAskQuestion.value = !isAskQuestion.value;
      if (!isAskQuestion.value) return;
      const cmm1 = room.streamPushing ? '直播中' : '直播前';
      services.sensorsLogService.click('讨论区_提问', { type: 3, cmm1, comm2: 0 });
    },
    /** Arrow and page keys belong to the board while nobody writes. */
    setWriting: (isWriting: boolean) => (useBoardModule().isNeedGetKey = !isWriting),
  };
}
