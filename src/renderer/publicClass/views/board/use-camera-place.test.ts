// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { StreamKinds } from '@common/live-picture';
import { useMulTeachersModule, useStatusBarModule } from '../../store';
import { openLive, OWN_ID, teacher } from '../../testing/open-live';
import { useCameraPlace } from './use-camera-place';

const own = teacher(OWN_ID);
/**
 * The camera takes the last quarter of the page both ways, 75% + 25% = 100%, and begins below the
 * page's top, hence 'end'.
 */
const CORNER = { left: '75%', top: '75%', width: '25%', height: '25%', alignItems: 'end' };

// Only the first row expects a place. The others take away one condition at a time: the overlap,
// the camera, the single face, or the presenter being this teacher.
test.each([
  ['in a corner', { presenter: OWN_ID, layout: 0, people: [own] }, CORNER],
  ['beside the page', { presenter: OWN_ID, layout: 4, people: [own] }, undefined],
  ['camera off', { presenter: OWN_ID, layout: 0, people: [{ ...own, camera_on: 0 }] }, undefined],
  ['in a row of faces', { presenter: OWN_ID, layout: 0, people: [own, teacher('u_student')] }, undefined],
  [
    'beside a student who only speaks',
    { presenter: OWN_ID, layout: 0, people: [own, teacher('u_student', { camera_on: 0 })] },
    undefined,
  ],
  ['in a colleague’s layout', { presenter: 'u_other', layout: 0, people: [own] }, undefined],
])('viewers see the presenter %s', (_where, { presenter, layout, people }, expected) => {
  const { place } = openLive().enter(() => ({ place: useCameraPlace() }));
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  Object.assign(bar, { shared: 'board', positionTemplate: layout });
  bar.updateMixinPosition();
  // The board takes part as a user of its own kind, next to the people of the row.
  teachers.setOnlineUsers([...people, teacher('board', { user_type: StreamKinds.board })]);
  // This decides whose picture it is: the last row names a colleague, so his layout is no concern
  // of this teacher.
  teachers.setUsingWhiteboard({ active: 1, activePage: 1, activeUserId: presenter, activeUserName: 'Li' });
  expect(place.value).toEqual(expected);
});
