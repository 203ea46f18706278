import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { StreamKinds, type SharedKind } from '@common/live-picture';
import { DEFAULT_FILE } from '@foundation/board';
import { t } from '@foundation/language';
import type { CoursewareInUse, OnlineUser } from '../records';
import { isOwn } from './identity';
import { useMulTeachersModule } from './mul-teachers';
import { usePublicClassStore } from './root';
import { useStatusBarModule } from './status-bar';

/** A presentation that a teacher has chosen for the viewers. */
export type Choice =
  /** `isQuiet`: something has ended, and nobody needs to be told. */
  | { kind: 'camera'; isQuiet?: boolean }
  | { kind: 'screen' }
  /** A page's id, or a page that is still to be added. */
  | { kind: 'board'; page: string }
  /** Pages of a document count from 0. */
  | { kind: 'course'; page: number; courseware: CoursewareInUse };

export const NEW_PAGE = 'new';

/** The presentation beside the cameras and its presenter: none, once a page's presenter has gone. */
interface SeenPicture {
  kind: SharedKind;
  userId: string;
}

/** A page that somebody shows, by the server's record. Counted from 0. */
export interface PresentedPage {
  kind: 'board' | 'course';
  fileId: string;
  index: number;
  userId: string;
  userName: string;
}

/** The pages' tiles mark what is shown by this name. */
const nameOf = (userName?: string) => userName || t('c_teacher');

/** The viewers' picture: what this teacher asks for, and what the server's records say. */
export const usePictureModule = defineStore('picture', () => {
  const live = usePublicClassStore();
  const teachers = useMulTeachersModule();
  const bar = useStatusBarModule();

  /** This teacher's latest choice, until viewers see it or it has failed. */
  const wanted = shallowRef<Choice>();
  /** The server has said who shows which page. */
  const isReady = ref(false);

  /** By the server's record, also of a teacher who has gone. */
  const recorded = computed((): PresentedPage | undefined => {
    const file = live.coursewareListUsing.find(({ active_user_id }) => active_user_id);
    if (file) {
      const { fid: fileId, active_page, active_user_id: userId } = file;
      const userName = nameOf(file.active_user_name);
      return { kind: 'course', fileId, index: active_page - 1, userId, userName };
    }
    const { active, activePage, activeUserId: userId, activeUserName } = teachers.usingWhiteboard;
    if (active !== 1) return undefined;
    const userName = nameOf(activeUserName);
    return { kind: 'board', fileId: DEFAULT_FILE, index: activePage - 1, userId, userName };
  });
  const page = computed(() =>
    recorded.value && teachers.isStillShowing(recorded.value.userId) ? recorded.value : undefined,
  );

  const isShared = ({ user_id, user_type, on_stage }: OnlineUser) => {
    // The own share may have ended before the list tells of it.
    const isOver = user_type === StreamKinds.screen && isOwn(user_id) && bar.selectedScreenId === null;
    return on_stage === 1 && user_type !== StreamKinds.camera && !isOver;
  };
  const seen = computed<SeenPicture | undefined>((before) => {
    const stream = teachers.onlineUsers.find(isShared);
    if (!stream) return undefined;
    if (stream.user_type === StreamKinds.screen) return { kind: 'screen', userId: stream.user_id };
    if (recorded.value) return { kind: recorded.value.kind, userId: recorded.value.userId };
    // The whiteboard's stream serves courseware, too.
    return { kind: before?.kind === 'course' ? 'course' : 'board', userId: '' };
  });

  return {
    wanted,
    isReady,
    recorded,
    page,
    seen,
    isMine: computed(() => seen.value !== undefined && isOwn(seen.value.userId)),
  };
});
