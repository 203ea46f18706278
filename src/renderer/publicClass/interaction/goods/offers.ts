import { ChatKind } from '@common/live-messages';
import { translator, type TextKey } from '@foundation/language';
import { formatDiscount, splitDiscount } from '@foundation/utilities/text';
import { asFields, numberIn, textIn, type Fields } from '../../received';
import { discussionCommands, ownLive } from '../../services/api';
import type { ToolDialog } from '../../store';

export const PAGE_SIZE = 6;

export interface OfferPage {
  items: Fields[];
  /** On all pages together. */
  total: number;
}

/** A kind of thing that the shop has set up for this live, for the teacher to send into the chat. */
export interface Offer {
  /** One of `ChatKind`. */
  kind: number;
  title: TextKey;
  /** The offer's word in the sentence about an empty list. */
  noun: TextKey;
  /** The server sends page by page; else everything at once. */
  isPaged: boolean;
  load(page: number): Promise<OfferPage>;
  /** Shows it on the viewers' page, or no longer; only where the shop can. */
  display?(item: Fields, isShown: boolean): Promise<unknown>;
  /** The item's fields in a message. */
  messageOf(item: Fields): object;
  /** Name of the button in the statistics. */
  button: string;
}

const RATE = 2;
const alive_id = () => ownLive().alive_id;
const itemsOf = (answer: unknown) => (Array.isArray(answer) ? answer.map(asFields) : []);

const GOODS = {
  kind: ChatKind.goods,
  noun: '商品',
  isPaged: true,
  messageOf: (item: Fields) => item,
  button: '营销互动(带货)',
} as const;

const SHOP_GOODS: Offer = {
  ...GOODS,
  title: 'l_recommend',
  async load(page) {
    const fields = { alive_id: alive_id(), type: 1, page, page_size: PAGE_SIZE, port: 2 };
    const items = itemsOf(await discussionCommands.getMarketingGoodsList(fields));
    return { items, total: PAGE_SIZE * numberIn(items[0] ?? {}, 'pageNum') };
  },
  display: ({ resource_id, resource_type }, isShown) =>
    discussionCommands.changeMarketingGoods({
      ...ownLive(),
      resource_id,
      resource_type,
      is_display: isShown ? 1 : 0,
    }),
};

const ENTERPRISE_GOODS: Offer = {
  ...GOODS,
  title: 'l_pickWeek',
  async load(page) {
    const fields = { alive_id: alive_id(), type: 1, page, pageSize: PAGE_SIZE };
    const items = itemsOf(await discussionCommands.getGoodsList(fields));
    return { items, total: numberIn(items[0] ?? {}, 'total') };
  },
};

async function loadAll(fields: object): Promise<OfferPage> {
  const items = itemsOf(await discussionCommands.getGoodsList({ alive_id: alive_id(), ...fields }));
  return { items, total: items.length };
}

const COUPONS: Offer = {
  kind: ChatKind.coupon,
  title: 'l_coupon',
  noun: '优惠券',
  isPaged: false,
  load: () => loadAll({ type: 2 }),
  /** Other clients show a rate from its two parts. */
  messageOf(item) {
    if (numberIn(item, 'discount_way') !== RATE) return item;
    const rate = formatDiscount(numberIn(item, 'discount_percent'), translator.locale);
    const [prePrice, nextPrice] = splitDiscount(rate);
    return { ...item, prePrice, nextPrice };
  },
  button: '营销互动(优惠券)',
};

const CARDS: Offer = {
  kind: ChatKind.card,
  title: 'l_pickCard',
  noun: '卡片',
  isPaged: false,
  load: () => loadAll({ type: 3, is_new: 1 }),
  messageOf: (item) => ({
    id: textIn(item, 'id'),
    name: textIn(item, 'name'),
    img_url_compressed: textIn(item, 'img_url_compressed') || textIn(item, 'img_url'),
    description: textIn(item, 'description'),
    card_link: textIn(item, 'card_link'),
  }),
  button: '营销互动(卡片)',
};

/** An enterprise live opens each kind by itself, others have them side by side. */
export const OFFERS: Readonly<Partial<Record<ToolDialog, readonly Offer[]>>> = {
  offers: [SHOP_GOODS, COUPONS, CARDS],
  goods: [ENTERPRISE_GOODS],
  coupon: [COUPONS],
  card: [CARDS],
};
