import type { ClassMessage } from '@classroom/constants/class-messages';
import { again, every } from '@foundation/http';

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
  const tell = async () => {
    if (isWanted() && !(await courseManage.sendLessonParamsByIm(message)))
      throw new Error(`The room has not heard message ${message.type}`);
  };
  await again(tell, { pauses: every(TELL_AGAIN_MS) });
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
