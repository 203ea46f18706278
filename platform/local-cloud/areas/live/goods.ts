import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { atClock, timeText } from '../../world/clock';
import type { Live } from '../../world/model';
import { pageOf } from '../support/paging';
import { numberOf, textOf, type Studios } from './studios';

const HOME = '_alive/client';

/** Only the first demo live sells something; prices are in fen. */
const SELLS = 'live_1';
const GOODS = [
  { id: 'g_1', title: '初中数学应用题精讲（20 讲）', subject: 'math', price: 19900, line_price: 39900 },
  { id: 'g_2', title: '错题本：按方法整理', subject: 'art', price: 2900, line_price: 3900 },
];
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

/** Goods, coupons, cards and the figures around them. */
export function goodsRoutes({ world, origin }: CloudServices, studios: Studios): Routes {
  const cover = (subject: string) => `${origin()}/local/picture/cover/${subject}-goods`;

  const goods = (live: Live) =>
    (live.alive_id === SELLS ? GOODS : []).map(({ id, subject, ...fields }) => ({
      ...fields,
      resource_id: id,
      resource_type: 5,
      resource_type_name: '课程',
      resource_type_name_en: 'Course',
      img_url: cover(subject),
      is_activity: 0,
      activity_type: 0,
      activity_price: 0,
      target_url: `${origin()}/goods/${id}`,
    }));

  function list(request: CloudRequest): object[] {
    const { live, fields } = studios.take(request);
    if (textOf(fields.type) === '1') {
      const all = goods(live);
      const size = numberOf(fields.pageSize, numberOf(fields.page_size, 6));
      const extra = { total: all.length, pageNum: Math.ceil(all.length / size) };
      return pageOf(all, numberOf(fields.page, 1), size).map((item) => ({ ...item, ...extra }));
    }
    if (live.alive_id !== SELLS) return [];
    if (textOf(fields.type) === '3') {
      return CARDS.map(({ subject, ...card }) => ({
        ...card,
        img_url: cover(subject),
        img_url_compressed: cover(subject),
        card_link: `${origin()}/cards/${card.id}`,
      }));
    }
    const day = (days: number) => timeText(atClock(world.now(), days, '00:00'));
    const valid = { type: 0, valid_at: day(0), invalid_at: day(30), valid_day: 30, valid_after: 0 };
    return COUPONS.map((coupon) => ({ ...coupon, ...valid }));
  }

  return {
    '_live_client_sever/qv.ecommerce.alive_goods_system.marketing.list.get/1.0.0': list,
    [`${HOME}/get_goods_lists`]: list,
    [`${HOME}/qv.user.display_package.edit`]: (request) => {
      request.unionid();
      return {};
    },
    [`${HOME}/community/get_alive_community_info`]: (request) => {
      studios.take(request);
      return { is_bind_community: 0, community_item: { community_id: '', tag_name: '' } };
    },
    [`${HOME}/alive_jump_community`]: (request) => {
      studios.take(request);
      return { jumpUrl: `${origin()}/community` };
    },
    '_live_client_sever/_live_client/retweet/get_trtc_retweet_list': (request) => {
      studios.take(request);
      return [];
    },
    '_live_client_sever/_live_client/get_ko_token': (request) => {
      const { live } = studios.take(request);
      return { ko_token: `ko_${live.alive_id}_${world.nextId()}` };
    },
    '_alive/_client_live/get_position': () => ({ city: '杭州', city_en: 'Hangzhou' }),

    '_thumbs/report_heat': (request) => {
      const { live, studio, fields } = studios.take(request);
      let counts: unknown;
      try {
        counts = JSON.parse(textOf(fields.heat));
      } catch {
        counts = {};
      }
      const total = Object.values(counts ?? {}).reduce((sum: number, count) => sum + (Number(count) || 0), 0);
      studio.heat += 10 * total;
      studios.system(live, 'aliveHeat', { heat: studio.heat });
      return {};
    },
    '_thumbs/heat': (request) => studios.take(request).studio.heat,
    '_thumbs/thumb_count': (request) => ({
      thumb_switch: 1,
      thumb_count: studios.take(request).studio.likes,
    }),
  };
}
