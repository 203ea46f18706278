import { useIntervalFn } from '@vueuse/core';
import { computed, ref, shallowRef, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useLoad } from '@foundation/ui';
import { usePublicClass } from '../../page';
import { numberIn } from '../../received';
import { ownLive } from '../../services/api';
import type { MaterialKind } from '../../services/uploads/material-kinds';
import { materialOf, readNotice, type Material } from '../../services/uploads/materials';
import { listedMaterials } from '../../services/uploads/registration';

const TRANSCODING_WATCH_MS = 4000;

/** Newest first. The server lists sound the other way round, and the sizes of files in KB. */
function materialsOf(kind: MaterialKind, list: Awaited<ReturnType<typeof listedMaterials>>): Material[] {
  const records =
    kind === 'file'
      ? list.map((record) => ({ ...record, file_size: numberIn(record, 'file_size') / 1024 }))
      : list;
  const materials = records.flatMap((record) => materialOf(kind, record) ?? []);
  return kind === 'audio' ? materials.reverse() : materials;
}

/** One kind of the live's materials, in step with what this and other teachers add and delete. */
export function useMaterialList(kind: MaterialKind) {
  const { quorvoTim, materials: uploads } = usePublicClass().services;
  const rows = shallowRef<readonly Material[]>([]);
  const isKnown = ref(false);
  const { isLoading, failure, load } = useLoad(
    () => listedMaterials(kind, ownLive().alive_id),
    (list) => {
      rows.value = materialsOf(kind, list);
      isKnown.value = true;
    },
  );
  void load();

  /** An answer on its way may be older than the change. */
  const change = (next: readonly Material[]) => {
    rows.value = next;
    if (isLoading.value) void load();
  };
  function add(material: Material): void {
    const isListed = rows.value.some(({ id }) => id === material.id);
    if (material.kind === kind && !isListed) change([material, ...rows.value]);
  }
  const drop = (id: string) => change(rows.value.filter((row) => row.id !== id));

  endWithScope(
    uploads.on('added', add),
    quorvoTim.on('libraryChanged', (record) => {
      const notice = readNotice(record);
      if (notice?.action === 'upload') add(notice.material);
      else if (notice?.material.kind === kind) drop(notice.material.id);
    }),
    // Other teachers' changes during the break were missed.
    quorvoTim.on('txIm-enter-room', () => void load()),
  );

  const watching = useIntervalFn(() => void (isLoading.value || load()), TRANSCODING_WATCH_MS, {
    immediate: false,
  });
  const isTranscoding = computed(() => rows.value.some(({ state }) => state === 'transcoding'));
  watch(isTranscoding, (isSo) => (isSo ? watching.resume() : watching.pause()));

  return { rows, isKnown, isLoading, failure, load, drop };
}
