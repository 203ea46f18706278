/*
 * Derives the buttons and the reward state of one tile from its member and the stores, and carries
 * out the presses. `offered` picks the names that suit the member, `actions` joins them with icon
 * and text, and `handleClick` looks the pressed name up in `run`. Changes of rights, podium and
 * rewards go out through the podium orders, while the full-screen press goes to the caller's
 * callback. The member comes as a getter, so that the computed values follow it.
 */
import { computed } from 'vue';
import { microphoneProblem, microphoneText } from '@classroom/lesson/microphone-problem';
import { usePodium } from '../../../orders/podium';
import { usePersonalInfoModule, useRootStore, useScreenShareModule, useToolsModule } from '@classroom/store';
import { isAssistantMember, isStudentMember } from '@classroom/store/members';
import { OnBoardMode, type RightField } from '@classroom/constants';
import type { MemberRecord } from '@common/records';
import { AnalyticsEventNames } from '@foundation/constants';
import { t } from '@foundation/language';
import { toast, type Toast } from '@foundation/ui';
import { immediateDebounce } from '@foundation/utilities/rate-limits';
import { useClassroom } from '../../../page';
import { roomText } from '../texts';

type Member = Readonly<MemberRecord>;
/**
 * Keys the tables `all` and `run`: a new name doesn't compile until both have an entry for it.
 */
type ActionName = 'godown' | 'board' | 'micro' | 'camera' | 'full-screen';

/** The user's commands for the member of one tile. */
export function useTileActions(member: () => Member, toggleVideoStream: () => void) {
  const { services } = useClassroom();
  const podium = usePodium(services);
  const root = useRootStore();
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const tools = useToolsModule();

  const isOwn = computed(() => member().user_id === self.getSelfUserId);
  // False on the tiles of others, where the right alone decides how the microphone looks.
  const problem = computed(() => isOwn.value && microphoneProblem(Boolean(member().is_forbid_microphone)));
  const isOnGrid = () => member().on_board && member().on_board_mode === OnBoardMode.adaptive;

  // The order of the names is the order of the actions that are returned.
  const offered = computed((): ActionName[] => {
    if (isOwn.value) {
      // Only an assistant who is on the podium can step down by his own tile. Other users get no
      // such button on theirs.
      if (isAssistantMember(member()) && member().on_platform) {
        return ['godown', 'micro', 'camera', 'full-screen'];
      }
      return self.selfIsStaff && root.inClass ? ['micro', 'camera', 'full-screen'] : ['micro', 'camera'];
    }
    if (!isStudentMember(member())) return ['full-screen'];
    // The brush is not offered while a screen is captured.
    return share.getIsOpenScreenCapture
      ? ['godown', 'micro', 'full-screen']
      : ['godown', 'board', 'micro', 'full-screen'];
  });

  const actions = computed(() => {
    // These flags are prohibitions. The icon shows the present state and the text what a press
    // will do: a camera with flag 1 has the disabled icon and the text for switching it on.
    const { is_forbid_board: noBoard, is_forbid_microphone: noMic, is_forbid_camera: noCamera } = member();
    const all = {
      godown: { icon: 'godown', text: roomText('offPodium'), isOff: root.beforeClass },
      board: {
        icon: noBoard ? 'board-disable' : 'board-enable',
        text: roomText(noBoard ? 'giveBrush' : 'takeBrush'),
        isOff: false,
      },
      micro: {
        icon: noMic || problem.value ? 'mic-disable' : 'mic',
        text: problem.value ? microphoneText(problem.value) : t(noMic ? 'l_openMic' : 'l_closeMic'),
        isOff: false,
      },
      camera: {
        icon: noCamera ? 'camera-disable' : 'camera',
        text: t(noCamera ? 'l_cameraOn' : 'l_cameraOff'),
        isOff: false,
      },
      'full-screen': {
        icon: isOnGrid() ? 'exit-full-screen' : 'full-screen',
        text: roomText(isOnGrid() ? 'backToStrip' : 'enlarge'),
        isOff: false,
      },
    } satisfies Record<ActionName, object>;
    return offered.value.map((name) => ({ name, ...all[name] }));
  });

  // Flips the prohibition: 0 becomes 1 and takes the right away, 1 becomes 0 and gives it back.
  const change = (right: RightField) => void podium._changeRight(right, member(), member()[right] ? 0 : 1);
  function switchMicrophone(): void {
    // The right to speak is of no use then, and stays as it is. Any other one may work again by itself.
    if (problem.value === 'missing') toast.warning(microphoneText('missing'));
    else change('is_forbid_microphone');
  }
  const run: Record<ActionName, () => void> = {
    godown: () => void podium._changePodiumStatus(member(), 0),
    board: () => change('is_forbid_board'),
    micro: switchMicrophone,
    camera: () => change('is_forbid_camera'),
    'full-screen': toggleVideoStream,
  };
  const handleClick = immediateDebounce((name: ActionName) => run[name]());

  /* Rewards */

  let notice: Toast | undefined;
  // Repeated presses keep the one notice that is still visible instead of piling up new ones.
  function tooMuchToast(): void {
    if (!notice?.visible) notice = toast.info(t('c_tooFrequent'));
  }

  function addReward(): void {
    // A press during the animation sends nothing and isn't logged either.
    if (tools.reward.isAddAnimation) {
      tooMuchToast();
      return;
    }
    podium._sendRewardMsg(member(), 'add');
    services.sensorsLogService.sentLog(AnalyticsEventNames.SEND_REWARD);
  }

  function reduceReward(): void {
    // Comes before the check of the animation: whoever has no reward gets that answer even while
    // one is running.
    if (!member().reward || member().reward < 1) toast.warning(t('c_noReward'));
    else if (tools.reward.isReduceAnimation) tooMuchToast();
    else podium._sendRewardMsg(member(), 'reduce');
  }

  return {
    actions,
    hasMicrophoneProblem: computed(() => Boolean(problem.value)),
    handleClick,
    addReward,
    reduceReward,
    hasRewards: computed(() => self.selfIsStaff && isStudentMember(member()) && !isOwn.value),
    rewardTip: computed(() => {
      // This state is shared by all tiles, so the user id decides which one shows the tip. An
      // empty text means no tip.
      const { tipsShow, userId, action } = tools.reward;
      if (!tipsShow || userId !== member().user_id) return '';
      return action === 'add' ? '+1' : '-1';
    }),
  };
}
