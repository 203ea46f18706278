import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, MEMBER_ORDERS, RIGHTS } from '@classroom/constants';
import { toast, type Toast } from '@foundation/ui';
import { agreementOf } from '../../orders/agreement';
import { turnsOwnOff } from '../../orders/order-messages';
import { useClassroom } from '../../page';
import { sendFailText, sendSuccessText, type ToldMessage } from './feedback-texts';

/** Their success is told by the code that stores them at the server. */
const TOLD_ONCE_STORED: readonly number[] = RIGHTS.map((field) => MEMBER_ORDERS[field].kind);

/** Tells the user what became of the messages that he sent. */
export function useSendToasts() {
  const { services } = useClassroom();
  const { quorvoMsg } = services;
  const agreement = agreementOf(services);
  let last: Toast | undefined;
  function tell(show: typeof toast.error, text: string | undefined): void {
    if (!text) return;
    // Many members at once, as the carousel calls them: one notice is enough.
    if (last?.visible && last.message === text) last.startTimer();
    else last = show(text);
  }

  const tellSuccess = (message: ToldMessage) => tell(toast.success, sendSuccessText(message));

  endWithScope(
    quorvoMsg.on('sendCustomSuccess', (message) => {
      if (TOLD_ONCE_STORED.includes(message.type) || agreement.isCorrection(message.id)) return;
      tellSuccess(message);
    }),
    quorvoMsg.on('sendCustomFail', (message) => {
      if (turnsOwnOff(message.data) || ('id' in message && agreement.isCorrection(message.id))) return;
      tell(toast.error, sendFailText(message));
    }),
    quorvoMsg.on('sendTextFail', () => tell(toast.error, sendFailText({ type: Kinds.TEXT_MSG, data: {} }))),
  );
  return { tellSuccess };
}
