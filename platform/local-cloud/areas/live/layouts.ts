/*
 * Keeps the picture layout that teachers send and decides who may change it. A layout normally
 * goes straight into the studio. During a take-over, the newcomer's is held back while somebody
 * else still presents, and endTakeOver puts it in place. Clients are told only when the added
 * stream changes, not when something is moved or resized.
 */
import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudServices } from '../../contract';
import type { Live } from '../../world/model';
import type { Studio } from '../../world/studio-model';
import { noRight } from '../support/refusals';
import type { Caller, Studios } from './studios';

type Template = Studio['template'];

/**
 * Fields with other names are dropped, so a request can't put anything else into the template.
 */
const TEMPLATE_FIELDS = /^(is_round_table|camera_(x|y|width|height)|append_stream(_(id|x|y|width|height))?)$/;

/** A shared screen ends with its teacher's presence. */
export function dropStream(studio: Studio, userId: string): void {
  if (studio.template.append_stream === '2' && studio.template.append_stream_id === userId) {
    Object.assign(studio.template, { append_stream: '0', append_stream_id: '' });
  }
}

/** The layouts that teachers send for the viewers' picture. */
export function createLayouts({ world, messenger }: CloudServices, studios: Studios) {
  /** Layouts of teachers who take a live over, by live: viewers get them once the take-over has begun. */
  const takeOvers = new Map<string, { userId: string; template?: Template }>();
  // A take-over must not outlive the world in which it began.
  world.onReset(() => takeOvers.clear());

  function layOut(live: Live, studio: Studio, template: Template): void {
    // Reduces a layout to its added stream, such as '2 u_t1'. With '0' the id is ignored, so a
    // leftover one makes no difference.
    const stream = ({ append_stream = '0', append_stream_id = '' }: Template) =>
      append_stream === '0' ? '' : `${append_stream} ${append_stream_id}`;
    // Has to be compared before the new template replaces the old one.
    const isNewStream = stream(studio.template) !== stream(template);
    studio.template = template;
    if (isNewStream) studios.sync(live, 'updateOnlineList');
  }

  return {
    /** The first layout comes before anybody is on stage. */
    checkMayLayOut({ live, studio, me }: Caller): void {
      const connected = messenger.onlineUsers(PUBLIC_CLASS_APP_ID, live.room_id);
      const isHere = studio.presences[me] || connected.includes(me);
      const isFree = Object.keys(studio.stage).length === 0;
      // An empty stage is open to every teacher present. Otherwise it takes a place on stage or,
      // outside a round table, being the one who has rushed in.
      const decides = isFree || me in studio.stage || (!live.is_round_table && studio.rushed_by === me);
      if (!isHere || !decides)
        throw noRight('你不在台上，不能修改画面', 'Only teachers on stage lay out the picture');
    },
    take({ live, studio, me }: Caller, fields: object, presenter: string): void {
      const takeOver = takeOvers.get(live.alive_id);
      // Early means that this teacher is taking over while somebody else still presents.
      const isEarly = takeOver?.userId === me && ![me, ''].includes(presenter);
      // An early layout must not inherit the shared screen of the presenter who is about to go.
      const before = isEarly ? {} : studio.template;
      const template: Template = Object.fromEntries(
        Object.entries(fields).filter(
          ([name, value]) => TEMPLATE_FIELDS.test(name) && typeof value === 'string',
        ),
      );
      if (template.append_stream === '2') {
        // A shared screen without an id keeps its former owner, so a teacher who only moves it
        // doesn't become its owner; failing that, it belongs to the sender.
        template.append_stream_id ||= (before.append_stream === '2' && before.append_stream_id) || me;
      }
      if (isEarly) {
        takeOver.template = template;
        return;
      }
      // The newcomer presents by now, so a layout held back earlier is outdated and must not be
      // put in place later.
      if (takeOver?.userId === me) takeOvers.delete(live.alive_id);
      layOut(live, studio, template);
    },
    beginTakeOver: ({ alive_id }: Live, userId: string) => void takeOvers.set(alive_id, { userId }),
    /** The former presenter has to give way by now. */
    endTakeOver(live: Live, studio: Studio, userId: string): void {
      const takeOver = takeOvers.get(live.alive_id);
      // A take-over begun by another teacher stays untouched.
      if (takeOver?.userId !== userId) return;
      takeOvers.delete(live.alive_id);
      if (takeOver.template) layOut(live, studio, takeOver.template);
    },
  };
}
