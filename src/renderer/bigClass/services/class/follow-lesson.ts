import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePersonalInfoModule, useRootStore, type OwnRecord } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { untilAnswered } from '@foundation/http';
import type { ClassServices } from './class-data';

type Services = Pick<ClassServices, 'quorvoMsg' | 'quorvoTim'>;

/** The server has answered about a later class of this lesson, so that the one that is shown here is over. */
export const isOfNextClass = ({ class_no }: Pick<OwnRecord, 'class_no'>): boolean =>
  class_no !== undefined && class_no !== usePersonalInfoModule().userInfo.class_no;

/** Passes on what the server knows of the class's state and this client could not hear: a begin, an end, a refused begin. */
export function followLesson({ quorvoMsg, quorvoTim }: Services, own: OwnRecord): void {
  const { lesson_state: state, current_time, actual_start_time } = own;
  const root = useRootStore();
  const isNext = state === LessonStates.BEFORE_CLASS && root.inClass && isOfNextClass(own);
  if ((state === LessonStates.AFTER_CLASS || isNext) && !root.afterClass) quorvoTim.emit('class-class-over');
  if (state === LessonStates.IN_CLASS) {
    usePersonalInfoModule().commit('setClassTimes', { current_time, actual_start_time });
  }
  const hasBegun = state === LessonStates.IN_CLASS && !root.inClass;
  const isTakenBack = state === LessonStates.BEFORE_CLASS && root.inClass;
  if (!hasBegun && !isTakenBack) return;
  const lessonState = hasBegun ? LessonStates.IN_CLASS : LessonStates.INTERACTIVE_STAGE;
  quorvoMsg.hear({ type: Kinds.LESSON_STATE_MSG, data: { lessonState } });
}

interface ClassPage extends Services {
  user: Pick<ClassServices['user'], 'reloadEntryInfo'>;
  courseManage: { reopenClass(): Promise<void> };
}

/** The lesson is held again: this computer was away when the class that it shows ended. */
export async function leaveFormerClass(services: ClassPage): Promise<void> {
  try {
    const { self } = await untilAnswered(() => services.user.reloadEntryInfo());
    followLesson(services, self);
  } catch {
    // The next class lets nobody in yet.
    services.quorvoTim.emit('class-class-over');
  }
  if (!useRootStore().afterClass) await services.courseManage.reopenClass();
}
