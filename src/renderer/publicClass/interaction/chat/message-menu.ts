/*
 * Builds and opens the menu of actions on a chat message. `openMessageMenu` first builds the items
 * to see whether there are any, then asks whether the author is still watching, and builds them
 * again with that answer. `menuOf` decides by the row, the room and the kind of live; the actions
 * themselves are left to the moderation service, the chat store and the shared student items.
 */
import { ChatKind } from '@common/live-messages';
import { t } from '@foundation/language';
import { isSystemNotice } from '@foundation/language/system-notices';
import { openMenu, type MenuItem } from '@foundation/ui';
import { connectCommands } from '../../services/api';
import type { LiveServices } from '../../services/services-root';
import { usePublicClassStore, useRoomModule } from '../../store';
import { studentItems } from '../student-menu/student-items';
import type { ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { deleteMessage } from './delete-message';
import { chatText } from './texts';

/** The state of a live whose messages can be taken back. */
const MAY_DELETE = 1;

const isWritten = ({ kind }: ChatRow) => kind === ChatKind.text || kind === ChatKind.picture;

/**
 * A reply needs a text or picture that has no pending `state` and no blocked words.
 */
export const mayReply = (row: ChatRow) => isWritten(row) && !row.state && !row.blockedWords;

/** A menu opens no later for what the server says. */
const LONGEST_LOOK_MS = 300;

/**
 * Only other people who aren't teachers are looked up. The result is true only if the server says
 * in time that the author isn't watching.
 */
async function hasLeft(row: ChatRow): Promise<boolean> {
  if (row.isTeacher || row.isOwn) return false;
  // The timer answers true, "still watching", just as a failed request does: after 300 ms without
  // an answer the author counts as present.
  const late = new Promise<boolean>((resolve) => setTimeout(resolve, LONGEST_LOOK_MS, true));
  const isWatching = await Promise.race([connectCommands.isWatching(row.author), late]).catch(() => true);
  return !isWatching;
}

export async function openMessageMenu(event: MouseEvent, row: ChatRow, services: LiveServices) {
  // An empty menu is given up before the server is asked.
  if (menuOf(row, services).length === 0) return;
  const isAuthorGone = await hasLeft(row);
  // Built anew, because the row or the room may have changed during the wait.
  openMenu(event, menuOf(row, services, isAuthorGone));
}

/** Actions of this teacher on a message; none for notices that clients send by themselves. */
function menuOf(row: ChatRow, services: LiveServices, isAuthorGone = false): MenuItem[] {
  if (row.state || row.blockedWords || isSystemNotice(row.text)) return [];
  // Cards of another teacher get no menu at all, while his texts and pictures can still be replied
  // to.
  const isOthersCard = row.isTeacher && !row.isOwn && !isWritten(row);
  if (isOthersCard) return [];

  const { moderation, sensorsLogService } = services;
  const { isEnterprise, roomInfo } = useRoomModule();
  const mayAsk = !usePublicClassStore().isDaviv && !isEnterprise;
  const mayDelete = roomInfo.alive_type_state === MAY_DELETE;
  const author = { id: row.author, name: row.name || chatText('viewer'), avatar: row.avatar };

  // A condition that isn't met leaves `false` in the list; the filter at the end takes it out, so
  // the order here is the order in the menu.
  const items: (MenuItem | false)[] = [
    mayReply(row) && { label: t('replay'), icon: 'reply', run: () => (useChatStore().replyTo = row) },
    mayAsk &&
      row.kind === ChatKind.text &&
      row.type === 0 && {
        label: t('l_addQue'),
        icon: 'dialogue-map',
        run() {
          sensorsLogService.click('互动区消息-更多-加入提问');
          void moderation.markAsQuestion(row.id);
        },
      },
  ];
  // Own messages can be recalled and those of viewers deleted, both only while the room allows it.
  // Another teacher's text gets neither.
  if (row.isOwn) {
    const recall = () => void moderation.recall(row.id, row.author);
    items.push(mayDelete && { label: t('l_recall'), icon: 'undo', run: recall });
  } else if (!row.isTeacher) {
    const remove = () => void deleteMessage(services, row.id, author);
    items.push(
      ...studentItems(author, 'chat', services, isAuthorGone),
      mayDelete && { label: t('l_deleteMsg'), icon: 'delete', danger: true, run: remove },
    );
  }
  return items.filter((item) => item !== false);
}
