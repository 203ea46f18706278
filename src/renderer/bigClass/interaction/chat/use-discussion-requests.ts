/*
 * Carries out requests that the discussion window sends over one IPC event, choosing the handler
 * by `actionType`. Sending and muting everybody are handed to their own composables, history is
 * read from the message log, and results return through `tellDiscussion`. A recall takes two
 * steps: the request only sends a custom message, and the success event of that message then
 * updates the store and the log. The listeners live as long as the surrounding scope.
 */
import { endWithScope } from '@foundation/utilities/end-with-scope';
import type { DiscussionRequest } from '@classroom/chat';
import { ImCustomMsgKinds as Kinds } from '@classroom/constants';
import { usePersonalInfoModule, useScreenShareModule, useStudentModule } from '@classroom/store';
import { failureText } from '@foundation/http';
import { isConfirmed, toast } from '@foundation/ui';
import { useClassroom } from '../../page';
import { useScreenCaptureShortcut } from '../../views/top-bar/use-screen-capture-shortcut';
import { tellDiscussion } from './chat-window';
import { loadMissedMessages } from './missed-messages';
import { readStored, storedMessageId } from './stored-message-id';
import { chatText } from './texts';
import { useMessageSends } from './use-message-sends';
import { useMuteMessages } from './use-mute-messages';

type Action = DiscussionRequest['actionType'];
/**
 * Picks the one request of the union with this action, so each handler sees the data that belongs
 * to it.
 */
type RequestOf<Type extends Action> = Extract<DiscussionRequest, { actionType: Type }>;

const PAGE_SIZE = 10;

/** Does what the discussion window asks for: the room's messages come and go in this window. */
export function useDiscussionRequests(): void {
  const { services, ipc } = useClassroom();
  const { quorvoMsg, message: chatLog } = services;
  const chat = useStudentModule();
  const self = usePersonalInfoModule();
  const share = useScreenShareModule();
  const { send, resend } = useMessageSends();
  const { changeForAll } = useMuteMessages();
  const { startCapture } = useScreenCaptureShortcut();

  // Ends in exactly one answer to the window, finish or error. Without `oldest` the query names no
  // starting point.
  async function loadHistory(oldest: RequestOf<'getHistoryMsg'>['data']): Promise<void> {
    try {
      // The log knows messages by their stored id, not by the `realId` alone.
      const msgId = oldest && storedMessageId(oldest);
      const { list, total } = await chatLog.getHistoryMessage({
        id: oldest?.interact_id,
        msgId,
        pageSize: PAGE_SIZE,
      });
      const page = list.map(readStored);
      if (page.length > 0) chat.commit('getHistoryDisMsg', page);
      // A short page means the end is reached. With a total of 25, a page of 10 gives true and a
      // page of 5 gives false; a total of 10 gives false even with a full page.
      tellDiscussion('getHistoryMsgFinish', { hasMore: total > PAGE_SIZE && page.length === PAGE_SIZE });
    } catch (error) {
      toast.error(failureText(error, chatText('noHistory')));
      tellDiscussion('getHistoryMsgError');
    }
  }

  // The wanted ids serve as the known ones, so reading back stops at the page where one of them
  // turns up.
  async function findStored(realIds: string[]): Promise<void> {
    const { stored } = await loadMissedMessages(chatLog, new Set(realIds));
    tellDiscussion('foundStored', { realIds: realIds.filter((realId) => stored.has(realId)) });
  }

  async function revoke({ data, title }: RequestOf<'revokeMsg'>): Promise<void> {
    if (data.userId !== self.getSelfUserId) return;
    // While the own screen is shared this window is out of sight.
    if (!share.getIsSelfScreenSharing && !(await isConfirmed({ title }))) return;
    // Nothing is removed yet: if this message fails to go out, the line stays.
    quorvoMsg.sentCustomMsg({ type: Kinds.CANCEL_TEXT_MSG, data });
  }

  // The mapped type demands a handler for each action, so a new kind of request does not compile
  // until it has one.
  const actions: { [Type in Action]: (request: RequestOf<Type>) => unknown } = {
    sendMsg: ({ data }) => send(data),
    resendMessage: ({ data }) => resend(data),
    getHistoryMsg: ({ data }) => loadHistory(data),
    // The window gets no answer on failure; it is only logged.
    findStored: ({ data }) => findStored(data.realIds).catch(ipc.logFailure),
    revokeMsg: revoke,
    forbidMsg: ({ data }) =>
      quorvoMsg.sentCustomMsg({
        type: Kinds.FORBIDDEN_WORD_MSG,
        data: { ...data, stateType: 'is_forbid_words' },
      }),
    changeGlobalForbidWords: ({ data }) => changeForAll(data),
    screenCapture: ({ data }) => startCapture(data.type, 'chat'),
    picturePreview({ data }) {
      if (!share.getIsSelfScreenSharing) quorvoMsg.emit('picturePreview', data);
    },
  };

  endWithScope(
    ipc.registerIpcEvent('interaction-module-update', (request) => {
      // Looks at own keys only, so a name such as `toString` ends in the warning instead of
      // calling an inherited method.
      const act = Object.hasOwn(actions, request.actionType) && actions[request.actionType];
      if (act) act(request as never);
      else ipc.consoleLog({ msg: '未处理子模块传递的信息', action: request.actionType }, 'warn');
    }),
    quorvoMsg.on('getTopBarCaptureData', (dataUrl) => tellDiscussion('getCaptureData', dataUrl)),
    quorvoMsg.on(`sendCustomSuccess-${Kinds.CANCEL_TEXT_MSG}`, ({ data }) => {
      // `msgId` serves as the stored id only where `realId` is empty; otherwise that id is put
      // together from lesson, author and `realId`.
      chat.commit('revokeMsg', data);
      const { msgId: id, userId, realId } = data;
      chatLog.revokedMessage(storedMessageId({ id, userId, realId })).catch(ipc.logFailure);
    }),
  );
}
