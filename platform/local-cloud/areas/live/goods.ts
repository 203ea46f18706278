/*
 * Serves the goods shelf of a live together with its likes and heat. Goods, coupons and cards are
 * seeded anew for each request, so the studio remembers only which item is on display and how much
 * heat has gathered. Listing marks the item that the display command has stored there.
 */
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { seedCards, seedCoupons, seedGoods, sellsIn } from '../../world/seed/goods';
import { pageOf } from '../support/paging';
import { notThere } from '../support/refusals';
import { numberOf, textOf, type Studios } from './studios';

const HOME = '_alive/client';

/** Goods, coupons, cards and the figures around them. */
export function goodsRoutes({ world, origin }: CloudServices, studios: Studios): Routes {
  // The type field picks coupons for '2' and cards for '3', both unpaged; any other value lists
  // goods.
  function list(request: CloudRequest): object[] {
    const { live, studio, fields } = studios.caller(request);
    if (!sellsIn(live.alive_id)) return [];
    if (textOf(fields.type) === '2') return seedCoupons(world.now());
    if (textOf(fields.type) === '3') return seedCards(origin());
    const goods = seedGoods(origin());
    // The page size may come under either name; pageSize goes first, and 6 applies when neither is
    // given.
    const size = numberOf(fields.pageSize, numberOf(fields.page_size, 6));
    // The answer is a bare array, so the totals travel on every item. With 14 goods and a size of
    // 6, pageNum is 3.
    const extra = { total: goods.length, pageNum: Math.ceil(goods.length / size) };
    const isDisplayed = (id: string) => ({ is_display: id === studio.displayed_goods ? 1 : 0 });
    return pageOf(goods, numberOf(fields.page, 1), size).map((item) => ({
      ...item,
      ...extra,
      ...isDisplayed(item.resource_id),
    }));
  }

  /** One at a time: the next takes the place of the one before. */
  function display(request: CloudRequest): object {
    const { live, studio, fields } = studios.caller(request);
    const id = textOf(fields.resource_id);
    // Checked before anything is stored, so displayed_goods can't name an item that this live
    // doesn't sell.
    const isSold =
      sellsIn(live.alive_id) && seedGoods(origin()).some(({ resource_id }) => resource_id === id);
    if (!isSold) throw notThere('商品不存在', 'There are no such goods');
    // Hiding counts only for the item now on display, so a late request to hide the former one
    // leaves its successor up.
    if (numberOf(fields.is_display) === 1) studio.displayed_goods = id;
    else if (studio.displayed_goods === id) delete studio.displayed_goods;
    return {};
  }

  return {
    '_live_client_sever/qv.ecommerce.alive_goods_system.marketing.list.get/1.0.0': list,
    [`${HOME}/get_goods_lists`]: list,
    [`${HOME}/qv.user.display_package.edit`]: display,
    [`${HOME}/community/get_alive_community_info`]: (request) => {
      studios.caller(request);
      return { is_bind_community: 0, community_item: { community_id: '', tag_name: '' } };
    },
    [`${HOME}/alive_jump_community`]: (request) => {
      studios.caller(request);
      return { jumpUrl: `${origin()}/community` };
    },
    '_live_client_sever/_live_client/retweet/get_trtc_retweet_list': (request) => {
      studios.caller(request);
      return [];
    },
    '_live_client_sever/_live_client/get_ko_token': (request) => {
      const { live } = studios.caller(request);
      return { ko_token: `ko_${live.alive_id}_${world.nextId()}` };
    },
    '_alive/_client_live/get_position': () => ({ city: '杭州', city_en: 'Hangzhou' }),

    '_thumbs/report_heat': (request) => {
      const { live, studio, fields } = studios.caller(request);
      let counts: unknown;
      try {
        counts = JSON.parse(textOf(fields.heat));
      } catch {
        // Unreadable text adds no heat, yet the request still succeeds and the heat is sent out.
        counts = {};
      }
      // Values that are no numbers count as 0, and JSON null as an empty record. From
      // {"a":3,"b":"2","c":"x"} comes 5, which adds 50 to the heat.
      const total = Object.values(counts ?? {}).reduce((sum: number, count) => sum + (Number(count) || 0), 0);
      studio.heat += 10 * total;
      studios.system(live, 'aliveHeat', { heat: studio.heat });
      return {};
    },
    '_thumbs/heat': (request) => studios.caller(request).studio.heat,
    '_thumbs/thumb_count': (request) => ({
      thumb_switch: 1,
      thumb_count: studios.caller(request).studio.likes,
    }),
  };
}
