/*
 * Turns the requests of viewers into calls on the viewers, connections and forms of a live. Each
 * handler that changes something is wrapped by `operation`, which finds the live, translates
 * refusals into the viewer's language and reports the change. Requests about the stage go through
 * `onStage` as well, which adds a limit per viewer. `ping` and `history` change nothing and stay
 * outside both wrappers.
 */
import type { Flag } from '@common/records';
import { MOST_KEPT_RECORDS, type KeptRecord, type ViewerRequests } from '../../../../viewer/wire';
import { Refusal, type CloudServices } from '../../../contract';
import { SignallingRefusal } from '../../../hubs/signalling';
import { plainRefusal } from '../../support/refusals';
import type { Connections } from '../connections';
import type { Forms } from '../tools/forms';
import type { ViewerSession } from './news';
import type { LivePlace, Viewers } from '../viewers';

const NO_LIVE = 404;

/**
 * Only the number 1 switches on; true, '1' or a missing value give 0.
 */
const flag = (value: unknown): Flag => (value === 1 ? 1 : 0);
/**
 * A device that the request leaves out stays out of the result: { camera_on: 1 } gives just that,
 * and not mic_on: 0, which would switch the microphone off unasked.
 */
const switched = ({ camera_on, mic_on }: ViewerRequests['switch_device']) => ({
  ...(camera_on !== undefined && { camera_on: flag(camera_on) }),
  ...(mic_on !== undefined && { mic_on: flag(mic_on) }),
});

/**
 * Throws the refusal that signalling sends, so that the hub and `history` can call it without the
 * translation in `operation`.
 */
export function watchedPlace(viewers: Viewers, aliveId: string | undefined): LivePlace {
  const place = viewers.place(aliveId);
  if (!place) throw new SignallingRefusal(NO_LIVE, 'There is no such live');
  return place;
}

/**
 * What a page sends may lack any field, hence Partial: handlers need a default or must cope with
 * undefined.
 */
type Data<Op extends keyof ViewerRequests> = Partial<NonNullable<ViewerRequests[Op]>>;
type Act<Op extends keyof ViewerRequests> = (place: LivePlace, userId: string, data: Data<Op>) => void;

/** Requests of viewers. `changed` saves their effects and tells everybody. */
export function createViewerOperations(
  { rates }: CloudServices,
  { viewers, connections, forms }: { viewers: Viewers; connections: Connections; forms: Forms },
  changed: () => void,
) {
  const operation =
    <Op extends keyof ViewerRequests>(act: Act<Op>) =>
    (session: ViewerSession, data: Data<Op>) => {
      const { person, isEnglish } = session.state;
      try {
        // The act has to be synchronous: a promise would not be awaited, so its refusal would miss
        // the catch below.
        act(watchedPlace(viewers, session.state.aliveId), person.real_user_id, data);
      } catch (error) {
        // Only refusals meant for people are translated; other errors pass on unchanged.
        if (!(error instanceof Refusal)) throw error;
        throw new SignallingRefusal(error.code, isEnglish ? error.text.en : error.text.zh);
      }
      // Not reached when the act throws, so a refused request announces no change.
      changed();
    };
  const onStage = <Op extends keyof ViewerRequests>(act: Act<Op>) =>
    operation<Op>((place, userId, data) => {
      // All stage requests of a user draw on one allowance. It is taken before the act, so
      // attempts that are then refused count too.
      if (!rates.take('stage', userId))
        throw plainRefusal('操作过于频繁，请稍后再试', 'That was too often: please wait a moment');
      act(place, userId, data);
    });

  return {
    apply: onStage<'apply'>((place, userId, { mode }) => {
      // Muting bars a viewer from applying; the other stage requests do not look at it.
      if (place.studio.muted.includes(userId)) throw plainRefusal('你已被禁言', 'You are muted');
      connections.apply(place, userId, String(mode));
    }),
    withdraw: onStage((place, userId) => connections.interrupt(place, userId)),
    accept: onStage((place, userId) => connections.accept(place, userId)),
    refuse: onStage((place, userId) => connections.refuse(place, userId)),
    connected: onStage((place, userId) => connections.connected(place, userId)),
    interrupt: onStage((place, userId) => connections.interrupt(place, userId)),
    switch_device: onStage<'switch_device'>((place, userId, devices) =>
      connections.switchDevices(place, userId, switched(devices)),
    ),
    sign: operation((place, userId) => viewers.sign(place, userId)),
    answer_form: operation<'answer_form'>((place, userId, { form_id = '', choices }) =>
      forms.answer(place, userId, form_id, choices),
    ),
    like: operation((place, userId) => viewers.like(place, userId)),
    ping: () => undefined,
    history: (session: ViewerSession): KeptRecord[] =>
      watchedPlace(viewers, session.state.aliveId)
        .studio.chat.filter(({ is_show }) => is_show)
        .slice(-MOST_KEPT_RECORDS),
  };
}
