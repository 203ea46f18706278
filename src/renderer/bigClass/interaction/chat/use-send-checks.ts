import { isPicture, itemsOf, type ContentItem, type OutgoingChat, type SendRefusal } from '@classroom/chat';
import { LocalChatKinds } from '@classroom/constants';
import { usePersonalInfoModule, useStudentModule } from '@classroom/store';
import { failureText, HttpFailure } from '@foundation/http';
import { LARGEST_MESSAGE_BYTES } from '@platform/im/contract';
import { useClassroom } from '../../page';

/** The server's code for words that may not be said. */
const SENSITIVE = 1;
/** Left for the addresses of uploaded pictures and for what the service adds. */
const RESERVED_BYTES = 1024;

/** Checks before a message is sent. */
export function useSendChecks() {
  const { message: chatLog } = useClassroom().services;
  const chat = useStudentModule();
  const self = usePersonalInfoModule();

  /** A refusal is told between the messages. */
  async function maySpeak(): Promise<boolean> {
    try {
      if (!self.selfIsStaff) await chatLog.checkStudentSpeak();
      return true;
    } catch (error) {
      const content = failureText(error);
      chat.commit('pushAllMsgList', { type: LocalChatKinds.MSG_WARN_TIPS, icon: 'warning', content });
      return false;
    }
  }

  async function refusalOf(draft: OutgoingChat): Promise<SendRefusal | undefined> {
    if (!(await maySpeak())) return 'notAllowed';
    try {
      if (draft.pureTextContent) await chatLog.sensitiveFilter(draft.pureTextContent);
    } catch (error) {
      return error instanceof HttpFailure && error.code === SENSITIVE ? 'sensitiveWord' : 'failed';
    }
    return isTooLong(draft) ? 'tooLong' : undefined;
  }

  return { maySpeak, refusalOf };
}

/** Pictures are uploaded apart and don't count; the text does twice, as a message carries it in two fields. */
function isTooLong({ allContent, quote }: OutgoingChat): boolean {
  const textsOf = (items: ContentItem[]) => items.filter((item) => !isPicture(item));
  const texts = textsOf(allContent);
  const quoted = quote && textsOf(itemsOf(quote.srcContent));
  const bytes = new TextEncoder().encode(JSON.stringify([texts, texts, quoted])).length;
  return bytes > LARGEST_MESSAGE_BYTES - RESERVED_BYTES;
}
