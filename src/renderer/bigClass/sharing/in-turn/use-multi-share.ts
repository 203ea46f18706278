import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, SwitchStatus, type ShareOrder } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule } from '@classroom/store';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { turnsOf } from '../../orders/podium-services';
import { useClassroom } from '../../page';
import { receivedOrders } from './received-orders';
import { sentOrders } from './sent-orders';
import type { OrderHandlers } from '../share-messages';
import { useRecordEnd } from '../use-record-end';
import { SHARE_RECORD, useSharePart, type MultiShareParts } from './use-share-part';

/**
 * A teacher watches the screens of several students in turn, and everybody watches with him. Each client
 * follows the orders of the one who leads; he himself follows them once they have gone out.
 */
export function useMultiShare(parts: MultiShareParts) {
  const { services } = useClassroom();
  const { quorvoMsg, ToolService } = services;
  const { own, turn } = parts;
  const part = useSharePart(parts);
  const isOver = () => !useScreenShareModule().getIsMultiShare;
  /** A colleague may have begun the next one before its turn comes. */
  async function writeEnd(): Promise<void> {
    if (!isOver()) return;
    const { getSelfUserId: controller_id } = usePersonalInfoModule();
    await ToolService.setMultiScreenShareDetail({ is_multi_share: 0, controller_id });
  }
  const recordEnd = useRecordEnd(() => turnsOf(services).take(SHARE_RECORD, writeEnd), isOver);

  /** The message has failed, so nobody watches: end the capture, and let the user agree once more. */
  function regret({ action, content }: ShareOrder): void {
    const isAgreement = action === 'response' && content?.newCurrentSwitchStatus === SwitchStatus.fulfilled;
    if (action !== 'paused') toast.error(t('c_networkError'));
    if (!isAgreement || own.isRunning()) return;
    own.stop();
    if (turn.isOwnTurn()) turn.ask();
  }

  const run = (handlers: OrderHandlers) => (message: { data: ShareOrder }) => {
    const { action, content, config } = message.data;
    if (Object.hasOwn(handlers, action)) handlers[action]?.(content ?? {}, config);
  };
  endWithScope(
    quorvoMsg.on(`getCustomMsg-${Kinds.SCREEN_SHARE_MSG}`, run(receivedOrders(parts, part))),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.SCREEN_SHARE_MSG}`, run(sentOrders(parts, part, recordEnd))),
    quorvoMsg.on(`sendCustomFail-${Kinds.SCREEN_SHARE_MSG}`, ({ data }) => regret(data)),
  );

  return { leave: part.leave };
}
