import { onScopeDispose, ref } from 'vue';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { useOperateAuthModule, useToolsModule, useUsersModule } from '@classroom/store';
import { findMember } from '@classroom/store/members';
import { untilAccepted } from '@foundation/http';
import { ReceivedIds } from '@foundation/utilities/received-ids';
import { useClassroom } from '../../page';
import type { CustomMessage } from '../../services/messages/records';
import { playReward } from './reward-sound';

type RewardMessage = CustomMessage<typeof Kinds.REWARD_MSG>;

export interface RewardFlight {
  id: number;
  action: 'add' | 'reduce';
  /** Centre of the member's picture, in pixels of the window; absent without one. */
  target: { x: number; y: number } | undefined;
}

/** The whole animation of one reward. */
const FLIGHT_MS = 2700;

function centreOf(userId: string): RewardFlight['target'] {
  const box = document.getElementById(`${userId}_video`)?.getBoundingClientRect();
  if (!box || box.width === 0) return undefined;
  return { x: Math.round(box.left + box.width / 2), y: Math.round(box.top + box.height / 2) };
}

/** The id of a reward's change, which every client derives alike. */
const changeIdOf = ({ userId, realId }: RewardMessage): string => `${userId} ${realId}`;

/** Rewards that are given and taken: everybody sees them, and the giver's client stores the new count. */
export function useRewards() {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, quorvoTim, user } = services;
  const flights = ref<RewardFlight[]>([]);
  const timers = new Set<ReturnType<typeof setTimeout>>();
  /** Changes that the totals here count already: the server's total can come before the message. */
  const counted = new ReceivedIds();
  let lastId = 0;

  function show(message: RewardMessage): void {
    const { action, userId, rewardNum } = message.data;
    useToolsModule().commit('setRewardTip', { action, userId });
    const flight = { id: ++lastId, action, target: centreOf(userId) };
    flights.value.push(flight);
    const timer = setTimeout(() => {
      timers.delete(timer);
      flights.value = flights.value.filter(({ id }) => id !== flight.id);
    }, FLIGHT_MS);
    timers.add(timer);
    playReward(action);
    if (!counted.isNew(changeIdOf(message))) return;
    const { addReward, reduceReward } = useOperateAuthModule();
    const known = findMember(useUsersModule().users, userId)?.reward || 0;
    // A message that comes late may be in the members' list already; the server tells the total in any case.
    if (action === 'add' && !(known >= rewardNum)) addReward(userId);
    else if (action !== 'add' && !(known <= rewardNum)) reduceReward(userId);
  }

  async function store(message: RewardMessage): Promise<void> {
    const { userId, action } = message.data;
    const member = findMember(useUsersModule().users, userId);
    if (!member) return;
    const difference = action === 'add' ? 1 : -1;
    const change = {
      rewardNum: member.reward || 0,
      realUserId: member.real_user_id,
      difference,
      changeId: changeIdOf(message),
    } as const;
    await untilAccepted(() => user.userReward(change));
  }

  const stops = [
    quorvoMsg.on(`getCustomMsg-${Kinds.REWARD_MSG}`, show),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.REWARD_MSG}`, (message) => {
      show(message);
      void store(message).catch(ipc.logFailure);
    }),
    quorvoTim.on('reward-stored', ({ userId, reward, changeId }) => {
      counted.isNew(changeId);
      useOperateAuthModule().syncStateNewAction({ userId, stateType: 'reward', flag: reward });
    }),
  ];
  onScopeDispose(() => {
    stops.forEach((stop) => stop());
    timers.forEach(clearTimeout);
  });

  return flights;
}
