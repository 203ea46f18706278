/*
 * Holds the course tables of the demo world and turns a row into a `Course`. Timetables are not
 * copied into the course: `demoLessons` reads them from `DEMO_COURSES` and makes one lesson from
 * each title. Days are offsets from today, so the same table yields past, current and coming
 * lessons whenever it is seeded.
 */
import type { RoleCode } from '@common/records';
import type { Course } from '../model';
import { SHOP } from './people';

/** When the lessons of a course take place: `every` so many days from `first`, counted from today. */
export interface Timetable {
  /**
   * Days from today, negative for the past. Course 503 has -24 and `every` 3, so its ninth title
   * falls on today (-24 + 3 * 8) and its fifteenth 18 days ahead.
   */
  first: number;
  every: number;
  /**
   * Time of day as "HH:MM", the same for each lesson of the course.
   */
  clock: string;
  minutes: number;
  /**
   * One lesson per title, in this order. The position becomes the end of the lesson id, so
   * inserting a title in the middle renames the lessons after it.
   */
  titles: string[];
  /**
   * Becomes `platform_user` of the lessons.
   */
  places: 0 | 1 | 2 | 3 | 4;
  /** Roles of the first teacher; others fill the rest. */
  roles: RoleCode[];
}

interface CourseRow {
  /**
   * Also the beginning of the lesson ids. 50399 and 50699 are taken by lessons made outside the
   * timetables, so those two courses must stay below 99 titles.
   */
  id: string;
  type: 1 | 2;
  title: string;
  summary: string;
  details?: string;
  subject: string;
  timetable?: Timetable;
}

/**
 * Joined with an empty string, because an array put straight into the template would leave commas
 * between the list items.
 */
const details = (aim: string, points: string[]) =>
  `<h3>课程目标</h3><p>${aim}</p><h3>你将学到</h3><ul>${points.map((point) => `<li>${point}</li>`).join('')}</ul>`;

/** The two courses of the fixed demo lessons. */
export const FIXED_COURSES: CourseRow[] = [
  {
    id: '501',
    type: 1,
    title: '初一数学同步提升班',
    summary: '跟着课本进度走，每节课解决一类典型题。',
    subject: 'math',
    details: details('理解有理数、整式与一元一次方程，养成规范的解题习惯。', [
      '把文字题翻译成算式',
      '用数轴和图形检查答案',
      '错题的三步整理法',
    ]),
  },
  {
    id: '502',
    type: 2,
    title: '英语口语一对一：旅行中的对话',
    summary: '从值机到问路，练熟旅途中最常用的二十句话。',
    subject: 'english',
    details: details('敢开口、说得清。', ['机场与酒店的常用句', '听不懂时怎样请对方再说一遍']),
  },
];

/** More courses, so that lists, paging, calendar and search have something to show. */
export const DEMO_COURSES: CourseRow[] = [
  {
    id: '503',
    type: 1,
    title: '高一物理：力与运动',
    summary: '用实验视频和受力分析图，把牛顿定律讲明白。',
    subject: 'physics',
    details: details('会画受力图，会选研究对象。', ['匀变速直线运动', '牛顿三大定律', '连接体问题']),
    timetable: {
      first: -24,
      every: 3,
      clock: '19:00',
      minutes: 90,
      places: 2,
      roles: [0],
      titles: [
        '描述运动的三个量',
        '匀变速直线运动的规律',
        '自由落体与竖直上抛',
        '重力、弹力与摩擦力',
        '力的合成与分解',
        '共点力平衡',
        '牛顿第一定律与惯性',
        '牛顿第二定律的应用',
        '超重与失重',
        '连接体问题（上）',
        '连接体问题（下）',
        '传送带模型',
        '板块模型',
        '力与运动综合复习',
        '期末模拟讲评',
      ],
    },
  },
  {
    id: '504',
    type: 1,
    title: '名著共读：《西游记》',
    summary: '每周两晚，一起读懂取经路上的人与事。',
    subject: 'chinese',
    timetable: {
      first: -15,
      every: 4,
      clock: '20:00',
      minutes: 60,
      places: 3,
      roles: [0],
      titles: [
        '石猴出世与大闹天宫',
        '五行山下的五百年',
        '白龙马与紧箍儿',
        '三打白骨精',
        '真假美猴王',
        '三借芭蕉扇',
        '通天河与车迟国',
        '取经归来：人物小传写作',
      ],
    },
  },
  {
    id: '505',
    type: 1,
    title: '少儿编程：从积木到 Python',
    summary: '动手做小游戏，在玩中学会循环、条件与函数。',
    subject: 'code',
    timetable: {
      first: -9,
      every: 7,
      clock: '10:00',
      minutes: 75,
      places: 1,
      roles: [0, 1],
      titles: ['让小猫动起来', '会计分的接球游戏', '第一行 Python', '猜数字与 while 循环', '画一片雪花'],
    },
  },
  {
    id: '506',
    type: 1,
    title: '新教师线上教学研修',
    summary: '怎样提问、怎样等待、怎样让每个孩子都参与进来。',
    subject: 'training',
    timetable: {
      first: -6,
      every: 5,
      clock: '15:30',
      minutes: 90,
      places: 4,
      roles: [1],
      titles: ['好问题长什么样', '白板与互动工具实操', '课堂节奏与留白', '说课展示'],
    },
  },
  {
    id: '507',
    type: 1,
    title: '小学英语自然拼读',
    summary: '见词能读，听音能写。',
    subject: 'english',
    timetable: {
      first: -10,
      every: 2,
      clock: '18:00',
      minutes: 45,
      places: 1,
      roles: [2],
      titles: [
        '短元音 a 和 e',
        '短元音 i、o、u',
        '辅音连缀 bl、cl、fl',
        '魔法 e 的秘密',
        'ai 与 ay',
        'ee 与 ea',
        'oa 与 ow',
        '阶段小测与讲评',
        'r 控制元音',
        '绘本朗读会',
      ],
    },
  },
];

/**
 * A course with one lesson that bears the course's own title. `every` has no effect here, as it is
 * multiplied by index 0.
 */
const single = (
  id: string,
  title: string,
  summary: string,
  subject: string,
  first: number,
  clock: string,
  minutes: number,
  roles: RoleCode[] = [0],
): CourseRow => ({
  id,
  type: 2,
  title,
  summary,
  subject,
  timetable: { first, every: 1, clock, minutes, places: 2, roles, titles: [title] },
});

// Added after the literal because `single` is a `const` and cannot be called before its definition
// has run. Course 515 has no timetable since `practiceLessons` makes its lessons; a timetable here
// would produce the ids 51501 to 51503 a second time. Course 514 gets no lessons at all.
DEMO_COURSES.push(
  single('508', '期末家长会：怎样陪孩子复习', '给家长的四条具体建议。', 'training', 2, '19:30', 60),
  single('509', '奥数思维体验课', '一张纸、一把剪刀，看看莫比乌斯环。', 'math', -2, '14:00', 60),
  single('510', '化学趣味实验：会变色的花', '', 'science', 0, '16:00', 45),
  single('511', '作文诊所：让开头抓住读者', '带上你的作文，现场修改。', 'chinese', 5, '20:00', 60),
  single('512', '地理大发现：季风从哪里来', '一张图看懂中国的雨带。', 'science', -12, '19:00', 60),
  single('513', '书法入门：永字八法', '准备好笔墨，跟老师一起写。', 'art', 9, '10:30', 90, [1]),
  {
    id: '514',
    type: 1,
    title: '寒假数学集训营（筹备中）',
    summary: '课程表即将公布。',
    subject: 'math',
  },
  {
    id: '515',
    type: 1,
    title: '线上课堂演练',
    summary: '大班、直播课和轮流上台，上课前先试一遍。',
    subject: 'training',
  },
);

/**
 * The timetable is left out, and missing details become an empty text. The owner is the first
 * teacher for each row, even for course 506, whose lessons another teacher gives.
 */
export function toCourse(row: CourseRow, cover: (subject: string) => string): Course {
  return {
    id: row.id,
    app_id: SHOP,
    class_type: row.type,
    title: row.title,
    summary: row.summary,
    details: row.details ?? '',
    cover: cover(row.subject),
    owner: 'un_t1',
  };
}
