/*
 * Joins the pending requests of teachers and students into one list of uniform rows, teachers
 * first, for the view to show. The rows are computed from the stores, so a changed list or timer
 * rebuilds them. Pressing a row's button hands the id and name to the stage service, and nothing
 * here removes the row: it goes when the store's list changes.
 */
import { computed } from 'vue';
import { t } from '@foundation/language';
import { usePublicClass } from '../../page';
import { useMeetingListModule, useMulTeachersModule, useTimersModule } from '../../store';
import { viewText } from './texts';

const VIDEO = 1;

interface Application {
  id: string;
  avatar: string;
  text: string;
  /** Until it is ignored; nothing without a limit. */
  seconds?: number;
  agree(): void;
  refuse(): void;
}

/** Teachers and students who ask to come on stage. */
export function useApplications() {
  const { teachers, students } = usePublicClass().services.stage;
  const timers = useTimersModule();

  const fromTeachers = computed(() =>
    useMulTeachersModule().applyUsers.map(({ teacherId: id, nickName: name, headImage }): Application => {
      // Timers are kept by teacher id. A missing or used-up one gives 0, which becomes undefined
      // below, so the row shows no countdown.
      const left = timers.timers[id]?.left.appling ?? 0;
      return {
        id,
        avatar: headImage,
        text: viewText('applies', { name }),
        seconds: left > 0 ? left : undefined,
        agree: () => void teachers.agree({ id, name }),
        refuse: () => void teachers.refuse({ id, name }),
      };
    }),
  );

  const fromStudents = computed(() =>
    useMeetingListModule().applyList.map(
      ({ user_id: id, user_name: name, avatar, connect_mode }): Application => {
        // The mode is turned into a number before comparing, so "1" and 1 both mean video;
        // whatever else comes is worded as voice.
        const isVideo = Number(connect_mode) === VIDEO;
        return {
          id,
          avatar,
          text: t(isVideo ? 'l_applyingVideoConnect' : 'l_applyingVoiceConnect', { x: name }),
          // What went wrong has been told.
          agree: () => void students.agree({ id, name }).catch(() => {}),
          refuse: () => void students.refuse({ id, name }),
        };
      },
    ),
  );

  return computed(() => [...fromTeachers.value, ...fromStudents.value]);
}
