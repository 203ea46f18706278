/*
 * Defines the states of a student's connection and turns the connections of a studio into rows for
 * teachers' lists. The predicates split connections by `state` and `type`, and the lists are
 * filtered with them, so a row's place follows from the connection alone. Nothing is cached: each
 * call reads the studio anew, and the rows are copies whose change doesn't reach it.
 */
import { ConnectStates, ConnectTypes, RoleTypes } from '@common/live-messages';
import type { FieldValue } from '../../contract';
import { timeText } from '../../world/clock';
import type { Connection } from '../../world/studio-model';
import { textOf, type Caller, type Studios } from './studios';

const BEHIND_TEACHERS = 50;

/**
 * Just the parts of a caller that outlast a request, so a clock can hold on to them.
 */
export type Place = Pick<Caller, 'live' | 'studio'>;

/**
 * Waits for a teacher, with no limit in time, unlike the steps that `isUnderWay` covers.
 */
export const isApplicant = ({ state, type }: Connection) =>
  state === ConnectStates.waiting && type === ConnectTypes.applied;
/**
 * The same state as an applicant's; only the type tells who has to answer.
 */
export const isInvited = ({ state, type }: Connection) =>
  state === ConnectStates.waiting && type === ConnectTypes.invited;
/** The student has been asked, or his pictures are to come: that takes no longer than its clock. */
export const isUnderWay = (connection: Connection) =>
  connection.state !== ConnectStates.linked && !isApplicant(connection);

/** One caller sends words, the others numbers. */
export const modeOf = (value: FieldValue | undefined): 1 | 2 =>
  ['2', 'voice'].includes(textOf(value)) ? 2 : 1;

/**
 * Only the time that fits the type is set; 0 means not yet and is shown as empty text in the
 * lists. The camera starts on in mode 1 and off in mode 2, the voice mode.
 */
export const newConnection = (type: 1 | 2, mode: 1 | 2, now: number): Connection => ({
  state: ConnectStates.waiting,
  type,
  mode,
  applied_at: type === ConnectTypes.applied ? now : 0,
  invited_at: type === ConnectTypes.invited ? now : 0,
  agreed_at: 0,
  accepted_at: 0,
  connected_at: 0,
  camera_on: mode === 1 ? 1 : 0,
  mic_on: 1,
  sort: BEHIND_TEACHERS,
});

/** A live's students by the state of their connections, as teachers' lists show them. */
export function createConnectionLists(studios: Studios) {
  // A teacher can be connected without an entry among the viewers, so his name is looked up there
  // second.
  const nameOf = ({ studio }: Place, userId: string) =>
    studio.viewers[userId]?.nickname ?? studios.teacherOf(userId)?.nickname ?? '';

  function entry(place: Place, userId: string, connection: Connection) {
    const time = (moment: number) => (moment ? timeText(moment) : '');
    return {
      user_id: userId,
      user_name: nameOf(place, userId),
      avatar: place.studio.viewers[userId]?.avatar ?? '',
      role_type: RoleTypes.student,
      connect_mode: connection.mode,
      connect_state: connection.state,
      connect_type: connection.type,
      mic_on: connection.mic_on,
      camera_on: connection.camera_on,
      can_switch_camera: 1,
      sort: connection.sort,
      applied_at: time(connection.applied_at),
      invited_at: time(connection.invited_at),
      agreed_at: time(connection.agreed_at),
      accepted_at: time(connection.accepted_at),
      connected_at: time(connection.connected_at),
    };
  }

  // `sort` is passed on in the rows but not applied here; the order is that of the object's keys.
  const entries = (place: Place, wanted: (connection: Connection) => boolean) =>
    Object.entries(place.studio.connections)
      .filter(([, connection]) => wanted(connection))
      .map(([userId, connection]) => entry(place, userId, connection));

  const applicants = (place: Place) => entries(place, isApplicant);
  // The exact opposite of `applicants`, so each connection is in one of the two lists. An invited
  // student who hasn't answered is here, and so is an applicant once linked.
  const connecting = (place: Place) => entries(place, (connection) => !isApplicant(connection));
  // Students still connecting are included with `on_stage` 0; only a linked one gets 1.
  const stageEntries = (place: Place) =>
    connecting(place).map((row) => ({
      ...row,
      role_name: '学员',
      user_type: 0,
      on_stage: row.connect_state === ConnectStates.linked ? 1 : 0,
    }));

  return { applicants, connecting, stageEntries, entry, nameOf };
}

export type ConnectionLists = ReturnType<typeof createConnectionLists>;
