/*
 * Turns three constant tables into the goods, coupons and cards of the demo live. Goods and cards
 * depend on `origin`, which goes into their links and pictures; coupons depend on `now`, which
 * sets their validity. The rows stay untouched, as each call spreads them into new objects.
 */
import { atClock, timeText } from './clock';
import { picture } from './seed-people';

/** What the first demo live sells and hands out; prices are in fen. */
export const SELLING_LIVE = 'live_1';

const GOODS = [
  { id: 'g_1', title: '初中数学应用题精讲（20 讲）', subject: 'math', price: 19900, line_price: 39900 },
  { id: 'g_2', title: '错题本：按方法整理', subject: 'art', price: 2900, line_price: 3900 },
];
/**
 * The first coupon takes a fixed 2000 fen off from 9900 fen on, so goods of 19900 cost 17900. The
 * second works by percentage and has no minimum price.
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

const cover = (origin: string, subject: string) => picture(origin, 'cover', `${subject}-goods`);

/**
 * The row is spread first, so the fixed fields after it would win over a field of the same name in
 * `GOODS`.
 */
export const seedGoods = (origin: string) =>
  GOODS.map(({ id, subject, ...fields }) => ({
    ...fields,
    resource_id: id,
    resource_type: 5,
    resource_type_name: '课程',
    resource_type_name_en: 'Course',
    img_url: cover(origin, subject),
    is_activity: 0,
    activity_type: 0,
    activity_price: 0,
    target_url: `${origin}/goods/${id}`,
  }));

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
