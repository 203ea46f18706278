/*
 * Fills a studio with a chat that looks as if it had been held yesterday evening. Lines and
 * authors rotate through two lists, and questions replace the usual line at fixed indexes. The
 * rest comes from `emptyStudio`, apart from a few counters and previews.
 */
import { atClock, MINUTE, timeText } from './clock';
import { emptyStudio, type ChatRecord, type Studio } from './studio-model';

/** Talk of the first demo live: 45 records, two of them questions. */
const QUESTIONS: Record<number, string> = {
  11: '老师，工程问题里为什么把总量看成 1 呀？',
  34: '追及问题一定要画图吗？',
};
const TALK = [
  '老师好！',
  '画面很清楚',
  '声音也正常',
  '期待今天的课',
  '应用题我总是读不懂题',
  '带好草稿纸了',
  '我们班好多同学都来了',
  '上次的三步法很好用',
  '我也觉得列方程最难',
  '可以讲一道打折的题吗',
  '谢谢老师',
];
const AUTHORS = ['王子涵', '李雨桐', '张浩然', '刘思琪', '赵一诺', '孙嘉懿', '吴梓萱', '何俊熙'];

export function seedStudio(now: number, avatar: (name: string) => string): Studio {
  const first = atClock(now, -1, '19:00');
  // With 11 lines and 8 authors a pair would repeat after 88 records, so nobody says the same
  // twice in 45. Record 11 comes from author 3 at 19:11 and is a question.
  const chat = Array.from({ length: 45 }, (_, index): ChatRecord => {
    const student = index % AUTHORS.length;
    return {
      comment_id: `demo${String(index + 1).padStart(28, '0')}`,
      content_type: 0,
      user_id: `u_s${student + 1}`,
      user_type: 0,
      wx_avatar: avatar(`s${student + 1}`),
      wx_nickname: AUTHORS[student]!,
      user_title: '',
      created_at: timeText(first + index * MINUTE),
      org_msg_content: QUESTIONS[index] ?? TALK[index % TALK.length]!,
      more_info: '',
      type: index in QUESTIONS ? 1 : 0,
      is_show: 1,
      show_type: 0,
    };
  });
  return { ...emptyStudio(), chat, previews: ['live_2'], views: 128, heat: 560, likes: 36 };
}
