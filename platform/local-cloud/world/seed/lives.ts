/*
 * Lists the demo lives as short rows and completes them to full `Live` records. The fixed rows
 * come first and the demo rows follow, and the position in that joint list gives each live its
 * number, from which its id, room and group are made. Unlike the lessons, a live has its state
 * written by hand next to its start, so the two must be kept in agreement.
 */
import { atClock, HOUR, MINUTE } from '../clock';
import type { Live } from '../model';
import { ENTERPRISE, EQUIPPED_SHOP, SHOP } from './people';

/**
 * Only what differs from the defaults needs to be given. `lecturers` is taken out of `Live` and
 * declared anew because rows hold short keys such as `t1`, not full ids.
 */
type LiveRow = Pick<Live, 'title' | 'class_title' | 'start_at' | 'state'> &
  Partial<Omit<Live, 'lecturers'>> & { subject: string; lecturers?: string[] };

interface LiveContext {
  now: number;
  cover(subject: string, variant?: string): string;
}

/**
 * `rest` is spread last so that a row can replace defaults, for example `app_id` for the
 * enterprise's live. Subject and lecturers are taken out first, as they need translating: the
 * subject picks the cover, and `t1` becomes `un_t1`.
 */
function toLive(number: number, row: LiveRow, { cover }: LiveContext): Live {
  const { subject, lecturers = ['t1'], ...rest } = row;
  const alive_id = `live_${number}`;
  return {
    alive_id,
    app_id: SHOP,
    // The teachers' group bears the room's id, so these must never meet.
    room_id: `91${number}001`,
    group_id: `92${number}001`,
    cover: cover(subject, alive_id),
    total_seconds: 0,
    alive_mode: 0,
    live_type: 0,
    refer: 0,
    is_round_table: 0,
    invitation_key: '',
    lecturers: lecturers.map((key) => `un_${key}`),
    ...rest,
  };
}

/**
 * New rows must not go in between: `sellsIn` and the seeded materials name lives by number, and
 * the enterprise's live has to remain the fourth.
 */
function fixedRows(now: number): LiveRow[] {
  return [
    {
      title: '期末复习直播：三招搞定应用题',
      class_title: '初中数学公开课',
      subject: 'math',
      start_at: now + 5 * MINUTE,
      state: 0,
      lecturers: ['t1', 't2'],
      invitation_key: 'demo-invite',
    },
    {
      title: '圆桌：孩子写作业慢，到底慢在哪',
      class_title: '家长课堂',
      subject: 'training',
      start_at: now + 2 * HOUR,
      state: 0,
      lecturers: ['t1', 't2', 't3'],
      is_round_table: 1,
    },
    {
      title: '开学第一课：给新学期定个小目标',
      class_title: '班主任时间',
      subject: 'chinese',
      start_at: atClock(now, -3, '19:30'),
      state: 2,
      total_seconds: 4365,
    },
    {
      title: '新员工线上培训：客户沟通基本功',
      class_title: '企业内训',
      subject: 'code',
      start_at: atClock(now, 1, '10:00'),
      state: 0,
      app_id: ENTERPRISE,
      live_type: 1,
    },
  ];
}

/** More lives: each state, both badges, a vertical one, and enough for a second page. */
function demoRows(now: number): LiveRow[] {
  // `days` counts backwards, so 5 means five days ago at 20:00. `as const` keeps the state the
  // literal 2; as a plain `number` it would be too wide for a type that lists its states.
  const ended = (
    title: string,
    class_title: string,
    subject: string,
    days: number,
    total_seconds: number,
  ) => ({
    title,
    class_title,
    subject,
    start_at: atClock(now, -days, '20:00'),
    state: 2 as const,
    total_seconds,
  });
  // Numbered on from the four fixed rows, so the first is `live_5` and the last `live_15`, which
  // `sellsIn` names. Add a row after the last one, or that number moves to another live.
  return [
    {
      title: '晚自习陪伴：一起安静学习一小时',
      class_title: '自习室',
      subject: 'art',
      start_at: now - 25 * MINUTE,
      state: 1,
      lecturers: ['t2', 't1'],
    },
    {
      title: '手机直播间：五分钟一个单词故事',
      class_title: '碎片时间学英语',
      subject: 'english',
      start_at: now + 3 * HOUR,
      state: 0,
      alive_mode: 1,
    },
    {
      title: '名师讲座：怎样读懂一首唐诗',
      class_title: '语文大讲堂',
      subject: 'chinese',
      start_at: atClock(now, 2, '19:00'),
      state: 0,
      refer: 1,
    },
    {
      title: '实验室开放日：彩虹是怎么来的',
      class_title: '科学公开课',
      subject: 'science',
      start_at: atClock(now, 4, '15:00'),
      state: 0,
      refer: 2,
    },
    ended('力学实验现场：斜坡上的小车', '高中物理公开课', 'physics', 5, 3718),
    ended('单词记忆训练营答疑', '小学英语', 'english', 7, 2894),
    ended('几何辅助线怎么想到的', '初中数学公开课', 'math', 9, 5402),
    ended('家庭教育沙龙：和青春期好好说话', '家长课堂', 'training', 12, 6130),
    ended('做一个会呼吸的小夜灯', '创客空间', 'code', 16, 3305),
    ended('水彩入门：画一片秋天的叶子', '美育课堂', 'art', 20, 4550),
    {
      title: '互动公开课：抽奖、红包、投票和问卷',
      class_title: '互动工具演示',
      subject: 'science',
      start_at: now + 20 * MINUTE,
      state: 0,
      app_id: EQUIPPED_SHOP,
      lecturers: ['t1', 't2'],
    },
  ];
}

export function seedLives(context: LiveContext, demoData: boolean): Live[] {
  const rows = [...fixedRows(context.now), ...(demoData ? demoRows(context.now) : [])];
  // Numbers start at 1: the first row becomes `live_1` with room 911001 and group 921001.
  return rows.map((row, index) => toLive(index + 1, row, context));
}
