import { useIntervalFn, watchDebounced } from '@vueuse/core';
import { ref, shallowRef } from 'vue';
import { useLoad } from '@foundation/ui';
import { CONNECTIONS_POLL_MS, SEARCH_PAUSE_MS } from '../../constants/times';
import { usePublicClass } from '../../page';
import type { Person } from '../../services/contract';

interface StudentRecord {
  user_id?: unknown;
  nickname?: unknown;
  avatar?: unknown;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

function studentsOf(list: unknown): Person[] {
  const records = Array.isArray(list) ? (list as (StudentRecord | null)[]) : [];
  return records.flatMap((record) => {
    const id = textOf(record?.user_id);
    return id ? { id, name: textOf(record?.nickname) || id, avatar: textOf(record?.avatar) } : [];
  });
}

/** Who watches the live now, or those among them whose name holds the searched text. */
export function useOnlineStudents() {
  const { room } = usePublicClass().services;
  const search = ref('');
  /** What the shown list was searched for. */
  const found = ref('');
  const students = shallowRef<Person[]>([]);
  const total = ref(0);
  const isLoaded = ref(false);

  async function ask() {
    const text = search.value.trim();
    const answer = await (text ? room.searchOnlineStudentList(text) : room.getOnlineStudentList());
    return { text, ...answer };
  }
  const { failure, isLoading, load } = useLoad(ask, (answer) => {
    students.value = studentsOf(answer.list);
    total.value = Number(answer.total) || students.value.length;
    found.value = answer.text;
    isLoaded.value = true;
  });

  void load();
  useIntervalFn(() => void load(), CONNECTIONS_POLL_MS);
  watchDebounced(search, () => void load(), { debounce: SEARCH_PAUSE_MS });
  return { search, found, students, total, isLoaded, isLoading, failure, load };
}
