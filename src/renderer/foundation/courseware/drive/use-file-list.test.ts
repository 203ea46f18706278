// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ref } from 'vue';
import { enterView, setPageStage } from '../../testing/page-stage';
import type { ListedFile } from '../records';
import type { UploadRecord } from '../upload-records';
import { useFileList } from './use-file-list';

// The page size is 4 and three uploads come first. One listed file makes 3 + 1 = 4 rows, so u0
// pushes f1 out. Four listed files make 7 rows, more than a page; all 7 stay in sight, and u0
// costs only f4.
test.each([
  ['makes room for them', 1, 'u1 u2 u3 f1', 'u0 u1 u2 u3'],
  ['does not make room', 4, 'u1 u2 u3 f1 f2 f3 f4', 'u0 u1 u2 u3 f1 f2 f3'],
])('uploads stand before all that the platform gives, when it %s', async (_name, count, before, after) => {
  setPageStage();
  const uploads = ref([1, 2, 3].map((number) => ({ fileKey: `u${number}`, fileName: '' }) as UploadRecord));
  const list = Array.from({ length: count }, (_, index) => ({
    id: `f${index + 1}`,
    file_name: '',
    file_url: '',
  }));
  const { open, rows } = enterView(() =>
    useFileList({
      pageSize: ref(4),
      isBindPhone: () => true,
      uploads: () => uploads.value,
      ask: async () => ({ list: list as ListedFile[], total: 4 }),
    }),
  );
  const shown = () => rows.value.map(({ fileKey }) => fileKey).join(' ');
  await open();
  expect(shown()).toBe(before);
  // Until the next answer a new upload takes the last one's place.
  uploads.value.unshift({ fileKey: 'u0', fileName: '' } as UploadRecord);
  // Nothing is asked again here: the rows are computed from the uploads, so the change shows at
  // once.
  expect(shown()).toBe(after);
});

test('a renamed file stays in sight, also when the search no longer finds its new name', async () => {
  setPageStage();
  const names = new Map([['f', 'old.pdf']]);
  // Searches the current names, as the platform would, so a rename changes what the next request
  // finds.
  const found = (keyword: string) => [...names].filter(([, name]) => name.includes(keyword));
  const { open, rename, rows } = enterView(() =>
    useFileList({
      pageSize: ref(4),
      isBindPhone: () => true,
      async ask({ keyword }) {
        const list = found(keyword).map(([id, file_name]) => ({ id, file_name, file_url: '' }));
        return { list: list as ListedFile[], total: list.length };
      },
    }),
  );
  await open({ keyword: 'old' });
  names.set('f', 'new.pdf');
  // With a search active, the name is changed in the row alone. Loading again would ask for "old",
  // find nothing and empty the list.
  await rename('f', 'new.pdf');
  expect(rows.value.map(({ fileName }) => fileName)).toEqual(['new.pdf']);
});
