// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { useMulTeachersModule, usePublicClassStore } from '../../store';
import { LIVE, openLive } from '../../testing/open-live';
import { roomService } from './room-service';

test('a live in which nothing was shown yet has no whiteboard in use, and no documents', async () => {
  // Both requests are answered with null, not with an empty record or list; the store must still
  // end up with false and an empty array.
  openLive({
    answers: { [`${LIVE}whiteboard/using_whiteboard`]: () => null, [`${LIVE}coursewares/list`]: () => null },
  });
  await Promise.all([roomService.getUsingWhiteboard(), roomService.getCourseware()]);
  expect(useMulTeachersModule().whiteboardActive).toBe(false);
  expect(usePublicClassStore().coursewareListUsing).toEqual([]);
});

test('whoever has no name is called by his id', async () => {
  openLive({
    answers: {
      [`${LIVE}online_teacher_list`]: () => [{ user_id: 'u_1' }, { user_id: 'u_2', user_name: 'Li' }],
    },
  });
  // The first teacher comes without `user_name`, so `u_1` stands in for it; the second keeps `Li`,
  // and the order of the list stays.
  await roomService.refreshOnlineUsers();
  expect(useMulTeachersModule().onlineUsers.map(({ user_name }) => user_name)).toEqual(['u_1', 'Li']);
});
