import { ImCustomMsgKinds as Kinds } from '@common/class-message-kinds';
import { isListedTool, ToolKindConstants as Tools, type ToolKind } from '@common/class-tools';
import type { ClassMessageKind, ClassMessages } from './class-messages';

/** The other tools show what lies on the board, whose own messages keep the class together. */
export type ClassTool = Exclude<ToolKind, typeof Tools.COURSEWARE | typeof Tools.AUDIO | typeof Tools.VIDEO>;

type ActionOf<Data> = Data extends { action: infer Action } | { actionType: infer Action } ? Action : never;

interface ToolMessages<Kind extends ClassMessageKind> {
  /** By which the teaching side begins, changes and ends it. */
  kinds: readonly [Kind, ...Kind[]];
  /** Actions that make void whatever was said of the tool before. */
  turns: readonly ActionOf<ClassMessages[Kind]>[];
}
const toolMessages = <Kind extends ClassMessageKind>(messages: ToolMessages<Kind>) => messages;

export const TOOL_MESSAGES = {
  [Tools.RANK_LIST]: toolMessages({ kinds: [Kinds.RANK_LIST_MSG], turns: ['open', 'close'] }),
  [Tools.RESPONDER]: toolMessages({
    kinds: [Kinds.SHOW_RESPONDER_MSG],
    turns: ['start', 'restart', 'close'],
  }),
  [Tools.RANDOM_SELECT]: toolMessages({ kinds: [Kinds.RANDOM_SELECT_MSG], turns: ['open', 'close'] }),
  [Tools.ANSWER_MACHINE]: toolMessages({
    kinds: [Kinds.SET_ANSWER_MSG, Kinds.SET_ANSWER_BEFORE_CLASS_MSG],
    turns: ['release', 'end'],
  }),
  [Tools.COUNTDOWN]: toolMessages({
    kinds: [Kinds.COUNTDOWN_MSG],
    turns: ['start', 'pause', 'resume', 'reset', 'restart', 'stop'],
  }),
  [Tools.ATTENDANCE]: toolMessages({ kinds: [Kinds.ATTENDANCE_MSG], turns: ['start', 'end'] }),
} as const satisfies Record<ClassTool, unknown>;

/** Of the tools that one answer of the server restores. */
export const LISTED_TOOLS_MESSAGES = (Object.keys(TOOL_MESSAGES).map(Number) as ClassTool[])
  .filter(isListedTool)
  .flatMap((kind): readonly ClassMessageKind[] => TOOL_MESSAGES[kind].kinds);
