/*
 * Answers what teachers' clients ask about the students joining a live, from the connect switch to
 * applications, invitations and who is online. Each handler first turns the request into a caller,
 * which carries the studio that the rest works on. Changes to a single student's connection go
 * through connections, which also runs the clocks and tells the clients, while the switch, counts
 * and status come straight from the studio.
 */
import type { CloudRequest, Routes } from '../../contract';
import { contains, pageOf } from '../support/paging';
import type { Connections } from './connections';
import { numberOf, textOf, type Studios } from './studios';

const CONNECT = '_live_client_sever/_live_client/connect';

/** Teachers' requests about students and their connections. */
export function connectionRoutes(studios: Studios, connections: Connections): Routes {
  // Builds the handler for commands that differ only in the field naming the student. Ending a
  // connection that is already gone does nothing, so a repeated request gets the same empty
  // answer.
  const ending = (field: string) => (request: CloudRequest) => {
    connections.end(studios.caller(request), request.text(field));
    return {};
  };
  // The total is taken before the page is cut: with 450 rows it stays 450 on whichever page is
  // asked for.
  const paged = (request: CloudRequest, rows: object[]) => ({
    list: pageOf(rows, request.number('page', 1), request.number('page_size', 200)),
    total: rows.length,
  });
  const applicants = (request: CloudRequest) =>
    paged(request, connections.applicants(studios.caller(request)));
  const connecting = (request: CloudRequest) =>
    paged(request, connections.connecting(studios.caller(request)));

  return {
    [`${CONNECT}/get_connect_switch`]: (request) => ({
      state: studios.caller(request).studio.connect_switch,
    }),
    [`${CONNECT}/set_connect_switch`]: (request) => {
      const caller = studios.caller(request);
      const { live, studio } = caller;
      // Any text but '1' switches connecting off.
      studio.connect_switch = request.text('state') === '1' ? 1 : 0;
      // Switching off drops the waiting applicants only; students who are invited, agreed on or
      // linked keep their connections.
      if (!studio.connect_switch)
        for (const { user_id } of connections.applicants(caller)) connections.end(caller, user_id);
      studios.sync(live, 'connect_switch', { switch: studio.connect_switch });
      return { state: studio.connect_switch };
    },
    [`${CONNECT}/user_list`]: applicants,
    [`${CONNECT}/applied_list`]: applicants,
    [`${CONNECT}/connecting_user_list`]: connecting,
    [`${CONNECT}/connect_list`]: connecting,
    // Counts every entry, whether applied, invited or linked.
    [`${CONNECT}/get_users_count`]: (request) => ({
      count: Object.keys(studios.caller(request).studio.connections).length,
    }),
    // If the student has applied meanwhile, the invitation is handled as an agreement, so the mode
    // sent here is then not used.
    [`${CONNECT}/invite_connect`]: (request) => {
      const caller = studios.caller(request);
      connections.invite(caller, request.text('invite_user_id'), request.fields.connect_mode);
      return {};
    },
    [`${CONNECT}/agree-applied`]: (request) => {
      connections.agree(studios.caller(request), request.text('to_user_id'));
      return {};
    },
    [`${CONNECT}/cancel_invite_connect`]: ending('cancel_invite_user_id'),
    // Unlike the commands built by ending, this one is refused once another teacher has accepted
    // the student, who would otherwise be thrown out.
    [`${CONNECT}/refuse_apply_connect`]: (request) => {
      connections.refuseApplicant(studios.caller(request), request.text('refuse_userid'));
      return {};
    },
    [`${CONNECT}/interrupt_teacher_connect`]: ending('interrupt_userid'),

    '_alive/client/get_user_status': (request) => {
      const { studio } = studios.caller(request);
      const userId = request.text('target_user_id');
      // The id comes from the request, so a name such as 'constructor' must not find an inherited
      // member. Without an entry the answer is state 0, mode 1 and type 0.
      const connection = Object.hasOwn(studio.connections, userId) ? studio.connections[userId] : undefined;
      return {
        connect_state: connection?.state ?? 0,
        connect_mode: connection?.mode ?? 1,
        connect_type: connection?.type ?? 0,
        is_forbid: studio.muted.includes(userId) ? 1 : 0,
      };
    },
    '_alive/client/user_is_online': (request) => {
      const { studio, fields } = studios.caller(request, { aboutOthers: true });
      // The user_id field names the person asked about, and it is compared with each viewer's own
      // user_id, not with the key.
      const isOnline = Object.values(studio.viewers).some(
        ({ user_id, online }) => online && user_id === textOf(fields.user_id),
      );
      return { online_status: isOnline ? 1 : 0 };
    },
    '_alive/client/online_user_list': (request) => {
      const { studio, fields } = studios.caller(request);
      const found = Object.values(studio.viewers)
        .filter(({ online, nickname }) => online && contains(nickname, textOf(fields.search_content)))
        .map(({ user_id, nickname, avatar }) => ({ user_id, nickname, avatar }));
      return {
        list: pageOf(found, numberOf(fields.page, 1), numberOf(fields.page_size, 200)),
        total: found.length,
      };
    },
  };
}
