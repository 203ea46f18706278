import { computed, onScopeDispose, ref, shallowRef, type Ref } from 'vue';
import {
  FileStates,
  rowOfListed,
  rowOfUpload,
  type DriveSummary,
  type FileRow,
  type ListedFiles,
} from '@foundation/courseware';
import { failureText } from '@foundation/http';
import { useRecovery } from '@foundation/ui';
import { latestOnly } from '@foundation/utilities';
import { useEntrance } from '../page';
import type { Uploads } from './use-uploads';

const WATCH_MS = 10_000;
/** Quick answers come without a flash of the overlay. */
const PATIENCE_MS = 200;
const OWN_CAPACITY_MB = 20_480;

interface Place {
  page: number;
  keyword: string;
}

/** One page of the drive: unfinished uploads first, then the files that the platform knows. */
export function useFileList(
  { uploads, countUnfinished, settle }: Pick<Uploads, 'uploads' | 'countUnfinished' | 'settle'>,
  pageSize: Readonly<Ref<number>>,
  isBindPhone: () => boolean,
) {
  const { ipc, services } = useEntrance();
  const { courseWareService } = services;

  const currentPage = ref(1);
  /** What was searched for; leafing through the pages ends a search. */
  const keyword = ref('');
  const files = shallowRef<FileRow[]>([]);
  const fileTotal = ref(0);
  const capacity = shallowRef<DriveSummary>({
    use_capacity: 0,
    available_capacity: OWN_CAPACITY_MB,
    own_capacity: OWN_CAPACITY_MB,
  });
  /** The user has been waiting for the list. */
  const loading = ref(false);
  const failure = ref('');
  /** What `files` are. */
  const shown = shallowRef<Place>();
  let patience: ReturnType<typeof setTimeout> | undefined;
  const begin = latestOnly();

  const shownUploads = computed(() => uploads.filter(({ fileName }) => fileName.includes(keyword.value)));
  const total = computed(() => fileTotal.value + shownUploads.value.length);
  const rows = computed(() => {
    const start = (currentPage.value - 1) * pageSize.value;
    const unfinished = shownUploads.value.slice(start, start + pageSize.value);
    const all = [...unfinished.map((upload) => rowOfUpload(upload, isBindPhone())), ...files.value];
    return all.slice(0, pageSize.value);
  });

  async function readCapacity(): Promise<void> {
    try {
      capacity.value = await courseWareService.getSummary();
    } catch (error) {
      ipc.consoleLog(error);
    }
  }

  function show({ list, total }: ListedFiles, place: Place): void {
    files.value = list.map((file) => rowOfListed(file, isBindPhone()));
    fileTotal.value = total;
    shown.value = place;
    failure.value = '';
    settle(new Set(files.value.map(({ fileKey }) => fileKey)));
  }

  function fail(error: unknown, { page, keyword }: Place): void {
    failure.value = failureText(error);
    // Rows of another page would look like those of this one.
    if (shown.value?.page !== page || shown.value.keyword !== keyword) files.value = [];
  }

  /** Brings the shown page up to date. */
  async function update(): Promise<void> {
    const isLatest = begin();
    const place: Place = { page: currentPage.value, keyword: keyword.value };
    const unfinished = countUnfinished(place.keyword);
    void readCapacity();
    try {
      const answer = await courseWareService.getPersonalUploadedFiles(
        place.keyword,
        unfinished,
        place.page,
        pageSize.value,
      );
      if (!isLatest()) return;
      show(answer, place);
    } catch (error) {
      if (!isLatest()) return;
      fail(error, place);
    }
    clearTimeout(patience);
    loading.value = false;

    // The last rows of the last page may have been deleted.
    const last = Math.max(1, Math.ceil(total.value / pageSize.value));
    if (failure.value || place.page <= last) return;
    currentPage.value = last;
    await update();
  }

  /** A list that the user asked for. */
  function open(place: Partial<Place> = {}): Promise<void> {
    currentPage.value = place.page ?? currentPage.value;
    keyword.value = place.keyword ?? '';
    clearTimeout(patience);
    patience = setTimeout(() => (loading.value = true), PATIENCE_MS);
    return update();
  }

  const watching = setInterval(() => {
    if (rows.value.some(({ state }) => state === FileStates.TRANSCODING)) void update();
  }, WATCH_MS);
  onScopeDispose(() => {
    clearInterval(watching);
    clearTimeout(patience);
  });
  useRecovery(() => failure.value !== '', update);

  return {
    rows,
    total,
    currentPage,
    keyword,
    capacity,
    loading,
    failure,
    /** An empty list is one only when the platform has said so. */
    isKnown: computed(() => shown.value !== undefined),
    open,
    update,
  };
}
