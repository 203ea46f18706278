/*
 * Handles requests about who shares a screen, how a shared screen is steered, the student carousel
 * and cached tool data. Everything lives on the room object that the access helper returns for a
 * request, so a value stored by one member is what the next reader gets. Handlers that everybody
 * may call look at the role themselves; the others go through the staff check first.
 */
import { isOwnRoleStaff, isOwnRoleStudent } from '@common/roles';
import type { CloudRequest, Routes } from '../../contract';
import { badFields, noRight } from '../support/refusals';
import type { Access } from './access';

const MULTI_SHARE_FIELDS = [
  'is_multi_share',
  'controller_id',
  'puppet_id',
  'perspective_follow',
  'current_switch_status',
  'is_allow_control',
  'screen_type',
];
/** A student's answer, when it is his turn. The teacher who leads the share sends all other steps. */
const ANSWER_FIELDS = ['current_switch_status', 'is_allow_control', 'screen_type'];
/**
 * The fields are stored as the text that was sent; multi_screen_get turns these back into numbers
 * on the way out.
 */
const NUMBERS = new Set(['is_multi_share', 'current_switch_status', 'is_allow_control', 'screen_type']);

/** Screen sharing, the carousel of students, and where tool windows stand. */
export function sharingRoutes(access: Access): Routes {
  // Digits only, so empty text is refused and the result can serve as a key of toolCache.
  const kindOf = (request: CloudRequest) => {
    const kind = request.text('tools_type');
    if (!/^\d+$/.test(kind)) throw badFields('工具类型无效', 'There is no such tool');
    return kind;
  };

  return {
    'tools/qv.big_class.rotation.get': (request) => access.caller(request).room.carousel ?? [],
    'tools/qv.big_class.rotation.set': (request) => {
      // The whole object is replaced: a type or each_time left out becomes 1 or 30, not its
      // earlier value.
      access.staff(request).room.carousel = {
        is_start: request.number('is_start'),
        type: request.number('type', 1),
        each_time: request.number('each_time', 30),
      };
      return {};
    },

    'tools/qv.big_class.tools.get_single_screen': (request) => ({
      controller_id: access.caller(request).room.sharer,
    }),
    // Every client sends this when it leaves, also one that never shared.
    'tools/qv.big_class.tools.single_screen_set': (request) => {
      const { room, me, role } = access.caller(request);
      // Staff may name another member as the sharer; for anybody else controller_id is ignored and
      // the caller himself is meant.
      const sharer = (isOwnRoleStaff(role) && request.text('controller_id')) || me.user_id;
      if (isOwnRoleStudent(role) && request.text('is_multi_share') === '1') throw noRight();
      // Stopping clears the sharer only if it is the one named. While "a" shares, a leaving "b"
      // changes nothing.
      if (request.text('is_multi_share') === '1') room.sharer = sharer;
      else if (room.sharer === sharer) room.sharer = '';
      return {};
    },

    'tools/qv.big_class.tools.multi_screen_store': (request) => {
      const { room, me, role } = access.caller(request);
      // A student who is not the current puppet gets a normal empty reply, and nothing is stored.
      if (isOwnRoleStudent(role) && room.multiShare.puppet_id !== me.user_id) return {};
      const { controller_id: leader } = room.multiShare;
      const isEnd = isOwnRoleStaff(role) && request.text('is_multi_share') === '0';
      // The end of a share can come after the begin of a colleague's.
      if (isEnd && leader && request.text('controller_id') !== leader) return {};
      // Fields that are missing or not text are skipped and keep their stored value. A student's
      // is_multi_share is dropped here, so he cannot end the share.
      const given = (isOwnRoleStudent(role) ? ANSWER_FIELDS : MULTI_SHARE_FIELDS).filter(
        (name) => typeof request.body[name] === 'string',
      );
      for (const name of given) room.multiShare[name] = request.text(name);
      // An ended share leaves no fields behind, so the next one starts without the old leader or
      // puppet.
      if (room.multiShare.is_multi_share === '0') room.multiShare = {};
      return {};
    },
    'tools/qv.big_class.tools.multi_screen_get': (request) => {
      const { multiShare } = access.caller(request).room;
      const stored = Object.entries(multiShare).map(([name, value]) => [
        name,
        NUMBERS.has(name) ? Number(value) : value,
      ]);
      // The default comes first so that a stored is_multi_share overrides it; with no share the
      // reply is just that 0.
      return { is_multi_share: 0, ...Object.fromEntries(stored) };
    },

    'tools/qv.big_class.tools.cache': (request) => {
      const action = request.text('action');
      if (action === '1') return access.caller(request).room.toolCache;
      // Only teachers and assistants may place a tool for all of them.
      const { room } = access.staff(request);
      // "0" stores and any action other than "0" or "1" deletes the entry.
      if (action === '0') room.toolCache[kindOf(request)] = request.text('cache_data');
      else delete room.toolCache[kindOf(request)];
      return {};
    },
  };
}
