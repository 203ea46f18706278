import { PUBLIC_CLASS_APP_ID } from '../../app-ids';
import type { CloudRequest, CloudServices, FieldValue, Fields } from '../../contract';
import { isRecord } from '../../http/request';
import { find } from '../../world/find';
import type { Live, Person } from '../../world/model';
import { emptyStudio, type Studio } from '../../world/studio-model';
import { askingPerson } from '../support/people';
import { noRight, notThere } from '../support/refusals';

export interface Caller {
  live: Live;
  studio: Studio;
  person: Person;
  /** `user_id` of the asking teacher. */
  me: string;
  /** The command's own fields: some callers wrap them. */
  fields: Fields;
}

export const textOf = (value: FieldValue | undefined): string => (typeof value === 'string' ? value : '');
export const numberOf = (value: FieldValue | undefined, fallback = 0): number => {
  const number = textOf(value).trim() === '' ? NaN : Number(value);
  return Number.isFinite(number) ? number : fallback;
};

/** Identifies the calling teacher, and sends the platform's messages to the live's two groups. */
export function createStudios({ world, messenger }: CloudServices) {
  /** Some commands name a group only: chat the viewers' one, others the teachers'. */
  const byGroup = (groupId: string) =>
    Object.values(world.data.lives).find(({ room_id, group_id }) => [room_id, group_id].includes(groupId));

  function caller(request: CloudRequest, { aboutOthers = false } = {}): Caller {
    const person = askingPerson(world, request);
    const wrapped = [request.fields.buz_data, request.fields.bizData].find(isRecord);
    const fields = { ...request.fields, ...wrapped };
    const live =
      find(world.data.lives, textOf(fields.alive_id)) ??
      byGroup(textOf(fields.room_id ?? fields.roomId ?? fields.wy_roomid));
    if (!live) throw notThere('直播不存在', 'There is no such live');
    const isStranger =
      !aboutOthers && textOf(request.body.user_id) && request.body.user_id !== person.real_user_id;
    if (!live.lecturers.includes(person.unionid) || isStranger) {
      throw noRight('你不是本场直播的讲师', 'You do not teach in this live');
    }
    return { live, studio: (live.studio ??= emptyStudio()), person, me: person.real_user_id, fields };
  }

  const teacherOf = (userId: string) =>
    Object.values(world.data.people).find((person) => person.real_user_id === userId);

  return {
    caller,
    /** The teacher who decides at a round table. */
    hostOf: ({ is_round_table, lecturers }: Live): string =>
      (is_round_table && world.data.people[lecturers[0]!]?.real_user_id) || '',
    /** Lives in which the asking person teaches, for commands that name only a record of one of them. */
    own(request: CloudRequest): { live: Live; studio: Studio }[] {
      const unionid = request.unionid();
      return Object.values(world.data.lives).flatMap((live) =>
        live.studio && live.lecturers.includes(unionid) ? [{ live, studio: live.studio }] : [],
      );
    },
    teacherOf,
    /** Custom message to the teachers, as they send them to each other. */
    sync(live: Live, kind: string, data: unknown = {}): void {
      messenger.custom(PUBLIC_CLASS_APP_ID, live.room_id, {
        extension: 'sync-operation',
        description: kind,
        data: JSON.stringify(data),
      });
    },
    /** System record in the viewers' chat. */
    system(live: Live, action: string, fields: object = {}): void {
      const record = { system_type: 0, system_action: action, msg_tag: `s${world.nextId()}`, ...fields };
      messenger.text(PUBLIC_CLASS_APP_ID, live.group_id, JSON.stringify(record));
    },
    notice(live: Live, field: string): void {
      messenger.notice(PUBLIC_CLASS_APP_ID, live.group_id, field);
    },
    viewerJoined(live: Live, userId: string): void {
      messenger.joined(PUBLIC_CLASS_APP_ID, live.group_id, userId);
    },
    /** A chat record as a viewer's client would send it. */
    chat(live: Live, record: object): void {
      messenger.text(PUBLIC_CLASS_APP_ID, live.group_id, JSON.stringify(record));
    },
  };
}

export type Studios = ReturnType<typeof createStudios>;
