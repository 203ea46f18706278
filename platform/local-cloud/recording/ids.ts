import type { Lesson } from '../world/model';

/** Ids derived from the class's room id; clients parse them as integers. */
export const recordingRoomId = ({ room_id }: Pick<Lesson, 'room_id'>) => `8${room_id}`;
export const channelId = ({ room_id }: Pick<Lesson, 'room_id'>) => `9${room_id}`;
