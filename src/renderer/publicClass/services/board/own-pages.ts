import { DEFAULT_FILE } from '@foundation/board';
import { useMulTeachersModule, usePublicClassStore } from '../../store';

export interface OwnPage {
  fileId: string;
  /** Counted from 0. */
  index: number;
}

/** This teacher shows it, as the server has it. */
export const isMine = (kind: 'board' | 'course'): boolean =>
  kind === 'board' ? useMulTeachersModule().useBoardIsMe : usePublicClassStore().useCourseIsMe;

/** What this teacher shows, as the server has it. */
export function ownPages(): OwnPage[] {
  const { useBoardIsMe, usingWhiteboard } = useMulTeachersModule();
  const { useCourseIsMe, coursewareActive } = usePublicClassStore();
  const pageOf = (fileId: string, page: unknown) => ({ fileId, index: Number(page) - 1 });
  return [
    ...(useCourseIsMe && coursewareActive
      ? [pageOf(coursewareActive.fid, coursewareActive.active_page)]
      : []),
    ...(useBoardIsMe ? [pageOf(DEFAULT_FILE, usingWhiteboard.activePage)] : []),
  ];
}
