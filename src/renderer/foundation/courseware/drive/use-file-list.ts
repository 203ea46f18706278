import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue';
import { useLoad } from '../../ui';
import type { ListedFile, ListedFiles } from '../records';
import { isConverting, rowOfListed, rowOfUpload, type FileRow } from '../rows';
import type { UploadRecord } from '../upload-records';

const WATCH_MS = 3_000;

interface FilePlace {
  page: number;
  keyword: string;
}

interface FileListOptions {
  pageSize: Readonly<Ref<number>>;
  isBindPhone: () => boolean;
  ask(place: FilePlace): Promise<ListedFiles>;
  /** Unfinished ones come first and shift the pages. */
  uploads?: () => readonly UploadRecord[];
  /** Hears of each page that came. */
  onLoaded?: (files: readonly ListedFile[], keys: ReadonlySet<string>) => void;
}

/** One page of a list of courseware: unfinished uploads first, then the files that the platform knows. */
export function useFileList({ pageSize, isBindPhone, ask, uploads = () => [], onLoaded }: FileListOptions) {
  const currentPage = ref(1);
  /** The current search; changing the page resets it. */
  const keyword = ref('');
  const files = shallowRef<FileRow[]>([]);
  const fileTotal = ref(0);
  /** Only requests of the user show the loading overlay, not those of the timer. */
  const isWaiting = ref(false);
  /** Page and search that `files` belong to, and how many rows there were with the uploads. */
  const shown = shallowRef<FilePlace & { rowCount: number }>();

  const shownUploads = computed(() => uploads().filter(({ fileName }) => fileName.includes(keyword.value)));
  const total = computed(() => fileTotal.value + shownUploads.value.length);
  const pageUploads = computed(() => {
    const start = (currentPage.value - 1) * pageSize.value;
    return shownUploads.value.slice(start, start + pageSize.value);
  });
  const rows = computed(() => {
    const all = [...pageUploads.value.map((upload) => rowOfUpload(upload, isBindPhone())), ...files.value];
    // A new upload pushes the last row out. What the platform gives beyond a page stands on no other.
    return all.slice(0, Math.max(pageSize.value, shown.value?.rowCount ?? 0));
  });

  const { isLoading, failure, load } = useLoad(
    () => ask({ page: currentPage.value, keyword: keyword.value }),
    ({ list, total: count }) => {
      files.value = list.map((file) => rowOfListed(file, isBindPhone()));
      fileTotal.value = count || 0;
      const rowCount = pageUploads.value.length + list.length;
      shown.value = { page: currentPage.value, keyword: keyword.value, rowCount };
      onLoaded?.(list, new Set(files.value.map(({ fileKey }) => fileKey)));
    },
    () => {
      // Stale rows of another page must not pass for this one's.
      const { page, keyword: searched } = shown.value ?? {};
      if (page !== currentPage.value || searched !== keyword.value) files.value = [];
    },
  );

  /** Brings the shown page up to date. */
  async function update(): Promise<boolean> {
    if (!(await load())) return false;

    // The last rows of the last page may have been deleted.
    const last = Math.max(1, Math.ceil(total.value / pageSize.value));
    if (currentPage.value <= last) return true;
    currentPage.value = last;
    return update();
  }

  /** A list that the user asked for. */
  function open(place: Partial<FilePlace> = {}): Promise<boolean> {
    currentPage.value = place.page ?? currentPage.value;
    keyword.value = place.keyword ?? '';
    isWaiting.value = true;
    return update();
  }
  /** The row stays in sight, also when the search no longer finds its new name. */
  async function rename(key: string, fileName: string): Promise<void> {
    files.value = files.value.map((row) => (row.fileKey === key ? { ...row, fileName } : row));
    if (!keyword.value) await update();
  }
  /** What the server has deleted is gone, also when the list can't be loaded just then. */
  async function forget(deleted: readonly FileRow[]): Promise<void> {
    if (await update()) return;
    const keys = new Set(deleted.map(({ fileKey }) => fileKey));
    const left = files.value.filter(({ fileKey }) => !keys.has(fileKey));
    fileTotal.value -= files.value.length - left.length;
    files.value = left;
  }
  watch(isLoading, (isBusy) => (isWaiting.value &&= isBusy));

  const watching = setInterval(() => {
    if (rows.value.some(isConverting)) void update();
  }, WATCH_MS);
  onScopeDispose(() => clearInterval(watching));

  return {
    rows,
    total,
    currentPage,
    keyword,
    loading: computed(() => isWaiting.value && isLoading.value),
    failure,
    /** False until the first answer: an empty list is not shown as "no files" before. */
    isKnown: computed(() => shown.value !== undefined),
    open,
    update,
    rename,
    forget,
  };
}

export type FileList = ReturnType<typeof useFileList>;
