// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ref } from 'vue';
import { enterView, setPageStage } from '../../testing/page-stage';
import type { ListedFile } from '../records';
import type { UploadRecord } from '../upload-records';
import { useFileList } from './use-file-list';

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
  expect(shown()).toBe(after);
});
