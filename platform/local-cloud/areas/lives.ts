/*
 * Answers the course home's requests about lives: the list with search and pages, joining as a
 * teacher by invitation, feature switches, and the links and report of one live. Lives are read
 * straight from the world, and the asking person decides which may be seen. The list and the
 * invitation share `liveRecord`, while the report and the links first pass `findOwnLive`. Only the
 * invitation changes data here.
 */
import type { LiveRecord } from '@common/records';
import type { AreaFactory, CloudRequest } from '../contract';
import { durationText, timeText } from '../world/clock';
import type { Live, Person } from '../world/model';
import { byUrgency } from './support/lesson-records';
import { contains, pageOf } from './support/paging';
import { askingPerson } from './support/people';
import { noRight, notThere } from './support/refusals';
import { find } from '../world/find';

/** Switches that pages ask for by name; a name that is missing here is off. */
const SWITCHES: Record<string, 0 | 1> = {
  elive_teacher_share_qrcode: 1,
  client_close_redPacket: 1,
  client_close_lottery: 1,
};

/**
 * Used in place of the list above, not on top of it: an equipped shop gets 0 for
 * client_close_redPacket and client_close_lottery.
 */
const SWITCHES_OF_EQUIPPED: Record<string, 0 | 1> = {
  elive_teacher_share_qrcode: 1,
  is_gray_beauty: 1,
  client_use_highDefinition: 1,
};

/** Lives in the course home. */
export const lives: AreaFactory = ({ world, origin }) => {
  // Encoding keeps the slashes and the colon of the address inside one path segment.
  const qrPicture = (address: string) => `${origin()}/local/picture/qr/${encodeURIComponent(address)}`;
  // The path has to match the one that the viewers' page is served under.
  const viewersPage = (live: Live) => `${origin()}/v2/course/alive/${live.alive_id}`;

  function liveRecord(live: Live, person: Person): LiveRecord {
    // Each live must name an existing shop; otherwise reading its logo below throws.
    const shop = world.data.shops[live.app_id]!;
    // `user_id` is that of the person who asks, not of the live's owner. The state goes out under
    // two names, and the start is cut to its first 16 characters.
    return {
      alive_id: live.alive_id,
      app_id: live.app_id,
      user_id: person.real_user_id,
      title: live.title,
      class_title: live.class_title,
      img_url_compressed: live.cover,
      state: live.state,
      alive_state: live.state,
      alive_mode: live.alive_mode,
      live_type: live.live_type,
      zb_start_at: timeText(live.start_at).slice(0, 16),
      shop_logo: shop.logo,
      app_name: shop.name,
      refer: live.refer,
    };
  }

  function findOwnLive(request: CloudRequest, aliveId: unknown): Live {
    const live = find(world.data.lives, String(aliveId));
    if (!live) throw notThere('直播不存在', 'There is no such live');
    // Checked after existence, so a stranger is told whether a live exists, but gets nothing of
    // its content.
    if (!live.lecturers.includes(request.unionid())) throw noRight();
    return live;
  }

  return {
    routes: {
      '_live_client_sever/_live_client/get_alive_lists': (request) => {
        const person = askingPerson(world, request);
        // The fields come as text. State '-1' or '' means lives in any state, and an empty title
        // leaves the search without a word to look for.
        const { state = '-1', title = '', page = '1', limit = '12' } = request.record('buz_data');
        const found = Object.values(world.data.lives)
          .filter((live) => live.lecturers.includes(person.unionid))
          .filter((live) => state === '-1' || state === '' || live.state === Number(state))
          .filter((live) => contains(live.title, String(title)))
          .sort(byUrgency);
        // `total` counts the matches before they are cut into pages. A page or limit that is 0 or
        // no number falls back: page '0' becomes 1 and limit 'abc' becomes 12.
        return {
          total: found.length,
          lists: pageOf(found, Number(page) || 1, Number(limit) || 12).map((live) =>
            liveRecord(live, person),
          ),
        };
      },

      '_alive/client/check_push': (request) => ({
        check_push: world.data.unseen.lives.includes(request.unionid()) ? 1 : 0,
      }),

      '_alive/client/client_become_teacher': (request) => {
        const person = askingPerson(world, request);
        const key = request.text('private_key');
        // The check of `key` keeps a request without a key from matching a live whose own key is
        // empty.
        const live = Object.values(world.data.lives).find((entry) => key && entry.invitation_key === key);
        if (!live) throw notThere('邀请链接已失效', 'This invitation is no longer valid');
        // Opening the invitation twice adds the teacher once, and the second time still answers
        // with the live.
        if (!live.lecturers.includes(person.unionid)) live.lecturers.push(person.unionid);
        return liveRecord(live, person);
      },

      '_alive/client/is_in_special_menu': (request) =>
        Object.fromEntries(
          Object.entries(request.body).map(([name, shop]) => {
            // The body maps switch names to shop ids. { is_gray_beauty: 'app1' } gives {
            // is_gray_beauty: { app1: 1 } } if that shop has all tools, else 0. An unknown shop
            // counts as not equipped.
            const isEquipped = find(world.data.shops, String(shop))?.has_all_tools;
            const switches = isEquipped ? SWITCHES_OF_EQUIPPED : SWITCHES;
            return [name, { [String(shop)]: switches[name] ?? 0 }];
          }),
        ),

      '_alive/pc_teacher/get_teacher_data_report': (request) => {
        const live = findOwnLive(request, request.text('alive_id'));
        return {
          total_time: durationText(live.total_seconds),
          qr_url: qrPicture(viewersPage(live)),
          title: live.title,
          img_url: live.cover,
        };
      },

      '_alive/pc_teacher/teacher_go_to_alive': (request) => {
        const live = findOwnLive(request, request.record('bizData').alive_id);
        // The three page addresses are the same link, as nothing is shortened here;
        // `little_program` is a QR picture of it.
        const address = viewersPage(live);
        return {
          page_url: address,
          short_page_url: address,
          short_url: address,
          little_program: qrPicture(address),
        };
      },
    },
  };
};
