/*
 * Posts commands with the ids of this window's lesson and gives the user's own id, both read at
 * the time of the call.
 */
import { bigClassIpc } from '@classroom/bridge';
import { lessonIds } from '@classroom/lesson';
import { usePersonalInfoModule } from '@classroom/store';
import { BigClassHttp } from '@foundation/http';

/** A command about the lesson of this window. */
export function postForLesson<Answer = unknown>(
  command: string,
  fields: Record<string, unknown> = {},
): Promise<Answer> {
  // A field given by the caller replaces a lesson id of the same name.
  return BigClassHttp.post<Answer>(command, { ...lessonIds(bigClassIpc.getLessonData()), ...fields });
}

export const ownId = (): string => usePersonalInfoModule().getSelfUserId;
