import { bigClassIpc } from '@classroom/bridge';
import { usePersonalInfoModule } from '@classroom/store';
import { BigClassHttp } from '@foundation/http';

/** A command about the lesson of this window. */
export function postForLesson<Answer = unknown>(
  command: string,
  fields: Record<string, unknown> = {},
): Promise<Answer> {
  const { app_id, id } = bigClassIpc.getLessonData();
  return BigClassHttp.post<Answer>(command, { app_id, lesson_id: id, ...fields });
}

export const ownId = (): string => usePersonalInfoModule().getSelfUserId;
