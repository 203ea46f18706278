import type { Lesson } from '../world/model';

/** Where a class is recorded; all of them whole numbers, as the room's own id is. */
export const recordingRoomId = ({ room_id }: Pick<Lesson, 'room_id'>) => `8${room_id}`;
export const channelId = ({ room_id }: Pick<Lesson, 'room_id'>) => `9${room_id}`;
