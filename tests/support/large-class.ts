import type { Page } from 'playwright-core';
import { BIG_CLASS_APP_ID } from '../../platform/local-cloud/app-ids';
import { memberId, roomOf } from '../../platform/local-cloud/world/open-room';
import { LARGE_CLASS } from '../../platform/local-cloud/world/seed/lessons';
import type { AvMember } from './av-member';
import { AvRoomPages } from './av-room';
import { openClassroom, passWelcome, type Classroom } from './classroom';
import { timePicture } from './page-times';
import { inTime, until } from './until';

/** As clients send it from the podium. */
const PODIUM_VIDEO = { videoResolution: 2, videoFps: 15, videoBitrate: 100 };
/** All that the browser draws here costs processor time that a graphics card would save. */
const WINDOW = { width: 1120, height: 630 };

declare const member: AvMember;

export interface LargeClass {
  classroom: Classroom;
  teacher: Page;
  student: Page;
  /** Selector of the student's tile, in every member's room. */
  studentTile: string;
  studentName: string;
  close(): Promise<void>;
}

/**
 * A large class that has begun, teacher and student in clients of their own. Further pictures come from pages that
 * share the machine with them.
 */
export async function openLargeClass(furtherPictures: number): Promise<LargeClass> {
  const rooms = await AvRoomPages.start([], { demoData: true });
  const { origin, services } = rooms.platform.cloud;
  const { data } = services.world;
  const lesson = data.lessons[LARGE_CLASS]!;
  const { members } = roomOf(lesson, data.people);
  const studentId = memberId(lesson, 'un_s1', 1);
  const students = Object.values(members).filter(({ role, is_online }) => role === 1 && is_online);
  const others = students.slice(0, furtherPictures);
  for (const member of students) member.on_platform = 0;
  for (const member of [...others, members[studentId]!]) {
    Object.assign(member, { on_platform: 1, is_forbid_camera: 0 });
  }

  let classroom: Classroom | undefined;
  const close = async () => {
    await classroom?.end();
    await rooms.close();
  };
  try {
    classroom = await openClassroom(
      ...[`--platform=${origin}`, `--lesson=${LARGE_CLASS}`, '--members=teacher,student', '--test-screen'],
    );
    for (const { user_id } of others) {
      const page = await inTime(`${user_id} is in the room`, rooms.enter(Number(lesson.room_id), user_id));
      await page.evaluate((size) => member.engine.setVideoEncoderParam(size), PODIUM_VIDEO);
    }
    const [teacher, student] = await Promise.all([
      classroom.page('teacher', 'bigClass'),
      classroom.page('student', 'bigClass'),
    ]);
    await Promise.all([teacher, student].map((page) => page.setViewportSize(WINDOW)));
    // A class can't begin before its messages come and go.
    await until(() => services.messenger.onlineUsers(BIG_CLASS_APP_ID, lesson.room_id).length === 2);
    await Promise.all([passWelcome(teacher), passWelcome(student)]);
    await teacher.getByRole('button', { name: '上课' }).dispatchEvent('click');
    await teacher.getByRole('button', { name: '确定' }).dispatchEvent('click');
    await teacher.getByRole('button', { name: '下课' }).waitFor();
    const studentTile = `.video-drag-${studentId}`;
    await timePicture(teacher, studentTile);
    return { classroom, teacher, student, studentTile, studentName: members[studentId]!.user_name, close };
  } catch (error) {
    await close();
    throw error;
  }
}
