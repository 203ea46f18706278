import { computed, onScopeDispose, ref, watch } from 'vue';
import { ImCustomMsgKinds as Kinds, ToolKindConstants as Tools, ToolStates } from '@classroom/constants';
import {
  useAuthModule,
  useOperateAuthModule,
  useRootStore,
  useToolsModule,
  useUsersModule,
} from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { carryOut, failureText, untilAccepted } from '@foundation/http';
import { t } from '@foundation/language';
import { toast } from '@foundation/ui';
import { randomPick } from '@foundation/utilities/lists';
import { useClassroom } from '../../page';
import { tellRoom } from '../../services/messages/tell-room';
import { tellSilence } from '../../tell-silence';
import { useToolClose } from '../../tool-window/tool-closing';
import { usePodiumButton } from '../use-podium-button';

const { CLOSED } = ToolStates;
const MOST_CANDIDATES = 20;
/** A spin, and the moment after it in which everybody reads the name. */
export const SPIN_MS = 2600;
const REST_MS = 800;

/** The server picks one student; each client shows the same pick. */
export function useRandomSelect() {
  const { services } = useClassroom();
  const { courseManage, ToolService, user } = services;
  const { checkToolAuth } = useToolClose();
  const changePodium = usePodiumButton();
  const tools = useToolsModule();
  const auth = useAuthModule();
  const root = useRootStore();
  const select = computed(() => tools.getRandomSelect);
  const isSending = ref(false);
  const isStaff = user.isStaff();
  /** The strip stands on the pick. */
  const isResting = ref(false);
  const hasSpun = ref(select.value.isUsing);

  const candidates = computed(() => {
    const { currentUserList } = select.value;
    const ids =
      currentUserList.length > 0 ? currentUserList : useOperateAuthModule().getAllStudentOnLineIdList;
    // A member without a record keeps a row: everybody sees the same one picked.
    return ids.map((userId) => ({ userId, member: findMember(useUsersModule().users, userId) }));
  });
  const pick = computed(() => findMember(useUsersModule().users, select.value.result));
  const mayStart = computed(() => {
    const rights = auth.getAuthObj;
    const isTrusted = rights[Kinds.AUTH_BOARD_MSG] && rights[Kinds.UPTO_PLATFORM_MSG];
    return isStaff || Boolean(isTrusted && root.inClass);
  });

  let timer: ReturnType<typeof setTimeout> | undefined;
  const after = (delay: number, action: () => void) => {
    clearTimeout(timer);
    timer = setTimeout(action, delay);
  };
  onScopeDispose(() => clearTimeout(timer));

  function rest(): void {
    isResting.value = true;
    hasSpun.value = true;
    after(REST_MS, () => tools.commit('setRandomSelectAttr', { key: 'isStart', value: false }));
  }
  // A member who enters after the draw sees its result at once.
  if (select.value.isStart) rest();
  watch(
    () => select.value.isStart,
    (isStart) => {
      if (!isStart) return;
      isResting.value = false;
      after(SPIN_MS, rest);
    },
  );

  async function start(): Promise<void> {
    if (isSending.value || select.value.isStart) return;
    const online = useOperateAuthModule().getAllStudentOnLineIdList;
    if (online.length === 0) {
      toast.info(t('c_noStudentforSelectMsg'));
      return;
    }
    isSending.value = true;
    try {
      const userList = randomPick(MOST_CANDIDATES, online).map((userId) => ({
        userId,
        userName: findMember(useUsersModule().users, userId)?.user_name ?? '',
      }));
      const { currentUserList: before } = select.value;
      const choose = () => ToolService.startRandomSelect(userList, select.value.id);
      // Nobody has seen a pick whose answer was lost: the next one takes its place, unless a colleague has drawn.
      const chooseAgain = async () => (select.value.currentUserList === before ? choose() : { result: null });
      const { result } = await carryOut(choose, chooseAgain, tellSilence);
      // Somebody may have closed it meanwhile.
      if (!result || !select.value.isOpen) return;
      const data = { action: 'start', userList, result } as const;
      // Before class nobody else has the tool open.
      const isTold =
        !root.inClass || (await courseManage.sendLessonParamsByIm({ type: Kinds.RANDOM_SELECT_MSG, data }));
      if (isTold) tools.startRandomSelect(data);
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isSending.value = false;
    }
  }

  async function openId(): Promise<string | undefined> {
    const { list } = await ToolService.getToolState();
    return list.find((tool) => tool.tools_type === Tools.RANDOM_SELECT)?.unique_key;
  }

  /** Two who open it at the same moment tell the room a key each, and the server keeps only one. */
  let isKeyUncertain = false;
  watch(
    () => select.value.id,
    (id, before) => (isKeyUncertain = Boolean(id && before)),
    { flush: 'sync' },
  );

  let isClosing = false;
  async function close(): Promise<void> {
    if (isClosing) return;
    isClosing = true;
    const { id: shownId } = select.value;
    try {
      const token = await checkToolAuth(Tools.RANDOM_SELECT);
      if (!token) return;
      const id = (isKeyUncertain && (await openId())) || shownId;
      await carryOut<unknown>(
        () => ToolService.updateToolState(Tools.RANDOM_SELECT, CLOSED, id, 0, 0, token),
        async () => (await untilAccepted(openId)) !== id || undefined,
      );
      // A colleague may have opened the next one meanwhile. An id that is gone only says that this client has asked the
      // server since: nobody has told the room yet.
      if (!['', shownId, id].includes(select.value.id)) return;
      tools.initRandomSelect();
      const message = { type: Kinds.RANDOM_SELECT_MSG, data: { action: 'close', token } } as const;
      const isHeld = async () => !(await openId());
      void tellRoom(services, message, { isWanted: () => !tools.randomSelect.isOpen, isHeld });
    } catch (refusal) {
      toast.error(failureText(refusal));
    } finally {
      isClosing = false;
    }
  }

  return {
    select,
    candidates,
    pick,
    isStaff,
    isSending,
    isResting,
    hasSpun,
    mayStart,
    start,
    close,
    changePodium: () => changePodium(pick.value),
  };
}
