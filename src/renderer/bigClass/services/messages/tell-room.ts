import type { ClassMessage, ClassMessageKind } from '@classroom/constants/class-messages';
import { again, every } from '@foundation/http';
import type { CustomMessage } from './records';

const TELL_AGAIN_MS = 3000;

interface Services {
  courseManage: {
    sendLessonParamsByIm(message: ClassMessage, onSent?: (id: string) => void): Promise<boolean>;
  };
  quorvoMsg: {
    readonly isConnected: boolean;
    isSending(kind: ClassMessageKind): boolean;
    hear(message: ClassMessage): void;
    on(name: `getCustomMsg-${ClassMessageKind}`, listener: (message: CustomMessage) => void): () => void;
  };
}

interface Rules {
  /** False once something newer counts here. */
  isWanted?(): boolean;
  /** Asks the server whether it still holds what is said. */
  isHeld?(): Promise<boolean>;
  /** It has held it for a moment only: the first try goes out unasked. */
  isNews?: boolean;
}

/**
 * Says something until the room has heard it. Whoever reaches nobody hears nobody: before each try the server is
 * asked, and what a colleague has changed meanwhile is not said any more. True once it is heard.
 */
export async function sayUntilHeard(
  { quorvoMsg }: Pick<Services, 'quorvoMsg'>,
  kind: ClassMessageKind,
  say: () => Promise<boolean>,
  { isWanted = () => true, isHeld = async () => true, isNews = false }: Rules,
): Promise<boolean> {
  /** Rejects without an answer, and when the answer is older than a colleague's order. */
  async function ask(): Promise<boolean> {
    let isOld = false;
    const stop = quorvoMsg.on(`getCustomMsg-${kind}`, ({ userId }) => (isOld ||= Boolean(userId)));
    const answer = await isHeld().finally(stop);
    if (isOld) throw new Error(`A colleague's message ${kind} came before the answer`);
    return answer;
  }
  let isKnown = isNews;
  const tell = async () => {
    if (!isWanted() || !(isKnown || (await ask())) || !isWanted()) return false;
    isKnown = false;
    // What waits for a connection goes out unasked, and members would drop a newer order that goes out after this.
    const isFree = quorvoMsg.isConnected && !quorvoMsg.isSending(kind);
    if (!isFree || !(await say())) throw new Error(`The room has not heard message ${kind}`);
    return true;
  };
  return again(tell, { pauses: every(TELL_AGAIN_MS) });
}

/** The server has done it, so the room must hear of it, be it late, unless something newer counts. */
export function tellRoom(services: Services, message: ClassMessage, rules: Rules = {}): Promise<boolean> {
  const say = () => services.courseManage.sendLessonParamsByIm(message);
  return sayUntilHeard(services, message.type, say, { ...rules, isNews: true });
}

/** The own client obeys the message as well, like everybody else. True once it is out. */
export async function repeatToRoom(
  services: Services,
  message: ClassMessage,
  onSent?: (id: string) => void,
): Promise<boolean> {
  const isTold = await services.courseManage.sendLessonParamsByIm(message, onSent);
  if (isTold) services.quorvoMsg.hear(message);
  return isTold;
}
