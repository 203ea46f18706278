import { ChatKind } from '@common/live-messages';
import { t } from '@foundation/language';
import { isSystemNotice } from '@foundation/language/system-notices';
import type { MenuItem } from '@foundation/ui';
import type { LiveServices } from '../../services/services-root';
import { useForbidListModule, usePublicClassStore, useRoomModule } from '../../store';
import type { ChatRow } from './chat-row';
import { useChatStore } from './chat-store';
import { chatText } from './texts';

/** The state of a live whose messages can be taken back. */
const MAY_DELETE = 1;
const VIDEO = 1;
const VOICE = 2;
const FROM_CHAT = '2';

const isWritten = ({ kind }: ChatRow) => kind === ChatKind.text || kind === ChatKind.picture;

/** Everybody's texts and pictures but the own ones. */
export const mayReply = (row: ChatRow) => isWritten(row) && !row.state && !row.blockedWords;

/** What this teacher can do about a message; empty for notices that clients send by themselves. */
export function menuOf(row: ChatRow, { moderation, stage, sensorsLogService }: LiveServices): MenuItem[] {
  if (row.state || row.blockedWords || isSystemNotice(row.text)) return [];
  const isOthersCard = row.isTeacher && !row.isOwn && !isWritten(row);
  if (isOthersCard) return [];

  const { isDaviv } = usePublicClassStore();
  const { isEnterprise, roomInfo } = useRoomModule();
  const author = { id: row.author, name: row.name, avatar: row.avatar };
  const isMuted = useForbidListModule().getIfForbid(row.author);
  const mayDelete = Number(roomInfo.alive_type_state) === MAY_DELETE;
  const invite = (mode: 1 | 2) => () => void stage.inviteStudent(author, mode, FROM_CHAT);

  const items: (MenuItem | false)[] = [
    mayReply(row) && { label: t('replay'), icon: 'reply', run: () => (useChatStore().replyTo = row) },
    !isDaviv &&
      !isEnterprise &&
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
  if (row.isOwn) {
    const recall = () => void moderation.recall(row.id, row.author);
    items.push(mayDelete && { label: t('l_recall'), icon: 'undo', run: recall });
  } else if (!row.isTeacher) {
    items.push(
      !isDaviv && !isMuted && { label: chatText('inviteVideo'), icon: 'camera', run: invite(VIDEO) },
      !isDaviv && !isMuted && { label: chatText('inviteVoice'), icon: 'mic', run: invite(VOICE) },
      {
        label: t(isMuted ? 'c_unmute' : 'l_forbid'),
        icon: isMuted ? 'discuss-enable' : 'discuss-disable',
        run: () => void (isMuted ? moderation.unmute(author) : moderation.mute(author)),
      },
      mayDelete && {
        label: t('l_deleteMsg'),
        icon: 'delete',
        danger: true,
        run: () => void moderation.deleteMessage(row.id, author),
      },
    );
  }
  return items.filter((item) => item !== false);
}
