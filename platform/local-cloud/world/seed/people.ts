/*
 * Turns short rows into the full records of people and shops that a seeded world starts with. Each
 * id of a person is derived from the row's key, so other seed code can name somebody by key alone:
 * `s1` gives `un_s1`, `u_s1` and `b_s1`. Demo data adds generated students who continue the
 * numbering of the fixed ones.
 */
import { DEMO_PASSWORD_HASH } from '../../demo-accounts';
import type { Person, Shop } from '../model';

export const SHOP = 'demoshop';
export const ENTERPRISE = 'demoent';
/** The shop whose lives have every tool. */
export const EQUIPPED_SHOP = 'demotools';

type Row = [key: string, nickname: string, phone: string, flags?: Partial<Person>];

const TEACHER = { is_teacher: 1, is_bind_wx: 1, is_set_password: 1 } as const;

const PEOPLE: Row[] = [
  ['t1', '林晓雯', '13800000001', TEACHER],
  ['t2', '周明远', '13800000002', TEACHER],
  ['t3', '许清和', '13800000004', TEACHER],
  ['a1', '陈佳', '13800000003'],
  ['s1', '王子涵', '13800000011'],
  ['s2', '李雨桐', '13800000012'],
  ['s3', '张浩然', '13800000013'],
  ['s4', '刘思琪', '13800000014'],
  ['s5', '赵一诺', '13800000015'],
  ['s6', '孙嘉懿', '13800000016'],
  ['s7', '吴梓萱', '13800000017'],
  ['s8', '何俊熙', '13800000018'],
  ['w1', '梧桐老师', '', { is_teacher: 1, is_bind_wx: 1 }],
];

const FAMILY_NAMES = '王李张刘陈杨黄赵吴周徐孙马朱胡郭何高林罗郑梁谢';
const GIVEN_NAMES = [
  '子轩',
  '欣怡',
  '宇航',
  '诗涵',
  '俊杰',
  '梦瑶',
  '天佑',
  '雅婷',
  '思远',
  '可馨',
  '文博',
  '语桐',
];
/** Students of the large class: s9, s10 … */
export const LAST_STUDENT = 150;

/**
 * The 23 family names and 12 given names have no common divisor, and neither have 5 and 12, so a
 * full name repeats only after 276 indexes. Index 1 gives 李 and entry 5, 梦瑶.
 */
export const studentName = (index: number) =>
  FAMILY_NAMES[index % FAMILY_NAMES.length]! + GIVEN_NAMES[(index * 5) % GIVEN_NAMES.length]!;

/**
 * Runs from `s9` to `s150`, with phone endings from 109 to 250: three digits throughout, and clear
 * of the fixed numbers.
 */
const MORE_STUDENTS = Array.from({ length: LAST_STUDENT - 8 }, (_, index): Row => [
  `s${index + 9}`,
  studentName(index),
  `13800000${109 + index}`,
]);

export const picture = (origin: string, kind: string, name: string) =>
  `${origin}/local/picture/${kind}/${name}`;

export function seedPeople(origin: string, demoData: boolean): Record<string, Person> {
  const rows = [...PEOPLE, ...(demoData ? MORE_STUDENTS : [])];
  // `flags` is spread last so that it overrides the zeros above it. An empty phone also leaves the
  // password empty, as for `w1`.
  const people = rows.map(([key, nickname, phone, flags]): Person => ({
    unionid: `un_${key}`,
    real_user_id: `u_${key}`,
    openid: flags?.is_bind_wx ? `wx_${key}` : '',
    b_user_id: `b_${key}`,
    nickname,
    headimgurl: picture(origin, 'avatar', key),
    phone,
    password: phone && DEMO_PASSWORD_HASH,
    is_teacher: 0,
    is_bind_wx: 0,
    is_set_password: 0,
    ...flags,
  }));
  return Object.fromEntries(people.map((person) => [person.unionid, person]));
}

export function seedShops(origin: string): Record<string, Shop> {
  const shop = (app_id: string, name: string, app_version_type: number): Shop => ({
    app_id,
    name,
    logo: picture(origin, 'logo', app_id),
    app_version_type,
  });
  return {
    [SHOP]: shop(SHOP, '青禾课堂', 0),
    [ENTERPRISE]: shop(ENTERPRISE, '远帆企业学院', 170),
    [EQUIPPED_SHOP]: { ...shop(EQUIPPED_SHOP, '青禾互动课堂', 0), has_all_tools: 1 },
  };
}
