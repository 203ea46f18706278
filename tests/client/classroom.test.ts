/*
 * Opens a class for three roles on one platform and reads from its journal who has entered. The
 * student's client is then killed and a new one joins the same platform.
 */
import { expect, test, vi } from 'vitest';
import { openClassroom } from '../support/classroom';

test('a class opens with a client for each role, and somebody who was gone comes back to it', async () => {
  const classroom = await openClassroom('--members=teacher,assistant,student');
  const entries = async () => {
    const journal: { path: string; person: string }[] = await classroom.hook('journal');
    const entered = journal.filter(({ path }) => path === 'base/qv.big_class.initialize');
    return entered.map(({ person }) => person);
  };
  const entriesOf = async (person: string) => (await entries()).filter((one) => one === person).length;
  try {
    // Whoever enters asks once more after he has joined the group.
    await vi.waitFor(async () =>
      expect([...new Set(await entries())].sort()).toEqual(['un_a1', 'un_s1', 'un_t1']),
    );
    await classroom.kill('student');
    // One person can have several entries, so the return is proved by a count higher than before,
    // not by a fixed number.
    const before = await entriesOf('un_s1');
    const again = await openClassroom('--members=student', `--platform=${classroom.platform}`);
    await vi.waitFor(async () => expect(await entriesOf('un_s1')).toBeGreaterThan(before));
    await again.end();
  } finally {
    await classroom.end();
  }
}, 120_000);
