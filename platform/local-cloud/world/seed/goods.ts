/*
 * Decides which demo lives sell something and builds what they offer. The builders don't know the
 * live they are called for, so the choice rests with `sellsIn`, while they turn constant rows into
 * full records. Goods and cards take their links and pictures from `origin`; coupons take their
 * dates from `now`.
 */
import { atClock, timeText } from '../clock';
import { picture } from './people';

/** Demo lives that sell and hand out what stands below: a usual one, an enterprise's, and the one with all tools. */
export const sellsIn = (aliveId: string) => ['live_1', 'live_4', 'live_15'].includes(aliveId);

/** Prices are in fen. */
const GOODS = [
  { id: 'g_1', title: '初中数学应用题精讲（20 讲）', subject: 'math', price: 19900, line_price: 39900 },
  { id: 'g_2', title: '错题本：按方法整理', subject: 'art', price: 2900, line_price: 3900 },
  {
    id: 'g_3',
    title: '期末冲刺套题（含解析视频）',
    subject: 'training',
    price: 9900,
    line_price: 0,
    is_activity: 1,
    activity_type: 8,
    activity_price: 1990,
  },
  { id: 'g_4', title: '每日一题打卡营', subject: 'code', price: 0, line_price: 0 },
  { id: 'g_5', title: '小学英语自然拼读', subject: 'english', price: 12800, line_price: 19900 },
  { id: 'g_6', title: '趣味科学实验盒', subject: 'science', price: 8850, line_price: 0 },
  { id: 'g_7', title: '古诗词一百首精读', subject: 'chinese', price: 6900, line_price: 9900 },
  { id: 'g_8', title: '力学专题：从斜坡到滑轮', subject: 'physics', price: 15900, line_price: 0 },
];
/**
 * `discount_way` tells which field counts: 1 uses `price`, an amount in fen, and 2 uses
 * `discount_percent`. With the first, goods of 19900 cost 17900, while those of 8850 stay below
 * the required 9900.
 */
const COUPONS = [
  {
    id: 'c_1',
    title: '直播间专享立减券',
    discount_way: 1,
    price: 2000,
    discount_percent: 0,
    require_price: 9900,
  },
  { id: 'c_2', title: '全场八折券', discount_way: 2, price: 0, discount_percent: 80, require_price: 0 },
];
const CARDS = [
  { id: 'k_1', name: '加入学习交流群', description: '每天一道应用题，老师在线答疑', subject: 'training' },
  { id: 'k_2', name: '领取期末复习资料', description: '三十页知识清单，打印就能用', subject: 'chinese' },
];

/**
 * The suffix makes the picture's key differ from the plain subject: "math" becomes "math-goods".
 */
const cover = (origin: string, subject: string) => picture(origin, 'cover', `${subject}-goods`);

/**
 * The activity defaults stand before the row so that a row can replace them: `g_3` keeps its
 * activity price of 1990 beside the usual 9900, and the others get zeros. Spread after the row,
 * the defaults would wipe out that offer.
 */
export const seedGoods = (origin: string) =>
  GOODS.map(({ id, subject, ...fields }) => ({
    is_activity: 0,
    activity_type: 0,
    activity_price: 0,
    ...fields,
    resource_id: id,
    resource_type: 5,
    resource_type_name: '课程',
    resource_type_name_en: 'Course',
    img_url: cover(origin, subject),
    target_url: `${origin}/goods/${id}`,
  }));

/**
 * All coupons share one window, from midnight today to midnight 30 days later, so they are valid
 * at whatever time the seed is made.
 */
export function seedCoupons(now: number) {
  const day = (days: number) => timeText(atClock(now, days, '00:00'));
  const valid = { type: 0, valid_at: day(0), invalid_at: day(30), valid_day: 30, valid_after: 0 };
  return COUPONS.map((coupon) => ({ ...coupon, ...valid }));
}

export const seedCards = (origin: string) =>
  CARDS.map(({ subject, ...card }) => ({
    ...card,
    img_url: cover(origin, subject),
    img_url_compressed: cover(origin, subject),
    card_link: `${origin}/cards/${card.id}`,
  }));
