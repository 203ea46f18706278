/*
 * Takes one press of a lesson's enter button through a fixed chain: the device check, the choice
 * of role, `withReplay`, `refusalOf`, and only then the room window. A step that fails or is
 * called off ends the attempt. The chosen role travels in a copy of the record, so the listed
 * lesson stays as it is. `isEntering` spans the whole chain, while `isAllowEnterRoom` feeds both
 * the button's look and the role question.
 */
import { computed, ref } from 'vue';
import type { RoleCode } from '@common/records';
import { AnalyticsEventNames, LessonStates } from '@foundation/constants';
import { answerOf } from '@foundation/ui';
import { throttle } from '@foundation/utilities';
import { useEntrance } from '../../page';
import { entranceText } from '../../texts';
import ChooseRoleDialog from './ChooseRoleDialog.vue';
import { canIEnterClassRoom } from './device-check';
import { refusalOf, withReplay } from './entry-gates';
import { enterButtonType, type ListedLesson } from './lesson-records';
import { openRoomWindow } from '../../open-room';
import { closeTips, showTips } from './tips';
import { useEarlyEntry } from './use-early-entry';

const DOUBLE_CLICK_MS = 800;

/** Enters a lesson's room after all checks: device, role, account and time. */
export function useLessonEnter(lesson: () => ListedLesson) {
  const page = useEntrance();
  const { ipc, services } = page;
  const isAllowEnterRoom = useEarlyEntry(lesson);
  const isEntering = ref(false);

  /** The record in the role that the user enters with; nothing when the question was closed. */
  async function chooseRole(entered: ListedLesson): Promise<ListedLesson | undefined> {
    const { roles, lesson_state } = entered;
    // After class nobody is asked: a merged lesson then keeps the role of its first record, even
    // if it has several.
    if (roles.length === 1 || lesson_state === LessonStates.AFTER_CLASS) return entered;
    const role = await answerOf<RoleCode | undefined>(ChooseRoleDialog, () => ({
      roles,
      allowEnterRoom: isAllowEnterRoom.value,
    }));
    return role === undefined ? undefined : { ...entered, role };
  }

  async function enterLiving(entered: ListedLesson): Promise<void> {
    const refusal = await refusalOf(entered, services.lesson);
    if (refusal) return showTips(refusal.text, refusal.kind);
    const isOpened = await openRoomWindow(page, 'bigClass', entered.role, () => {
      ipc.setLessonData('bigClass', entered);
      services.sensorsLog.sentLog(AnalyticsEventNames.ENTER_LESSON, {
        class_id: entered.id,
        app_id: entered.app_id,
        pc_live_state: entered.lesson_state,
      });
    });
    if (!isOpened) showTips(entranceText('roomIsOpen'));
  }

  async function enter(entered: ListedLesson): Promise<void> {
    // The throttle only holds back presses within 800 ms, but the checks and an open role dialog
    // can last longer; this guard covers the rest.
    if (isEntering.value) return;
    isEntering.value = true;
    closeTips();
    try {
      if (!(await canIEnterClassRoom(page, entered))) return;
      const chosen = await chooseRole(entered);
      if (chosen) await enterLiving(await withReplay(chosen, services.lesson));
    } finally {
      // Also reached after a failed device check, a closed role dialog or a thrown error; without
      // it every later press would return at the guard above.
      isEntering.value = false;
    }
  }

  return {
    isEntering,
    buttonType: computed(() => enterButtonType(lesson(), isAllowEnterRoom.value)),
    enterClassRoom: throttle(() => void enter(lesson()), DOUBLE_CLICK_MS),
  };
}
