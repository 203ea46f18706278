import { parseArgs } from 'node:util';
import { ask, GROUP_OPTIONS, logIn, openGroup } from './group.mjs';
import { main } from './tools.mjs';

/**
 * `npm run classroom`: starts a local platform and a client for each member, logs them in and opens the
 * classroom. Arguments: see the README.
 */

const PHONES = { teacher: 13800000001, assistant: 13800000003, student: 13800000011 };
/** Phone numbers of the large class's further students. */
const LATER_STUDENTS = { from: 9, phone: 13800000109 };

function readArguments() {
  const { values } = parseArgs({
    options: {
      ...GROUP_OPTIONS,
      lesson: { type: 'string', default: '1001' },
      members: { type: 'string', default: 'teacher,assistant,student' },
    },
  });
  const members = values.members.split(',');
  const unknown = members.find((name) => !/^(teacher|assistant|student\d*)$/.test(name));
  if (unknown !== undefined) {
    throw new Error(
      `--members=${values.members}: "${unknown}" is none of teacher, assistant, student, student2 …`,
    );
  }
  return { ...values, members };
}

function phoneOf(member) {
  const [, role, number = ''] = /^(\D+)(\d*)$/.exec(member);
  const index = Number(number || 1);
  const { from, phone } = LATER_STUDENTS;
  return index < from ? PHONES[role] + index - 1 : phone + index - from;
}

/** Settings as the entrance stores them after a login and the choice of a lesson. */
async function settingsOf(platform, member, lessonId) {
  const login = await logIn(platform, phoneOf(member));
  const filter = { role_state: '2', lesson_state: '0', page: '1', pagesize: '999', token: login.token };
  const { list } = await ask(platform, 'course/qv.big_class.lesson.user.list', filter);
  const role = { t: 0, s: 1, a: 2 }[member[0]];
  const lesson = list.find((record) => record.id === lessonId && record.role === role);
  if (!lesson) throw new Error(`There is no ${member} in lesson ${lessonId}`);
  return { ...login, role, bigClass: JSON.stringify({ ...lesson, roles: [role] }) };
}

await main(async () => {
  const { lesson, members, ...given } = readArguments();
  await openGroup('classroom', given, ({ platform, openClient }) =>
    members.map(async (member, index) =>
      openClient(member, index, await settingsOf(platform, member, lesson), 'bigClass'),
    ),
  );
});
