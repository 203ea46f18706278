import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { sendFailText, sendSuccessText } from './feedback-texts';

/** Tells the user what became of the messages that he sent. */
export function useSendToasts(): void {
  const { quorvoMsg } = useClassroom().services;
  const tell = (show: typeof toast.error, text: string | undefined) => void (text && show(text));
  const subscriptions = [
    quorvoMsg.on('sendCustomSuccess', (message) => tell(toast.success, sendSuccessText(message))),
    quorvoMsg.on('sendCustomFail', (message) => tell(toast.error, sendFailText(message))),
    quorvoMsg.on('sendTextFail', () => tell(toast.error, sendFailText({ type: Kinds.TEXT_MSG, data: {} }))),
  ];
  onScopeDispose(() => subscriptions.forEach((stop) => stop()));
}
