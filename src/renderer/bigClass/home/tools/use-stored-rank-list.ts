import { onScopeDispose } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools } from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { keepStored } from '../../keep-stored';
import { useClassroom } from '../../page';
import type { CustomMessage } from '../../services/messages/records';

const CLOSED = 0;

type RankListMessage = CustomMessage<typeof Kinds.RANK_LIST_MSG>;

/**
 * Whoever enters later finds the award list as the room was told: what is lost on the way to the server is sent
 * again, and so is what a newer order has changed meanwhile.
 */
export function useStoredRankList() {
  const { quorvoMsg, ToolService } = useClassroom().services;
  const tools = useToolsModule();
  /** By the latest order, whoever gave it. */
  let isOpen = false;
  let isStoring = false;
  let isGone = false;
  let repeatedId: string | undefined;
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

  function tellAgain(): void {
    const action = isOpen ? 'open' : 'close';
    const data = { action, user: tools.getToolUsedKey(Tools.RANK_LIST) } as const;
    repeatedId = quorvoMsg.sentCustomMsg({ type: Kinds.RANK_LIST_MSG, data })?.id;
  }

  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.RANK_LIST_MSG}`, ({ data }) => (isOpen = data.action === 'open')),
  );

  /** After an own order has gone out. */
  return async function storeRankList({ id, data }: RankListMessage): Promise<void> {
    if (id === repeatedId) return;
    isOpen = data.action === 'open';
    if (isStoring) return;
    isStoring = true;
    let stored: boolean | undefined;
    let isReached = true;
    while (isReached && !isGone && stored !== isOpen) {
      const isShown = isOpen;
      const isWanted = () => !isGone && isOpen === isShown;
      isReached = await keepStored(() => store(isShown, data.token), { isWanted, repeat: tellAgain });
      // A newer order has come: it is stored next.
      if (!isReached && isOpen !== isShown) isReached = true;
      else stored = isShown;
    }
    isStoring = false;
  };
}
