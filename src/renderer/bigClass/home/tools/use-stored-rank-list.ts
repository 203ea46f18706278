import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import type { CustomMessage } from '../../services/messages/records';

const LATE_MS = 1000;
const CLOSED = 0;

type RankListMessage = CustomMessage<typeof Kinds.RANK_LIST_MSG>;

/**
 * Whoever enters later finds the award list as the room was told: what is lost on the way to the server is sent
 * again, and so is what a newer order has changed meanwhile.
 */
export function useStoredRankList() {
  const { services } = useClassroom();
  const { ToolService } = services;
  const tools = useToolsModule();
  let isStoring = false;
  let repeatedId: string | undefined;
  let isGone = false;
  onScopeDispose(() => (isGone = true));

  async function store(isShown: boolean, token: string | undefined): Promise<void> {
    let value = '';
    if (isShown) value = (await ToolService.addTool(Tools.RANK_LIST, 0, token)).unique_key;
    else {
      const key = tools.getToolUniquekey(Tools.RANK_LIST);
      await ToolService.updateToolState(Tools.RANK_LIST, CLOSED, key, 0, 0, token);
    }
    tools.commit('setToolUniqueKey', { key: Tools.RANK_LIST, value });
  }

  /** Whoever entered after the message and before it was stored has got neither. */
  function tellAgain(): void {
    const data = { action: 'open', user: tools.getToolUsedKey(Tools.RANK_LIST) } as const;
    repeatedId = services.quorvoMsg.sentCustomMsg({ type: Kinds.RANK_LIST_MSG, data })?.id;
  }

  return async function storeRankList({ id, data: { token } }: RankListMessage): Promise<void> {
    if (isStoring || id === repeatedId) return;
    isStoring = true;
    const toldAt = Date.now();
    let stored: boolean | undefined;
    let isReached = true;
    while (isReached && !isGone && stored !== tools.isShowRankList) {
      const isShown = tools.isShowRankList;
      isReached = await keepStored(
        () => store(isShown, token),
        () => !isGone,
      );
      stored = isShown;
    }
    isStoring = false;
    if (isReached && stored && tools.isShowRankList && Date.now() - toldAt > LATE_MS) tellAgain();
  };
}
