/*
 * Builds the menu with which a teacher acts on one student: entries for the connection, left out
 * where isDaviv is set, then mute or unmute. The entries follow from the stores' state when the
 * menu is built, so they have to be built anew to show a change. What is impossible at the moment
 * appears as a disabled entry whose label gives the reason. The actions go to the stage and
 * moderation services.
 */
import { ConnectModes, ConnectStates } from '@common/live-messages';
import { leaveTrace } from '@foundation/http';
import { t } from '@foundation/language';
import type { MenuItem } from '@foundation/ui';
import type { Person } from '../../services/contract';
import type { LiveServices } from '../../services/services-root';
import {
  useForbidListModule,
  useMeetingListModule,
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
} from '../../store';
import { tellNotOnStage } from '../../views/stage/use-stage-notices';
import { studentMenuText } from './texts';

/** Where a menu stands, for the server and for analytics. */
const PLACES = {
  list: { source: 1, log: '在线学员列表' },
  chat: { source: '2', log: '讨论/问答区' },
} as const;

/** Only who is on stage decides about connections; anybody else is told why not. */
export function mayConnect(): boolean {
  // Shows a notice whenever it returns false, so it belongs in a click handler and not in the
  // building of a menu.
  if (useMulTeachersModule().onStage) return true;
  tellNotOnStage();
  return false;
}

/**
 * The first state that fits decides, so the order of the checks matters: a muted student who has
 * applied is shown as barred, not as an applicant. The two invitations remain when nothing else
 * fits.
 */
function connectionItems(
  student: Person,
  place: keyof typeof PLACES,
  { stage, sensorsLogService }: LiveServices,
  hasLeft: boolean,
): MenuItem[] {
  const { source, log } = PLACES[place];
  const { onStageList, applyList, countdownList } = useMeetingListModule();
  const isHe = ({ user_id }: { user_id: string }) => user_id === student.id;
  const barred = (label: string): MenuItem[] => [{ label, icon: 'connect', disabled: true, run() {} }];

  // Comes before the barring checks, so that a connection can be ended even if the student is
  // muted or nothing is being streamed.
  if (onStageList.some(isHe)) {
    const run = () => {
      sensorsLogService.click(`${log}-结束连麦`);
      // Asked at the click, as the teacher may have left the stage since the menu was built.
      if (mayConnect()) void stage.students.end(student);
    };
    return [{ label: t('l_endedLink'), icon: 'iconlianmai_guaduan', danger: true, run }];
  }
  if (useForbidListModule().getIfForbid(student.id)) return barred(t('l_canAfterUnmute'));
  if (!useRoomModule().isStreaming) return barred(t('l_wheatAfterBroadcasting'));
  if (hasLeft) return barred(t('l_studentLeave'));
  if (applyList.some(isHe)) {
    const run = () => void stage.students.agree(student).catch(leaveTrace);
    return [{ label: t('l_acceptApplication'), icon: 'connect', run }];
  }
  const awaited = countdownList.find(isHe);
  if (awaited) {
    const isVideo = awaited.connect_mode === ConnectModes.video;
    // Agreed means that only the connection itself is awaited; in other states the invitation is
    // shown as sent.
    if (awaited.connect_state === ConnectStates.agreed) {
      return barred(t(isVideo ? 'l_watingVideoConnect' : 'l_watingVoiceConnect'));
    }
    return barred(t(isVideo ? 'l_sentVideoInvition' : 'l_sentVoiceInvition'));
  }
  // Returns the handler, so that building the menu invites nobody.
  const invite = (mode: 1 | 2, kind: string) => () => {
    sensorsLogService.click(`${log}-邀请连麦-${kind}`);
    void stage.inviteStudent(student, mode, source);
  };
  return [
    { label: studentMenuText('inviteVideo'), icon: 'camera', run: invite(ConnectModes.video, '视频连麦') },
    { label: studentMenuText('inviteVoice'), icon: 'mic', run: invite(ConnectModes.voice, '语音连麦') },
  ];
}

/** A teacher's actions on a student, by the state of the student in the live's lists. */
export function studentItems(
  student: Person,
  place: keyof typeof PLACES,
  services: LiveServices,
  hasLeft = false,
): MenuItem[] {
  const { moderation } = services;
  // Read once for label, icon and action, so an open menu does what its label says even if the
  // student's state changes.
  const isMuted = useForbidListModule().getIfForbid(student.id);
  return [
    ...(usePublicClassStore().isDaviv ? [] : connectionItems(student, place, services, hasLeft)),
    {
      label: t(isMuted ? 'c_unmute' : 'c_mute'),
      icon: isMuted ? 'discuss-enable' : 'discuss-disable',
      run: () => void (isMuted ? moderation.unmute(student) : moderation.mute(student)),
    },
  ];
}
