import { expect, test, vi } from 'vitest';
import { openClassroom } from '../support/classroom';

test('a class opens with a client for each role, and somebody who was gone comes back to it', async () => {
  const classroom = await openClassroom('--members=teacher,assistant,student');
  const entries = async () => {
    const journal: { path: string; person: string }[] = await classroom.hook('journal');
    const entered = journal.filter(({ path }) => path === 'base/qv.big_class.initialize');
    return entered.map(({ person }) => person).sort();
  };
  try {
    await vi.waitFor(async () => expect(await entries()).toEqual(['un_a1', 'un_s1', 'un_t1']));
    await classroom.kill('student');
    const again = await openClassroom('--members=student', `--platform=${classroom.platform}`);
    await vi.waitFor(async () => expect(await entries()).toEqual(['un_a1', 'un_s1', 'un_s1', 'un_t1']));
    await again.end();
  } finally {
    await classroom.end();
  }
}, 120_000);
