import type { Flag } from '@common/records';
import type { ContentItem } from './content';
import type { DiscussMessage } from './records';

/** The quoted message, as it travels with the answer to it. */
export interface Quote {
  srcId: string;
  srcUserId: string;
  srcUserName: string;
  /** Text, or a list of content in JSON. */
  srcContent: string;
}

export interface OutgoingChat {
  allContent: ContentItem[];
  /** The text that is checked for forbidden words. */
  pureTextContent: string;
  atUserList: string[];
  quote?: Quote;
}

export interface SendRequest extends OutgoingChat {
  /** The answers name it too. */
  sendId: number;
  /** After this time, in milliseconds, the writer has the text back: it must not go out any more. */
  deadline: number;
}

/** Requests of the discussion window to the class. */
export type DiscussionRequest =
  | { actionType: 'sendMsg'; data: SendRequest }
  | { actionType: 'resendMessage'; data: DiscussMessage }
  /** Asks for messages older than this one; without one for the newest. */
  | { actionType: 'getHistoryMsg'; data?: Pick<DiscussMessage, 'id' | 'realId' | 'userId' | 'interact_id'> }
  /** Which of these own messages have arrived at the server? */
  | { actionType: 'findStored'; data: { realIds: string[] } }
  | { actionType: 'revokeMsg'; title: string; data: { realId: string; userId: string; msgId: string } }
  | { actionType: 'forbidMsg'; data: { userId: string; flag: Flag } }
  | { actionType: 'changeGlobalForbidWords'; data: { flag: boolean } }
  | { actionType: 'screenCapture'; data: { type: '' | 'minimum' } }
  | { actionType: 'picturePreview'; data: ContentItem };

export type SendRefusal = 'sensitiveWord' | 'notAllowed' | 'tooLong' | 'failed';

declare module '@foundation/bridge/page-messages' {
  interface MessagesBetweenPages {
    afterSubmitted: [sendId: number];
    /** The message was not sent. With a sensitive word its record comes along. */
    sendMsgFail: [{ sendId: number; type: SendRefusal; content?: DiscussMessage }];
    getHistoryMsgFinish: [{ hasMore: boolean }];
    getHistoryMsgError: [];
    foundStored: [{ realIds: string[] }];
    handleForbidAllMsgSuccess: [];
    getAtReplyMsg: [{ message: DiscussMessage }];
  }
}
