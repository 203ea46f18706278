/*
 * Answers attendance requests from two parts of the room: the tool list says whether a sign-in is
 * in use, and the sign-in records hold who signed and when it began. The two are joined by
 * unique_key. Expiry is worked out from the clock at each request, so no timer has to close a
 * sign-in. Records stay readable by key after their end, which the lists and counts rely on.
 */
import { ToolKindConstants as Tools, ToolStates } from '@common/class-tools';
import type { CloudRequest, CloudServices, Routes } from '../../contract';
import { SECOND, timeText } from '../../world/clock';
import type { SignIn } from '../../world/room-model';
import { pageOf } from '../support/paging';
import { badFields } from '../support/refusals';
import type { Caller, Access } from './access';

const { IN_USE, ENDED } = ToolStates;

/** Attendance: a sign-in runs while the tool of its kind is in use. */
export function signInRoutes({ world }: CloudServices, access: Access): Routes {
  // Whole elapsed seconds are taken off: with continue_time 60 and 45.9 seconds gone, 15 are left.
  // The result goes negative after the end.
  const secondsLeft = ({ created_at, continue_time }: SignIn) =>
    continue_time - Math.floor((world.now() - created_at) / SECOND);

  // Needs both a tool in use and time left, so a sign-in counts as over at exactly 0 seconds even
  // if its tool was never ended. Without such a tool the key is undefined and no record matches.
  function running({ room }: Caller): SignIn | undefined {
    const tool = room.tools.find(
      ({ tools_type, state }) => tools_type === Tools.ATTENDANCE && state === IN_USE,
    );
    const record = room.signIns.find(({ unique_key }) => unique_key === tool?.unique_key);
    return record && secondsLeft(record) > 0 ? record : undefined;
  }

  // Looks among all records, also ended ones; an unknown key gives an empty list.
  const signedIn = (request: CloudRequest): string[] =>
    access.caller(request).room.signIns.find(({ unique_key }) => unique_key === request.text('unique_key'))
      ?.signed ?? [];

  return {
    'course/qv.big_class.lesson_signin.signinInit': (request) => {
      const caller = access.caller(request);
      const record = running(caller);
      // A member who has already signed gets the same reply as when nothing is running.
      if (!record || record.signed.includes(caller.me.user_id)) return { exist: 0 };
      return {
        exist: 1,
        signin_num: record.signed.length,
        time: { continue_time: record.continue_time, remaining_time: secondsLeft(record) },
        unique_key: record.unique_key,
        operate_user_id: record.operate_user_id,
      };
    },

    'course/qv.big_class.lesson_signin.signin': (request) => {
      const caller = access.caller(request);
      // A student who got no answer sends his sign-in again, perhaps after the end.
      if (signedIn(request).includes(caller.me.user_id)) return {};
      // The running record must also be the one asked for, or a late request would sign the member
      // into a newer sign-in.
      const record = running(caller);
      if (!record || record.unique_key !== request.text('unique_key')) {
        throw badFields('签到已结束', 'The sign-in is over');
      }
      // No duplicate can arise: the key equals the requested one, and that record was checked for
      // this member above.
      record.signed.push(caller.me.user_id);
      return {};
    },

    'course/qv.big_class.lesson_signin.getSignInData': (request) => {
      const caller = access.caller(request);
      const now = running(caller);
      const { signIns } = caller.room;
      // Comparing by identity works because running returns an element of this same array. At most
      // one row is therefore in use.
      return {
        list: pageOf(signIns, request.number('page_index', 1), request.number('page_size', 8)).map(
          (record) => ({
            created_at: timeText(record.created_at),
            signin_num: record.signed.length,
            state: record === now ? IN_USE : ENDED,
            unique_key: record.unique_key,
          }),
        ),
        total: signIns.length,
      };
    },

    'course/qv.big_class.lesson_signin.getSignInUserList': (request) => {
      const { room } = access.caller(request);
      const signed = signedIn(request);
      const page = pageOf(signed, request.number('page_index', 1), request.number('page_size', 30));
      const rows = page.map((id) => ({
        wx_avatar: room.members[id]?.avatar ?? '',
        wx_nickname: room.members[id]?.user_name ?? '',
      }));
      // The first page is read from one name, later ones from the other.
      return { memberList: rows, list: rows, total: signed.length };
    },

    'course/qv.big_class.lesson_signin.getSignInUserCount': (request) => ({
      count: signedIn(request).length,
    }),
  };
}
