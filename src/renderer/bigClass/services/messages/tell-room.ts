import type { ClassMessage, ClassMessageKind } from '@classroom/constants/class-messages';
import { again, every } from '@foundation/http';
import { memberOf } from './late-messages';
import type { CustomMessage } from './records';

const TELL_AGAIN_MS = 3000;

interface Services {
  courseManage: {
    sendLessonParamsByIm(message: ClassMessage, onSent?: (id: string) => void): Promise<boolean>;
  };
  quorvoMsg: {
    readonly isConnected: boolean;
    isSending(kind: ClassMessageKind, userId?: string): boolean;
    hear(message: ClassMessage): void;
    on(name: `getCustomMsg-${ClassMessageKind}`, listener: (message: CustomMessage) => void): () => void;
  };
}

interface Rules {
  /** False once something newer counts here. */
  isWanted?(): boolean;
  /** Asks the server whether it still holds what is said. */
  isHeld?(): Promise<boolean>;
  /** The server has just accepted it, so that `isHeld` is asked only before the second try. */
  isNews?: boolean;
  /** Whom the order is about. */
  userId?: string;
}

/**
 * Sends a message again and again until it has gone out. While this client can't send, it doesn't receive colleagues'
 * orders either: so before each try it asks the server, and gives up once that holds something else. True once it is
 * out.
 */
export async function sayUntilHeard(
  { quorvoMsg }: Pick<Services, 'quorvoMsg'>,
  kind: ClassMessageKind,
  say: () => Promise<boolean>,
  { isWanted = () => true, isHeld = async () => true, isNews = false, userId }: Rules,
): Promise<boolean> {
  /** Rejects without an answer, and when the answer is older than a colleague's order. */
  async function ask(): Promise<boolean> {
    let isOld = false;
    const stop = quorvoMsg.on(`getCustomMsg-${kind}`, (message) => (isOld ||= Boolean(message.userId)));
    const answer = await isHeld().finally(stop);
    if (isOld) throw new Error(`A colleague's message ${kind} came before the answer`);
    return answer;
  }
  let isKnown = isNews;
  const tell = async () => {
    if (!isWanted() || !(isKnown || (await ask())) || !isWanted()) return false;
    isKnown = false;
    // Without a connection the message would wait in its channel, and go out later without a question to the server. An
    // own newer order that is still on its way was made before this message: members who hear this first drop that one.
    const isFree = quorvoMsg.isConnected && !quorvoMsg.isSending(kind, userId);
    if (!isFree || !(await say())) throw new Error(`The room has not heard message ${kind}`);
    return true;
  };
  return again(tell, { pauses: every(TELL_AGAIN_MS) });
}

/** The server has done it, so the room must hear of it, be it late, unless something newer counts. */
export function tellRoom(services: Services, message: ClassMessage, rules: Rules = {}): Promise<boolean> {
  const say = () => services.courseManage.sendLessonParamsByIm(message);
  const userId = memberOf(message)?.userId;
  return sayUntilHeard(services, message.type, say, { ...rules, isNews: true, userId });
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
