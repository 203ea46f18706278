/*
 * Keeps the places of dragged windows in localStorage, grouped by lesson. Each call reads the
 * whole list again and looks up the current lesson; saving and removing write the list back, so
 * nothing is held in memory between calls.
 */
import { bigClassIpc } from '@classroom/bridge';
import { parsedJson } from '@common/parsed-json';
import type { DragPosition } from './dragger';

const KEY = 'draggers_position_storage';
const KEPT_LESSONS = 5;

interface LessonPlaces {
  lessonId: string;
  draggerList: { node: string; position: DragPosition }[];
}

/**
 * Anything but an array counts as nothing stored, and entries without a list of places are
 * dropped.
 */
function read(): LessonPlaces[] {
  const stored = parsedJson(localStorage.getItem(KEY));
  return Array.isArray(stored) ? stored.filter((lesson) => Array.isArray(lesson?.draggerList)) : [];
}

const lessonId = () => String(bigClassIpc.getLessonData().id);

/** Where this user has put the tool windows of the last lessons. */
export const positionStorage = {
  find(node: string): DragPosition | undefined {
    const lesson = read().find((one) => one.lessonId === lessonId());
    return lesson?.draggerList.find((one) => one.node === node)?.position;
  },

  save(node: string, position: DragPosition): void {
    const lessons = read();
    let lesson = lessons.find((one) => one.lessonId === lessonId());
    if (!lesson) lessons.push((lesson = { lessonId: lessonId(), draggerList: [] }));
    lesson.draggerList = [...lesson.draggerList.filter((one) => one.node !== node), { node, position }];
    // New lessons are added at the end, so a sixth pushes out the first. Saving again in an older
    // lesson doesn't move it back.
    localStorage.setItem(KEY, JSON.stringify(lessons.slice(-KEPT_LESSONS)));
  },

  remove(node: string): void {
    const lessons = read();
    const lesson = lessons.find((one) => one.lessonId === lessonId());
    if (!lesson) return;
    lesson.draggerList = lesson.draggerList.filter((one) => one.node !== node);
    localStorage.setItem(KEY, JSON.stringify(lessons));
  },
};
