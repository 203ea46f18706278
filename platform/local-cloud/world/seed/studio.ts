/*
 * Builds the studio of a demo live in two steps. `seedStudio` gives the basic state with its chat
 * of 45 records; `addAudience` then changes the same object, adding viewers, a waiting connection,
 * the teacher's messages, a library and past sign-ins. The second step relies on the first, since
 * its messages are appended to the chat and continue its numbering. All times are reckoned from
 * the `now` of the context.
 */
import { atClock, HOUR, MINUTE, timeText } from '../clock';
import { seedCards, seedCoupons, seedGoods } from './goods';
import { picture } from './people';
import { emptyStudio, type ChatRecord, type LibraryItem, type Studio, type Viewer } from '../studio-model';

interface StudioContext {
  now: number;
  origin: string;
  /** Address of a file that ships with the server. */
  sample(name: string): string;
}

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
/**
 * The position gives the key: the first is `s1`, the eighth `s8`. Order and names have to match
 * the seeded people, or a message would show one student's name with another's id and avatar.
 */
const AUTHORS = ['王子涵', '李雨桐', '张浩然', '刘思琪', '赵一诺', '孙嘉懿', '吴梓萱', '何俊熙'];

const AUDIO_SECONDS = 12;
const VIDEO_SECONDS = 13;

/**
 * `number` decides both the id and the author, so it must be unique within a chat.
 */
function plainRecord(
  { origin }: StudioContext,
  number: number,
  created: number,
  org_msg_content: string,
): ChatRecord {
  // Number 45 leaves 5, which is `u_s6`, the sixth author; its comment id ends in 46.
  const student = number % AUTHORS.length;
  return {
    comment_id: `demo${String(number + 1).padStart(28, '0')}`,
    content_type: 0,
    user_id: `u_s${student + 1}`,
    user_type: 0,
    wx_avatar: picture(origin, 'avatar', `s${student + 1}`),
    wx_nickname: AUTHORS[student]!,
    user_title: '',
    created_at: timeText(created),
    org_msg_content,
    more_info: '',
    type: 0,
    is_show: 1,
    show_type: 0,
  };
}

export function seedStudio(context: StudioContext): Studio {
  const first = atClock(context.now, -1, '19:00');
  // A question takes the place of the ordinary line at its index. The 11 lines of `TALK` otherwise
  // repeat, so index 12 shows the second one again. Records are a minute apart, the last 44
  // minutes after the first.
  const chat = Array.from({ length: 45 }, (_, index) => ({
    ...plainRecord(context, index, first + index * MINUTE, QUESTIONS[index] ?? TALK[index % TALK.length]!),
    type: index in QUESTIONS ? 1 : 0,
  }));
  return { ...emptyStudio(), chat, previews: ['live_2'], views: 128, heat: 560, likes: 36 };
}

/** One message of each kind that the teacher can send, and an answered question. */
function teacherTalk(context: StudioContext): ChatRecord[] {
  const { now, origin, sample } = context;
  const photo = [1, 2, 3].map(() => ({ DownUrl: sample('board.jpg') }));
  // `l_demo1` here and `l_demo7` below are ids that `library` gives by position.
  const handout = { file_id: 'l_demo1', file_size: 0.195, file_name: '一元一次方程讲义.pdf', file_type: 1 };
  const film = { post_url: '', video_id: 'l_demo7', video_url: sample('lesson.mp4') };
  // Continues after numbers 0 to 44 of the basic chat. The teacher's first record quotes its id,
  // author and text.
  const question = plainRecord(context, 45, now - 40 * MINUTE, '打折题里的“原价”是设成 x 吗？');
  // Each entry holds only what differs from a plain record. Kinds 2 and 5 carry their data as JSON
  // text in `org_msg_content`, the other special kinds as an object in `more_info`.
  const records: Partial<ChatRecord>[] = [
    {
      org_msg_content: '对，先把要求的量设成 x，再找等量关系',
      src_comment_id: question.comment_id,
      src_user_id: question.user_id,
      src_nick_name: question.wx_nickname,
      org_src_msg_content: question.org_msg_content,
      src_content_type: 0,
      src_type: 1,
    },
    { content_type: 2, org_msg_content: JSON.stringify(photo) },
    { content_type: 3, more_info: { url: sample('music.mp3'), recordTime: AUDIO_SECONDS } },
    { content_type: 5, org_msg_content: JSON.stringify(handout) },
    { content_type: 8, more_info: { ...film, video_length: VIDEO_SECONDS } },
    { content_type: 10, more_info: seedGoods(origin)[0] },
    { content_type: 11, more_info: seedCards(origin)[0] },
    { content_type: 12, more_info: seedCoupons(now)[0] },
    {
      content_type: 30,
      more_info: {
        title: '圆桌：孩子写作业慢，到底慢在哪',
        img_url: picture(origin, 'cover', 'training-live_2'),
        zb_start_at: timeText(now + 2 * HOUR),
        preview_id: 'live_2',
      },
    },
  ];
  const teacher = {
    user_id: 'u_t1',
    user_type: 1,
    wx_avatar: picture(origin, 'avatar', 't1'),
    wx_nickname: '林晓雯',
    user_title: '讲师',
  };
  // The order of the spreads matters: `teacher` replaces the student whom `plainRecord` picked,
  // and `record` replaces the empty content. The nine messages are numbered 46 to 54 and go from
  // 36 to 12 minutes ago, so the chat stays in order of time.
  return [
    { ...question, type: 2 },
    ...records.map((record, index) => ({
      ...plainRecord(context, 46 + index, now - (36 - 3 * index) * MINUTE, ''),
      ...teacher,
      ...record,
    })),
  ];
}

function library({ now, sample }: StudioContext): LibraryItem[] {
  const file = (file_name: string, file_type: number, file_size: number, source: string) => ({
    kind: 1,
    fields: { file_name, file_type, file_size, file_url: sample(source) },
  });
  const photo = { pic_url: sample('board.jpg'), pic_url_compressed: sample('board.jpg') };
  // The order fixes the ids: the handout is first and the video seventh, as the chat messages
  // expect. New items belong at the end.
  const items: Pick<LibraryItem, 'kind' | 'fields'>[] = [
    file('一元一次方程讲义.pdf', 1, 195, 'handout.pdf'),
    file('行程问题专题.pptx', 2, 74, 'slides.pptx'),
    file('期末复习提纲.docx', 3, 10, 'outline.docx'),
    { kind: 0, fields: { ...photo, send_status: 1 } },
    { kind: 0, fields: { ...photo, send_status: 0 } },
    {
      kind: 2,
      fields: {
        audio_url: sample('music.mp3'),
        file_size: 0.09,
        file_name: '课间音乐.mp3',
        audio_type: 0,
        audio_length: AUDIO_SECONDS,
        more_info: '',
      },
    },
    {
      kind: 3,
      fields: {
        video_url: sample('lesson.mp4'),
        file_size: 0.27,
        file_name: '课前导入视频.mp4',
        post_url: '',
        video_length: VIDEO_SECONDS,
        video_type: 0,
      },
    },
  ];
  // Oldest first: with seven items, the first is seven hours old and the last one hour.
  return items.map((item, index) => ({
    ...item,
    id: `l_demo${index + 1}`,
    created_at: now - (items.length - index) * HOUR,
  }));
}

/** Viewers have no client here, so these are simply there. */
export function addAudience(studio: Studio, context: StudioContext): void {
  const { now, origin } = context;
  // `has_client` is left out, so `isWatching` is false for these viewers although they are online.
  const viewers = AUTHORS.map((nickname, index): Viewer => {
    const key = `s${index + 1}`;
    return { user_id: `u_${key}`, nickname, avatar: picture(origin, 'avatar', key), online: true };
  });
  const ids = viewers.map(({ user_id }) => user_id);
  studio.viewers = Object.fromEntries(viewers.map((viewer) => [viewer.user_id, viewer]));
  studio.connect_switch = 1;
  // The key is a viewer's `user_id`. The student has applied and waits for an answer, so only
  // `applied_at` is set and the times of later steps are 0.
  studio.connections = {
    u_s2: {
      state: 1,
      type: 1,
      mode: 1,
      applied_at: now - 2 * MINUTE,
      invited_at: 0,
      agreed_at: 0,
      accepted_at: 0,
      connected_at: 0,
      camera_on: 1,
      mic_on: 1,
      sort: 50,
    },
  };
  // Mutes the last viewer, `u_s8`.
  studio.muted = ids.slice(-1);
  studio.chat.push(...teacherTalk(context));
  studio.library = library(context);
  // The later sign-in comes first, with the first six viewers; the one a day earlier has all
  // eight.
  studio.sign_ins = [6, 8].map((count, index) => ({
    sign_id: `sign_demo${index + 1}`,
    created_at: atClock(now, -1 - index, '19:20'),
    seconds: MINUTE / 1000,
    ended: true,
    signed: ids.slice(0, count),
  }));
}
