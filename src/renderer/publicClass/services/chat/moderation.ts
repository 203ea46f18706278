import { insist, InStep, untilAnswered } from '@foundation/http';
import { t } from '@foundation/language';
import { TinyEventEmitter } from '@foundation/utilities/emitter';
import { newestAnswer } from '@foundation/utilities/latest-only';
import { useForbidListModule, useMeetingListModule, useRoomModule } from '../../store';
import { discussionCommands, ownLive } from '../api';
import type { Author, ImService, ModerationEvents, Notices } from '../contract';
import { storeAndTell } from './store-and-tell';

interface MutedRecord {
  user_id: string;
  wx_nickname?: string;
  wx_avatar?: string;
}

/**
 * `moderation`: whose messages go, and who may write. The server is asked first, and only then everybody is told.
 * No order rejects: the events tell what became of it.
 */
export class LiveModeration extends TinyEventEmitter<ModerationEvents> {
  constructor(
    private readonly quorvoTim: ImService,
    private readonly notices: Notices,
  ) {
    super();
    const muted = useForbidListModule();
    const list = new InStep(() => this.refreshMuted());
    /** Of two teachers the slower one may tell last what the other has undone: the server knows. */
    const follow = (change: () => void) => {
      this.changes += 1;
      change();
      void list.update();
    };
    quorvoTim.on('forbid_user_info', ({ user_id }) => follow(() => muted.setForbid(user_id)));
    quorvoTim.on('cancel_forbid_user', ({ user_id }) => follow(() => muted.removeForbid(user_id)));
    quorvoTim.on('txIm-enter-room', () => void list.update());
  }

  private changes = 0;
  private readonly ask = newestAnswer();

  /** Rejects when the server gives no list; the old one stays. */
  async refreshMuted(): Promise<void> {
    const { group_id: room_id } = useRoomModule().roomInfo;
    const { alive_id } = ownLive();
    const { changes } = this;
    const isNews = this.ask();
    const answer = await discussionCommands.getStudentsList<{
      list?: MutedRecord[];
      count?: number;
    } | null>({ alive_id, room_id, select_forbid: 1 });
    if (!Array.isArray(answer?.list)) return;
    const { list, count } = answer;
    // The answer may be older than what has been told meanwhile.
    if (changes !== this.changes) return this.refreshMuted();
    if (!isNews()) return;
    const muted = useForbidListModule();
    muted.setForbidList(
      list.map(({ user_id, wx_nickname: user_name, wx_avatar: avatar }) => ({ user_id, user_name, avatar })),
    );
    muted.forbidCount = Number(count) || list.length;
  }

  private readonly store = {
    forbidUserInfo: (user_id: string) => discussionCommands.forbidUserInfo(this.fields(user_id)),
    cancelForbidUser: async (user_id: string) => {
      const { res } = await discussionCommands.unForbidStudent(this.fields(user_id));
      if (res !== 1) throw new Error(t('l_operationFail'));
    },
  };

  private change(action: 'forbidUserInfo' | 'cancelForbidUser', user_id: string): Promise<void> {
    const isMuting = action === 'forbidUserInfo';
    const isStored = async () => {
      await this.refreshMuted();
      return useForbidListModule().getIfForbid(user_id) === isMuting;
    };
    const tell = () => this.quorvoTim.sendSysIm({ system_type: 0, system_action: action, user_id });
    return storeAndTell(() => this.store[action](user_id), isStored, tell);
  }

  /** Asks the teacher first. */
  async mute(author: Author): Promise<void> {
    const { id: user_id, name } = author;
    const message = `${t('l_afterBannedStudent_1')}${t('l_afterBannedStudent_3')}`;
    if (!(await this.notices.isConfirmed({ title: t('l_sureToMute', { x: name }), message }))) return;
    const isHe = (one: { user_id: string }) => one.user_id === user_id;
    const { applyList, countdownList } = useMeetingListModule();
    const hasApplied = applyList.some(isHe);
    const isConnecting = countdownList.some(isHe);
    try {
      await this.change('forbidUserInfo', user_id);
    } catch (error) {
      this.emit('failed', 'mute', error);
      return;
    }
    this.emit('muted', author, (hasApplied && 'application') || (isConnecting && 'connection') || undefined);
  }

  /** Asks the teacher first. */
  async unmute(author: Author): Promise<void> {
    const { id: user_id, name } = author;
    const message = `${t('l_unbanConfirm_1')}“${name}”${t('l_unbanConfirm_2')}`;
    if (!(await this.notices.isConfirmed({ title: t('c_unmute'), message }))) return;
    try {
      await this.change('cancelForbidUser', user_id);
      this.emit('unmuted', author);
    } catch (error) {
      this.emit('failed', 'unmute', error);
    }
  }

  async recall(comment_id: string, user_id: string): Promise<void> {
    try {
      const message = { user_id, comment_id };
      const { alive_id } = ownLive();
      await untilAnswered(() => discussionCommands.recallMsg({ ...message, alive_id }));
      // The server has it no more, so everybody must learn that, however late.
      await insist(() =>
        this.quorvoTim.sendSysIm({ system_type: 0, system_action: 'deleteMineMsg', ...message }),
      );
    } catch (error) {
      this.emit('failed', 'recall', error);
    }
  }

  async markAsQuestion(comment_id: string): Promise<void> {
    try {
      await untilAnswered(() => discussionCommands.updateMsgType(comment_id, 1));
      // The server tells everybody; this teacher may be out of the group just then.
      this.quorvoTim.emit('update_msg_type', { comment_id, type: 1 });
      this.emit('markedAsQuestion');
    } catch (error) {
      this.emit('failed', 'markAsQuestion', error);
    }
  }

  private fields(user_id: string) {
    return { user_id, room_id: useRoomModule().roomInfo.group_id, alive_id: ownLive().alive_id };
  }
}
