/*
 * Handles the commands by which teachers join the stage, leave it, switch cameras and microphones
 * and arrange the pictures. Teachers on stage are kept in `studio.stage` and linked students in
 * `studio.connections`; most commands look in both through `placeOf`. They change these entries in
 * place, and the stage list reads the result at the next request.
 */
import type { Flag } from '@common/records';
import type { Routes } from '../../contract';
import { find } from '../../world/find';
import { noRight } from '../support/refusals';
import { checkFreePlace, type Connections } from './connections';
import { dropStream } from './layouts';
import type { StageList } from './stage-list';
import type { Caller, Studios } from './studios';

/** Teachers come on stage and leave it, switch devices, and order the pictures. */
export function stageRoutes(studios: Studios, connections: Connections, stageList: StageList): Routes {
  // Clients send the flag in two spellings. Everything else, a missing value included, means off.
  const device = (value: string): Flag => (value === '1' || value === 'true' ? 1 : 0);

  /** The asking teacher, or somebody whom a lecturer names. */
  const placeOf = ({ studio }: Caller, userId: string) =>
    find(studio.stage, userId) ?? find(studio.connections, userId);

  return {
    '_live_client_sever/_live_client/online_teacher_list': (request) => stageList(studios.caller(request)),

    '_live_client_sever/_live_client/v2/join_live': (request) => {
      const { studio, me } = studios.caller(request);
      // A teacher who takes the live over gets the place of the former presenter, who leaves after him.
      if (!studio.stage[me] && studio.rushed_by !== me) checkFreePlace(studio);
      // One more than the highest place: 1 on an empty stage, 5 if the places are 1 and 4. The 0
      // is needed because `Math.max` of nothing is -Infinity. A teacher who joins again keeps his
      // former place.
      const sort = Math.max(0, ...Object.values(studio.stage).map((place) => place.sort)) + 1;
      studio.stage[me] = {
        camera_on: device(request.text('camera_on')),
        mic_on: device(request.text('mic_on')),
        sort: studio.stage[me]?.sort ?? sort,
      };
      return {};
    },

    '_live_client_sever/_live_client/v2/quit_live': (request) => {
      const caller = studios.caller(request);
      const { live, studio, me } = caller;
      const target = request.text('target_user_id') || me;
      const host = studios.hostOf(live);
      // Applies only to teachers on stage at a round table, since `hostOf` gives an empty text for
      // other lives. Everybody may take himself off, and the host anybody.
      if (studio.stage[target] && host && ![target, host].includes(me)) {
        throw noRight('只有主讲人可以结束其他讲师的连麦', 'Only the host takes other teachers off the stage');
      }
      // The target may be a student, a teacher or somebody gone already; the steps for the other
      // cases then find nothing to remove.
      if (studio.connections[target]) connections.end(caller, target);
      delete studio.stage[target];
      dropStream(studio, target);
      return {};
    },

    '_live_client_sever/_live_client/v2/switch_device': (request) => {
      // Here `user_id` names the member to switch. Without `aboutOthers` the caller check would
      // refuse each id but the asking teacher's own.
      const caller = studios.caller(request, { aboutOthers: true });
      const { studio, me } = caller;
      const userId = request.text('user_id') || me;
      const place = placeOf(caller, userId);
      if (!place && userId !== me) throw noRight('该成员不在台上', 'This member is not on stage');
      // Only a member himself may switch his devices on: others may know an older state.
      const isAllowed = (now: Flag | undefined) => userId === me || now === 1;
      // If another member's camera is off, a request to switch it on leaves 0; if it is on, "0"
      // switches it off. The two devices are judged separately.
      const devices = {
        camera_on: isAllowed(place?.camera_on) ? device(request.text('camera_on')) : 0,
        mic_on: isAllowed(place?.mic_on) ? device(request.text('mic_on')) : 0,
      } as const;
      // Teachers may set their devices before they come on stage. These are then kept in the
      // presence, if there is one.
      if (place) Object.assign(place, devices);
      else if (studio.presences[me]) studio.presences[me].devices = devices;
      return {};
    },

    '_live_client_sever/_live_client/ctrl_device': (request) => {
      const caller = studios.caller(request);
      const place = placeOf(caller, request.text('ctrl_userid'));
      if (!place) throw noRight('该成员不在台上', 'This member is not on stage');
      // "2" selects the microphone, and any other type the camera.
      place[request.text('device_type') === '2' ? 'mic_on' : 'camera_on'] = device(
        request.text('switch_state'),
      );
      return {};
    },

    '_live_client_sever/_live_client/update_sort': (request) => {
      const caller = studios.caller(request);
      request.list('user_ids').forEach((id, index) => {
        const place = placeOf(caller, String(id));
        // Unknown ids are skipped but use up their number: if the second of three is gone, the
        // others get 1 and 3. The order isn't disturbed by the gap.
        if (place) place.sort = index + 1;
      });
      studios.sync(caller.live, 'updateOnlineList');
      return {};
    },
  };
}
