import type { CloudServices, Routes } from '../../contract';
import { MINUTE } from '../../world/clock';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { dropStream } from './layouts';
import type { Push } from './push';
import type { Returns } from './returns';
import { createRoomRecord } from './room-record';
import type { Studios } from './studios';

/** Teachers who have neither messages nor sound and picture after this time count as offline. */
const PRESENCE_WITHOUT_CONNECTION = 5 * MINUTE;

/** A teacher opens the live room, perhaps while another client of the same teacher is still in it. */
export function entryRoutes(
  services: CloudServices,
  studios: Studios,
  endPart: (live: Live, studio: Studio, userId: string) => void,
  push: Pick<Push, 'leave'>,
  { isConnected, isMissing }: Returns,
): Routes {
  const { world, origin } = services;
  const roomRecord = createRoomRecord(services, studios);

  return {
    '_live_client_sever/_live_client/get_teacher_online_status': (request) => {
      const { live, studio, me } = studios.caller(request);
      if (isMissing(live, me)) return { source: [], user_is_on_state: 0 };
      return {
        source: studio.presences[me] ? ['PC'] : [],
        user_is_on_state: studio.push.state && studio.push.user_id === me ? 1 : 0,
      };
    },

    '_live_client_sever/_live_client/remove_user': (request) => {
      const { live, studio, me } = studios.caller(request);
      // Told first: the other client takes what comes next for a pause.
      studios.sync(live, 'remove_user', {
        from_user_id: me,
        request_union_id: request.text('request_union_id'),
      });
      endPart(live, studio, me);
      return {};
    },

    '_live_client_sever/_live_client/v2/room_info': (request) => roomRecord(studios.caller(request)),

    '_live_client_sever/_live_client/set_current_teacher': (request) => {
      const { live, studio, me } = studios.caller(request);
      const client = request.text('request_union_id');
      // One that broke off a moment ago may still count as present, and be on air. A claim that comes late finds what
      // its own client has begun since.
      const claimedBy = studio.presences[me]?.request_union_id;
      if (claimedBy && claimedBy !== client) endPart(live, studio, me);
      const presence = { request_union_id: client, entered: false };
      studio.presences[me] = presence;
      studio.clients[me] = client;
      world.later(PRESENCE_WITHOUT_CONNECTION, () => {
        if (!isConnected(live, me) && studio.presences[me] === presence) delete studio.presences[me];
      });
      return {};
    },

    '_live_client_sever/_live_client/v2/enter_room': (request) => {
      const { live, studio, me, person } = studios.caller(request);
      // After a break this may be all that the server hears of the client, and the next one has to end its part.
      studio.presences[me] ??= { request_union_id: request.text('request_union_id'), entered: true };
      studio.presences[me].entered = true;
      world.data.unseen.lives = world.data.unseen.lives.filter((unionid) => unionid !== person.unionid);
      studios.sync(live, 'updateOnlineList');
      return {};
    },

    '_live_client_sever/_live_client/v2/leave_room': (request) => {
      const { live, studio, me } = studios.caller(request);
      const client = request.text('request_union_id');
      if (client && studio.clients[me] && client !== studio.clients[me]) return {};
      delete studio.presences[me];
      // Of two requests with which a presenter goes, one may be lost.
      push.leave({ live, studio }, me);
      // A host who leaves takes his guests off the stage; one whose line broke finds them there again.
      const leaving = studios.hostOf(live) === me ? [me, ...Object.keys(studio.stage)] : [me];
      for (const userId of leaving) {
        delete studio.stage[userId];
        dropStream(studio, userId);
      }
      studios.sync(live, 'updateOnlineList');
      return {};
    },

    // A group ends by itself with its last member.
    '_live_client_sever/_live_client/destroy_imgroup': (request) => {
      studios.caller(request);
      return {};
    },
    '_alive/client/check_alive_graylist': () => ({}),
    '_live_client_sever/_live_client/popups/details': () => [],
    '_alive/afs/doc': () => [`${origin()}/local/help`],
    '_alive/afs/sharelink': () => [],

    // The chat's switches stand in the room's record alone.
    '_alive/client/get_alive_info': (request) => ({
      ...roomRecord(studios.caller(request)),
      ...{ show_on_wall: undefined, can_record: undefined, forbid_talk: undefined },
    }),
    '_alive/client/get_share_info': (request) => {
      const { live } = studios.caller(request);
      return { title: live.title, img_url: live.cover, url: `${origin()}/v2/course/alive/${live.alive_id}` };
    },
    '_alive/client/get_main_teacher_info': (request) => {
      const { studio } = studios.caller(request);
      return {
        main_teacher: studios.teacherOf(studio.main_user_id)?.nickname ?? '',
        main_user_id: studio.main_user_id,
      };
    },
  };
}
