/*
 * Keeps the list of students who watch the live fresh. One request function serves the first load,
 * the regular poll and the debounced search, and its answer fills the refs that are returned
 * together. The searched text travels with the answer, so `found` matches the shown list even
 * while the user types on.
 */
import { useIntervalFn, watchDebounced } from '@vueuse/core';
import { ref, shallowRef } from 'vue';
import { useLoad } from '@foundation/ui';
import { CONNECTIONS_POLL_MS, SEARCH_PAUSE_MS } from '../../constants/times';
import { asFields, textIn } from '../../received';
import { connectCommands } from '../../services/api';
import type { Person } from '../../services/contract';

function studentsOf(list: unknown): Person[] {
  const records = Array.isArray(list) ? list.map(asFields) : [];
  return records.flatMap((record) => {
    const id = textIn(record, 'user_id');
    // Entries without an id are dropped; a missing nickname gives way to the id.
    return id ? { id, name: textIn(record, 'nickname') || id, avatar: textIn(record, 'avatar') } : [];
  });
}

/** Students who are watching the live, or those of them whose name holds the searched text. */
export function useOnlineStudents() {
  const search = ref('');
  /** The search text of the shown list. */
  const found = ref('');
  const students = shallowRef<Person[]>([]);
  const total = ref(0);
  const isLoaded = ref(false);

  async function ask() {
    const text = search.value.trim();
    const answer = await (text
      ? connectCommands.searchOnlineStudentList(text)
      : connectCommands.getOnlineStudentList());
    return { text, ...answer };
  }
  const { failure, isLoading, load } = useLoad(ask, (answer) => {
    students.value = studentsOf(answer.list);
    // Without a usable total the readable entries are counted: three students and no total give 3.
    total.value = Number(answer.total) || students.value.length;
    found.value = answer.text;
    isLoaded.value = true;
  });

  void load();
  // A poll is skipped while a request is under way; a search doesn't wait for it.
  useIntervalFn(() => void (isLoading.value || load()), CONNECTIONS_POLL_MS);
  watchDebounced(search, () => void load(), { debounce: SEARCH_PAUSE_MS });
  return { search, found, students, total, isLoaded, isLoading, failure, load };
}
