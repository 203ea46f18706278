import { endWithScope } from '@foundation/utilities/end-with-scope';
import { ImCustomMsgKinds as Kinds, OnBoardMode, type ClassMessages } from '@classroom/constants';
import { useClassGlobalModule, usePersonalInfoModule } from '@classroom/store';
import { failureText, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { useClassroom } from '../page';
import { agreementOf } from './agreement';

/** After a message about several videos on the board has gone out: carries it out here and stores it. */
export function useBoardSends(): void {
  const { services } = useClassroom();
  const { quorvoMsg, courseManage } = services;

  async function changeSeveral({
    flag,
    userList,
  }: ClassMessages[typeof Kinds.BATCH_ON_BOARD_MSG]): Promise<void> {
    const { boardUserIdObj: board } = useClassGlobalModule();
    const save = () =>
      courseManage.batchUpdatePodiumState(flag, userList, usePersonalInfoModule().selfIsStaff);
    const userIds = userList.map(({ user_id }) => user_id);
    const holds = () => userIds.every((id) => board.list.includes(id) === Boolean(flag));
    try {
      await agreementOf(services).during('on_board', userIds, () => untilAnswered(save, holds));
      // Videos that leave the board to make room for something else do so without a notice.
      if (flag) toast.success(t('c_successfulOperation'));
    } catch (refusal) {
      toast.error(failureText(refusal));
    }
  }

  endWithScope(
    quorvoMsg.on(`sendCustomSuccess-${Kinds.UPTO_ON_BOARD_MSG}`, ({ data }) => {
      if (data.flag && data.onBoardDetail.mode === OnBoardMode.adaptive) {
        toast.success(t('c_successfulOperation'));
      }
    }),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.BATCH_ON_BOARD_MSG}`, ({ data }) => void changeSeveral(data)),
  );
}
