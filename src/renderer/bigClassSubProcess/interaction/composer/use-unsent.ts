import { whenever } from '@vueuse/core';
import { onScopeDispose } from 'vue';
import { ChatMessageStates as States } from '@classroom/constants';
import { usePersonalInfoModule, useStudentModule, type DiscussMessage } from '@classroom/store';
import { askClass, useDiscussionPage } from '../page';
import type { Draft, UnsentDraft } from './draft';

/** Longer than the class waits for the server. */
const PATIENCE_MS = 15_000;
/** Of own messages that have not gone out. */
const UNSENT_STATES: readonly unknown[] = [
  States.SENDING,
  States.MSG_IMAGE_SENDING_STATUS,
  States.FAILED,
  States.IMAGE_FAILED,
];

/**
 * Messages that stand in the list and have not gone out. Should the window close before, they are drafts again
 * in the next one, unless the server has them: then only the news of it was missed.
 */
export function useUnsent(handlers: { changed(): void; giveBack(draft: Draft): void }) {
  const { ipc } = useDiscussionPage();
  const chat = useStudentModule();
  const self = usePersonalInfoModule();
  /** By their `realId`. */
  const unsent = new Map<string, UnsentDraft>();
  /** Of the last window, until the server has told. */
  let doubtful: readonly UnsentDraft[] = [];

  const ownMessages = () => chat.discussMsgList.filter(({ userId }) => userId === self.getSelfUserId);

  function hold(
    message: Pick<DiscussMessage, 'realId' | 'isRevoked' | 'state'>,
    { parts, quote }: Draft,
  ): void {
    const { realId } = message;
    unsent.set(realId, { realId, parts, quote });
    whenever(
      () => message.isRevoked || !UNSENT_STATES.includes(message.state),
      () => {
        unsent.delete(realId);
        handlers.changed();
      },
      { immediate: true, once: true },
    );
  }

  function settle(stored: readonly string[] = []): void {
    clearTimeout(waiting);
    const drafts = doubtful;
    doubtful = [];
    // A returned text stands before the present one.
    for (const draft of drafts.toReversed()) {
      const message = ownMessages().find(({ realId }) => realId === draft.realId);
      if (message) {
        hold(message, draft);
        continue;
      }
      unsent.delete(draft.realId);
      if (!stored.includes(draft.realId)) handlers.giveBack(draft);
    }
    handlers.changed();
  }

  let waiting: ReturnType<typeof setTimeout> | undefined;
  const subscriptions = [
    ipc.registerIpcEvent('foundStored', ({ realIds }) => settle(realIds)),
    // A class page that is loaded anew sends nothing of what the last one had begun.
    ipc.registerIpcEvent('resend-init-data', () => {
      for (const realId of unsent.keys()) chat.commit('setMsgState', { realId, state: States.FAILED });
    }),
  ];
  onScopeDispose(() => {
    clearTimeout(waiting);
    subscriptions.forEach((stop) => stop());
  });

  return {
    list: () => [...unsent.values()],
    /** The message that has just come into the list. */
    holdLatest(draft: Draft): void {
      const message = ownMessages().at(-1);
      if (message) hold(message, draft);
    },
    resume(drafts: readonly UnsentDraft[]): void {
      doubtful = drafts;
      for (const draft of drafts) unsent.set(draft.realId, draft);
      if (drafts.length === 0) return;
      waiting = setTimeout(settle, PATIENCE_MS);
      askClass({ actionType: 'findStored', data: { realIds: drafts.map(({ realId }) => realId) } });
    },
  };
}
