import { onScopeDispose } from 'vue';
import {
  ImCustomMsgKinds as Kinds,
  TOOL_MESSAGES,
  ToolKindConstants as Tools,
  ToolStates,
} from '@classroom/constants';
import { useToolsModule } from '@classroom/store';
import { StoredInTurn } from '../../keep-stored';
import { useClassroom } from '../../page';
import type { CustomMessage } from '../../services/messages/records';
import { sayUntilHeard } from '../../services/messages/tell-room';
import { useEntryQuestion } from '../../use-entry-question';

const { CLOSED } = ToolStates;

type RankListMessage = CustomMessage<typeof Kinds.RANK_LIST_MSG>;

/**
 * Stores the award list as the room was told, for members who enter later: a request that is lost is sent
 * again, and so is what a newer order has changed meanwhile.
 */
export function useStoredRankList() {
  const { services } = useClassroom();
  const { courseManage, quorvoMsg, quorvoTim, ToolService } = services;
  const tools = useToolsModule();
  const orders = new StoredInTurn();
  /** By the latest order, whoever gave it. */
  let latest: 'open' | 'close' = 'close';
  let token: string | undefined;
  let repeatedId: string | undefined;
  onScopeDispose(() => orders.giveUp());

  async function store(action: 'open' | 'close'): Promise<void> {
    let value = '';
    if (action === 'open') value = (await ToolService.addTool(Tools.RANK_LIST, 0, token)).unique_key;
    else {
      const key = tools.getToolUniquekey(Tools.RANK_LIST);
      await ToolService.updateToolState(Tools.RANK_LIST, CLOSED, key, 0, 0, token);
    }
    tools.commit('setToolUniqueKey', { key: Tools.RANK_LIST, value });
  }

  async function isOpen(): Promise<boolean> {
    const { list } = await ToolService.getToolState();
    return list.some(({ tools_type: kind, state }) => kind === Tools.RANK_LIST && state !== CLOSED);
  }

  function keep(action: 'open' | 'close'): void {
    latest = action;
    const say = () => {
      const data = { action, user: tools.getToolUsedKey(Tools.RANK_LIST) };
      const message = { type: Kinds.RANK_LIST_MSG, data };
      return courseManage.sendLessonParamsByIm(message, (id) => (repeatedId = id));
    };
    const isHeld = async () => (await isOpen()) === (action === 'open');
    orders.keep(
      () => store(action),
      (isWanted) => sayUntilHeard(services, Kinds.RANK_LIST_MSG, say, { isWanted, isHeld }),
    );
  }

  onScopeDispose(
    quorvoMsg.on(`getCustomMsg-${Kinds.RANK_LIST_MSG}`, ({ data: { action } }) => {
      // The own order could reach the server after this one.
      if (action !== latest && orders.isUnderWay) keep(action);
      latest = action;
    }),
  );

  /** Missed messages can come after newer ones. */
  const correct = useEntryQuestion({
    ask: isOpen,
    changedBy: TOOL_MESSAGES[Tools.RANK_LIST].kinds,
    isContestable: true,
    show: (isShown) => orders.isUnderWay || tools.commit('setRankListShow', isShown),
  });
  onScopeDispose(quorvoTim.on('connection', (isConnected) => isConnected && void correct()));

  /** After an own order has gone out. */
  return function storeRankList({ id, data }: RankListMessage): void {
    if (id === repeatedId) return;
    token = data.token;
    keep(data.action);
  };
}
