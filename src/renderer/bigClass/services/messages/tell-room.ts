import { wait } from '@common/wait';
import type { ClassMessage } from '@classroom/constants/class-messages';

const TELL_AGAIN_MS = 3000;

interface Services {
  courseManage: {
    sendLessonParamsByIm(message: ClassMessage, onSent?: (id: string) => void): Promise<boolean>;
  };
}

/** The server has done it, so the room must hear of it, be it late, unless something newer counts. */
export async function tellRoom(
  { courseManage }: Services,
  message: ClassMessage,
  isWanted = () => true,
): Promise<void> {
  while (isWanted() && !(await courseManage.sendLessonParamsByIm(message))) {
    await wait(TELL_AGAIN_MS);
  }
}

/** The own client obeys the message as well, like everybody else. True once it is out. */
export async function repeatToRoom(
  services: Services & { quorvoMsg: { hear(message: ClassMessage): void } },
  message: ClassMessage,
  onSent?: (id: string) => void,
): Promise<boolean> {
  const isTold = await services.courseManage.sendLessonParamsByIm(message, onSent);
  if (isTold) services.quorvoMsg.hear(message);
  return isTold;
}
