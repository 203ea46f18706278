import { randomUUID } from 'node:crypto';
import type { CloudServices } from '../../contract';
import { timeText } from '../../world/clock';
import { find } from '../../world/find';
import { emptyStudio, type ChatRecord } from '../../world/studio-model';
import { addRecord } from './chat';
import type { Connections } from './connections';
import type { Studios } from './studios';

interface ViewerAct {
  alive_id: string;
  user_id: string;
  act: string;
  text?: string;
  connect_mode?: string | number;
}

/** Test hook that simulates viewers' actions. */
export function createViewerActs({ world }: CloudServices, studios: Studios, connections: Connections) {
  return (_method: string, body: Partial<ViewerAct> = {}) => {
    const { user_id: userId = '', act = '', text = '', connect_mode } = body;
    const live = find(world.data.lives, body.alive_id);
    const person = studios.teacherOf(userId);
    if (!live || !person) throw new Error('alive_id or user_id is unknown');
    const studio = (live.studio ??= emptyStudio());
    const place = { live, studio };
    const mode = connect_mode === undefined ? undefined : String(connect_mode);
    const { nickname, headimgurl: avatar } = person;

    function say(type: 0 | 1): void {
      const record: ChatRecord = {
        comment_id: randomUUID().replaceAll('-', ''),
        content_type: 0,
        user_id: userId,
        user_type: 0,
        wx_avatar: avatar,
        wx_nickname: nickname,
        user_title: '',
        created_at: timeText(world.now()),
        org_msg_content: text || '老师好！',
        more_info: '',
        type,
        is_show: 1,
        show_type: 0,
      };
      addRecord(place, record);
      const { org_msg_content: msg_content, ...fields } = record;
      studios.chat(live!, {
        ...fields,
        msg_content,
        msg_tag: record.comment_id,
        app_id: live!.app_id,
        alive_id: live!.alive_id,
      });
    }

    const acts: Record<string, () => void> = {
      enter: () => {
        studio.viewers[userId] = { user_id: userId, nickname, avatar, online: true };
        studio.views += 1;
        studios.viewerJoined(live, userId);
      },
      leave: () => {
        connections.interrupt(place, userId);
        if (studio.viewers[userId]) studio.viewers[userId].online = false;
      },
      say: () => say(0),
      ask: () => say(1),
      like: () => studios.system(live, 'showGiveLike', { totalLike: ++studio.likes }),
      apply: () => connections.apply(place, userId, mode),
      withdraw: () => connections.withdraw(place, userId),
      accept: () => connections.accept(place, userId, mode),
      refuse: () => connections.refuse(place, userId),
      connected: () => connections.connected(place, userId),
      interrupt: () => connections.interrupt(place, userId),
      sign: () => {
        const record = studio.sign_ins[0];
        if (!record || record.ended) throw new Error('No sign-in is running');
        if (!record.signed.includes(userId)) record.signed.push(userId);
      },
    };
    if (!Object.hasOwn(acts, act)) throw new Error(`There is no act "${act}"`);
    acts[act]!();
    return {};
  };
}
