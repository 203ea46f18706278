import { BOARD_DATA } from '@common/live-messages';
import { StreamKinds, readLiveTemplate } from '@common/live-picture';
import type { Flag } from '@common/records';
import {
  BOARD_EVENT,
  MOST_KEPT_RECORDS,
  REPLACED_EVENT,
  STATE_EVENT,
  VIEWER_PATH,
  type KeptRecord,
  type ViewerEntry,
  type ViewerRequests,
  type ViewerState,
} from '../../../viewer/wire';
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import { Refusal, type CloudServices } from '../../contract';
import { SignallingHub, SignallingRefusal, type Session } from '../../hubs/signalling';
import { pushToAll } from '../../hubs/signalling-session';
import type { Person } from '../../world/model';
import { picture, studentName } from '../../world/seed-people';
import { seedGoods, sellsIn } from '../../world/seed-goods';
import { signUp } from '../support/people';
import { plainRefusal } from '../support/refusals';
import { ANSWER_WITHIN, type Connections } from './connections';
import { runningSignIn } from './sign-in';
import type { StageList } from './stage-list';
import type { Forms } from './tools/forms';
import type { LivePlace, Viewers } from './viewers';

const NO_LIVE = 404;
const USUAL_QUALITY = { width: 1280, height: 720 };
const USUAL_BACKGROUND = '#18191f';
const PREVIEW_NAME = '直播预览';
/** The whiteboard's history has a record at the latest this long after its sender has said it. */
const STORING_MS = 3000;

interface Member {
  aliveId: string;
  person: Person;
  token: string;
  isEnglish: boolean;
  /** What this page knows, without the time. */
  known: string;
  seesBoard: boolean;
}
type ViewerSession = Session<Member>;

const flag = (value: unknown): Flag => (value === 1 ? 1 : 0);
const switched = ({ camera_on, mic_on }: ViewerRequests['switch_device']) => ({
  ...(camera_on !== undefined && { camera_on: flag(camera_on) }),
  ...(mic_on !== undefined && { mic_on: flag(mic_on) }),
});

/** The viewers' pages: who watches, what each of them sees now, and what they do. */
export function createViewerHub(
  { world, signatures, messenger, origin, log }: CloudServices,
  parts: { viewers: Viewers; connections: Connections; stageList: StageList; forms: Forms },
): SignallingHub<Member> {
  const { viewers, connections, stageList, forms } = parts;

  function placeOf({ state }: ViewerSession): LivePlace {
    const place = viewers.place(state.aliveId);
    if (!place) throw new SignallingRefusal(NO_LIVE, 'There is no such live');
    return place;
  }

  /** The person behind a token, or a new student. */
  function personOf(token: unknown, isPreview: boolean): { person: Person; token: string } {
    const known = typeof token === 'string' && world.data.people[world.sessionOwner(token)];
    if (known) return { person: known, token: token as string };
    const number = world.nextId();
    const person = signUp(world, '', {
      nickname: isPreview ? PREVIEW_NAME : studentName(number),
      headimgurl: picture(origin(), 'avatar', `viewer${number}`),
    });
    return { person, token: world.startSession(person.unionid) };
  }

  function stateFor(place: LivePlace, userId: string): Omit<ViewerState, 'now'> {
    const { live, studio } = place;
    const connection = studio.connections[userId];
    const signIn = runningSignIn(studio, world.now());
    const { type, color, image } = studio.background;
    return {
      title: live.title,
      class_title: live.class_title,
      cover: live.cover,
      start_at: live.start_at,
      state: live.state,
      on_air: studio.push.state === 1,
      template: studio.template,
      stage: stageList(place) as ViewerState['stage'],
      background: {
        color: type === 2 ? `#${color.toString(16).padStart(6, '0')}` : USUAL_BACKGROUND,
        image: type === 1 ? image : '',
      },
      quality: studio.quality ?? USUAL_QUALITY,
      silenced: Boolean(studio.switches.forbid_talk) || studio.muted.includes(userId),
      takes_applications: studio.connect_switch === 1,
      ...(connection && {
        connection: {
          state: connection.state,
          type: connection.type,
          mode: connection.mode,
          until:
            Math.max(connection.invited_at, connection.agreed_at, connection.accepted_at) + ANSWER_WITHIN,
          asked_for: connection.asked_for,
        },
      }),
      ...(signIn && { sign_in: { until: signIn.until, signed: signIn.record.signed.includes(userId) } }),
      forms: forms.seenBy(studio, userId),
      goods: sellsIn(live.alive_id) ? seedGoods(origin()) : [],
      displayed_goods: studio.displayed_goods ?? '',
      views: studio.views,
      likes: studio.likes,
    };
  }

  /** Whether anything has changed for this viewer; from now on it is known. */
  function news(session: ViewerSession): ViewerState | undefined {
    const place = viewers.place(session.state.aliveId);
    const state = place && stateFor(place, session.state.person.real_user_id);
    const text = JSON.stringify(state);
    if (!state || text === session.state.known) return undefined;
    session.state.known = text;
    session.state.seesBoard = readLiveTemplate(state.template).appendStream === StreamKinds.board;
    return { now: world.now(), ...state };
  }

  /** What has just been drawn: teachers turn to a page before they show the board. */
  let drawn: { groupId: string; data: string; at: number }[] = [];
  const justDrawn = () => drawn.filter(({ at }) => Date.now() - at < STORING_MS);
  const isOf = ({ state }: ViewerSession, groupId: string) =>
    viewers.place(state.aliveId)?.live.room_id === groupId;

  world.onChanged(() => {
    for (const session of hub.sessions()) {
      const { seesBoard } = session.state;
      const state = news(session);
      if (!state) continue;
      session.push(STATE_EVENT, state);
      if (seesBoard || !session.state.seesBoard) continue;
      for (const { groupId, data } of justDrawn())
        if (isOf(session, groupId)) session.push(BOARD_EVENT, data);
    }
  });

  messenger.onMessage((appId, { to: groupId, type, payload }) => {
    if (appId !== PUBLIC_CLASS_APP_ID || type !== 'TIMCustomElem' || payload.extension !== BOARD_DATA) return;
    const { data } = payload;
    drawn = [...justDrawn(), { groupId, data, at: Date.now() }];
    const watching = hub.sessions().filter((session) => session.state.seesBoard && isOf(session, groupId));
    pushToAll(watching, BOARD_EVENT, data);
  });

  /** Changes are saved and told to everybody once the operation is done. */
  const operation =
    <Op extends keyof ViewerRequests>(
      run: (place: LivePlace, person: Person, data: Partial<NonNullable<ViewerRequests[Op]>>) => unknown,
    ) =>
    (session: ViewerSession, data: Partial<NonNullable<ViewerRequests[Op]>>) => {
      const { person, isEnglish } = session.state;
      try {
        run(placeOf(session), person, data);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        throw new SignallingRefusal(error.code, isEnglish ? error.text.en : error.text.zh);
      }
      void world.changed();
    };

  const hub: SignallingHub<Member> = new SignallingHub<Member>({
    path: VIEWER_PATH,
    greeting: 'enter',
    replacedEvent: REPLACED_EVENT,
    log,
    admit(data: Partial<ViewerRequests['enter']>) {
      const place = viewers.place(data.alive_id);
      if (!place) throw new SignallingRefusal(NO_LIVE, 'There is no such live');
      const { person, token } = personOf(data.token, data.preview === true);
      const isEnglish = data.language === 'en';
      const state = { aliveId: place.live.alive_id, person, token, isEnglish, known: '', seesBoard: false };
      return { key: `${place.live.alive_id}/${person.real_user_id}`, state };
    },
    greet(session, _data, resumed): ViewerEntry {
      const place = placeOf(session);
      const { person, token } = session.state;
      if (!resumed) viewers.enter(place, person);
      session.state.known = '';
      const state = news(session)!;
      void world.changed();
      const { live } = place;
      return {
        token,
        viewer: { user_id: person.real_user_id, nickname: person.nickname, avatar: person.headimgurl },
        account: {
          app_id: PUBLIC_CLASS_APP_ID,
          sign: signatures.sign(PUBLIC_CLASS_APP_ID, person.real_user_id),
          room_id: live.room_id,
          group_id: live.group_id,
          shop_id: live.app_id,
          alive_id: live.alive_id,
        },
        state,
      };
    },
    operations: {
      apply: operation<'apply'>((place, { real_user_id }, { mode }) => {
        if (place.studio.muted.includes(real_user_id)) throw plainRefusal('你已被禁言', 'You are muted');
        connections.apply(place, real_user_id, String(mode));
      }),
      withdraw: operation((place, { real_user_id }) => connections.interrupt(place, real_user_id)),
      accept: operation((place, { real_user_id }) => connections.accept(place, real_user_id)),
      refuse: operation((place, { real_user_id }) => connections.refuse(place, real_user_id)),
      connected: operation((place, { real_user_id }) => connections.connected(place, real_user_id)),
      interrupt: operation((place, { real_user_id }) => connections.interrupt(place, real_user_id)),
      switch_device: operation<'switch_device'>((place, { real_user_id }, devices) =>
        connections.switchDevices(place, real_user_id, switched(devices)),
      ),
      sign: operation((place, { real_user_id }) => viewers.sign(place, real_user_id)),
      answer_form: operation<'answer_form'>(({ studio }, { real_user_id }, { form_id = '', choices }) =>
        forms.answer(studio, real_user_id, form_id, choices),
      ),
      like: operation((place) => viewers.like(place)),
      history: (session): KeptRecord[] =>
        placeOf(session)
          .studio.chat.filter(({ is_show }) => is_show)
          .slice(-MOST_KEPT_RECORDS),
    },
    ended(session, reason) {
      const place = viewers.place(session.state.aliveId);
      if (!place || reason === 'replaced') return;
      viewers.leave(place, session.state.person.real_user_id);
      void world.changed();
    },
  });
  return hub;
}
