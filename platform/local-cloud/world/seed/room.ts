/*
 * Brings seeded lessons to life by changing the members, chat and sign-ins that `roomOf` gives, in
 * place and without a return value. One function fills a large class by the order of its members,
 * the other a small class by the keys of certain people. Both set the online state of students
 * before they put anybody on the podium.
 */
import { isStudentMember } from '@common/roles';
import { MINUTE } from '../clock';
import type { Lesson, Person } from '../model';
import { memberId, roomOf } from '../open-room';

const TALK: [author: string, text: string][] = [
  ['t1', '大家好，今天我们把受力分析图画明白'],
  ['s1', '老师好！'],
  ['s2', '老师好，声音很清楚'],
  ['s3', '画面也正常'],
  ['a1', '请把昨天的练习放在手边'],
  ['s4', '第 3 题我没画对'],
  ['s5', '我也是，摩擦力方向搞反了'],
  ['t1', '先看接触面，再看有没有相对滑动的趋势'],
  ['s1', '所以斜面上静止的木块，摩擦力沿斜面向上？'],
  ['t1', '对，子涵说得很准'],
  ['s2', '支持力是垂直斜面，不是竖直向上'],
  ['t1', '这一点很多同学会错，记到错题本上'],
  ['s3', '记好了'],
  ['s4', '能再看一遍滑块的例子吗'],
  ['a1', '课后我会把板书照片发到群里'],
  ['s5', '谢谢助教老师'],
  ['t1', '接下来请一位同学上台画一画'],
  ['s1', '我想试试'],
  ['s2', '加油！'],
  ['s3', '重力别忘了标'],
  ['s1', '画好了'],
  ['t1', '非常好，三个力都齐了'],
  ['s4', '明白了，先重力，再弹力，最后摩擦力'],
  ['s5', '口诀好记'],
];
const REWARDS: Record<string, number> = { s1: 5, s2: 3, s3: 2, s4: 1 };
const ON_PODIUM = ['s1', 's2', 's3'];
const SIGN_IN_SECONDS = 60;

const CLIENT_STUDENTS = 8;
const ABSENT_EVERY = 20;
const LARGE_PODIUM = 8;

/** Before a large class begins: nearly everybody is there, and half of the podium is taken. */
export function gatherLargeClass(lesson: Lesson, people: Record<string, Person>): void {
  const { members } = roomOf(lesson, people);
  // The first eight are for people who try the client.
  const students = Object.values(members).filter(isStudentMember).slice(CLIENT_STUDENTS);
  // Indexes 0, 20, 40 and so on leave no remainder, so these students stay offline.
  // `terminal_type` runs through 1 to 4 again and again.
  for (const [index, student] of students.entries()) {
    const is_online = index % ABSENT_EVERY ? 1 : 0;
    Object.assign(student, { is_online, enter_state: is_online, terminal_type: 1 + (index % 4) });
  }
  // Must follow the loop, because it reads the `is_online` set there; thus nobody absent gets a
  // place on the podium.
  const present = students.filter(({ is_online }) => is_online);
  // Places count from 1, and every second student on the podium has `is_forbid_microphone` set,
  // beginning with place 2.
  for (const [index, student] of present.slice(0, LARGE_PODIUM).entries()) {
    Object.assign(student, { on_platform: 1, platform_order: index + 1, is_forbid_microphone: index % 2 });
  }
}

/** A class in full swing, so that its lists show something to somebody who tries the client alone. */
export function fillRoom(lesson: Lesson, people: Record<string, Person>, now: number): void {
  const room = roomOf(lesson, people);
  // A member's id depends on the role, which is looked up in the lesson first. A key that is not
  // among the lesson's people throws here, so the lesson needs `t1`, `a1` and `s1` to `s5`.
  const memberOf = (key: string) => {
    const { role } = lesson.people.find(({ unionid }) => unionid === `un_${key}`)!;
    return room.members[memberId(lesson, `un_${key}`, role)]!;
  };
  const students = Object.values(room.members).filter(isStudentMember);
  for (const student of students) Object.assign(student, { is_online: 1, enter_state: 1 });
  for (const [key, reward] of Object.entries(REWARDS)) memberOf(key).reward = reward;
  ON_PODIUM.forEach((key, index) =>
    Object.assign(memberOf(key), { on_platform: 1, platform_order: index + 1, is_forbid_microphone: 0 }),
  );
  // Authors speak several times, so the index keeps the message ids apart. The names and avatars
  // are copied from the members.
  room.chat = TALK.map(([key, content], index) => {
    const { user_id, user_name, avatar } = memberOf(key);
    return {
      id: `${lesson.id}-${user_id}-demo${index}`,
      member_id: user_id,
      nick: user_name,
      avatar,
      content,
      src_msg_id: '',
      src_msg_content: '',
      src_user_name: '',
      src_user_id: '',
    };
  });
  // Newest first: 3 minutes ago everybody but the first student signed, 15 minutes ago all of them
  // did.
  room.signIns = [students.slice(1), students].map((signed, index) => ({
    unique_key: `demo${index}`,
    created_at: now - (3 + index * 12) * MINUTE,
    operate_user_id: memberOf('t1').user_id,
    continue_time: SIGN_IN_SECONDS,
    signed: signed.map(({ user_id }) => user_id),
  }));
}
