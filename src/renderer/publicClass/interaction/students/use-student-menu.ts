/*
 * Builds and opens the menu of one student in the list. A press first asks the server for the
 * student's state, and the items follow from that answer together with the stores: one part for
 * the connection, one for muting. The connection part offers to end a link, to accept an
 * application or to invite, or gives the reason why inviting is impossible now.
 */
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { openMenu, toast, type MenuItem } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities/latest-only';
import { usePublicClass } from '../../page';
import type { Person, StageService } from '../../services/contract';
import type { RoomService } from '../../services/room/room-service';
import { tellNotOnStage } from '../../services/stage/rules';
import { useMulTeachersModule, usePublicClassStore, useRoomModule } from '../../store';
import { chatText } from '../chat/texts';

type StudentStatus = Awaited<ReturnType<RoomService['getStudentStatus']>>;

const States = { waiting: 1, connecting: 2, linked: 3 } as const;
const APPLIED = 1;
const VIDEO = 1;
const VOICE = 2;
const FROM_LIST = 1;

/** Asks first. */
export async function endConnection(stage: StageService, student: Person): Promise<void> {
  // Only a teacher who is on stage himself may end a student's link; others are just told so.
  if (useMulTeachersModule().onStage) await stage.students.end(student);
  else tellNotOnStage();
}

/** Why this student can't be invited now. */
function whyNot({ connect_state, connect_mode, is_forbid }: StudentStatus): string {
  const isVideo = Number(connect_mode) === VIDEO;
  // The first reason that fits wins: a muted student gets the hint about unmuting even when the
  // live isn't streaming either.
  if (Number(is_forbid) === 1) return t('l_canAfterUnmute');
  if (!useRoomModule().isStreaming) return t('l_wheatAfterBroadcasting');
  if (Number(connect_state) === States.connecting) {
    return t(isVideo ? 'l_watingVideoConnect' : 'l_watingVoiceConnect');
  }
  if (Number(connect_state) === States.waiting) {
    return t(isVideo ? 'l_sentVideoInvition' : 'l_sentVoiceInvition');
  }
  return '';
}

/** What a teacher can do about a student of the list, by what the server says of him at this moment. */
export function useStudentMenu() {
  const { room, stage, moderation, sensorsLogService } = usePublicClass().services;
  // Shared by all presses on this list, so that a later press makes the earlier ones outdated.
  const begin = latestOnly();

  function connectionItems(student: Person, status: StudentStatus): MenuItem[] {
    // Returns the handler instead of running it, so the click is logged and the invitation sent
    // only when the item is chosen.
    const invite = (mode: 1 | 2, log: string) => () => {
      sensorsLogService.click(`在线学员列表-邀请连麦-${log}`);
      void stage.inviteStudent(student, mode, FROM_LIST);
    };
    const state = Number(status.connect_state);
    if (state === States.linked) {
      const run = () => void endConnection(stage, student);
      return [{ label: t('l_endedLink'), icon: 'iconlianmai_guaduan', danger: true, run }];
    }
    // Waiting has two meanings, told apart by `connect_type`: state 1 with type 1 is the student's
    // own application and can be accepted, while state 1 with another type goes on to `whyNot`,
    // which says that an invitation was sent.
    if (state === States.waiting && Number(status.connect_type) === APPLIED) {
      const run = () => void stage.students.agree(student).catch(() => {});
      return [{ label: t('l_acceptApplication'), icon: 'connect', run }];
    }
    const reason = whyNot(status);
    // The reason itself becomes the only connection item, and it can't be chosen.
    if (reason) return [{ label: reason, disabled: true, run() {} }];
    return [
      { label: chatText('inviteVideo'), icon: 'camera', run: invite(VIDEO, '视频连麦') },
      { label: chatText('inviteVoice'), icon: 'mic', run: invite(VOICE, '语音连麦') },
    ];
  }

  function itemsOf(student: Person, status: StudentStatus): MenuItem[] {
    const isMuted = Number(status.is_forbid) === 1;
    return [
      ...(usePublicClassStore().isDaviv ? [] : connectionItems(student, status)),
      {
        label: t(isMuted ? 'c_unmute' : 'c_mute'),
        icon: isMuted ? 'discuss-enable' : 'discuss-disable',
        run: () => void (isMuted ? moderation.unmute(student) : moderation.mute(student)),
      },
    ];
  }

  return async function open(button: Element, student: Person): Promise<void> {
    const isLatest = begin();
    try {
      const status = await room.getStudentStatus(useRoomModule().roomInfo.group_id ?? '', student.id);
      // While the answer was on its way, another student may have been pressed or the list redrawn
      // without this button; the menu would then open for the wrong student or at no place.
      if (isLatest() && button.isConnected) openMenu(button, itemsOf(student, status), 'bottom-end');
    } catch (error) {
      if (isLatest()) toast.error(failureText(error));
    }
  };
}
