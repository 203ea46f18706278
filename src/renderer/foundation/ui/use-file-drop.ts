/*
 * Follows file drags over the whole window, keeps a flag for whether they are above the zone, and
 * hands the files over when they are dropped there.
 */
import { ref, type Ref } from 'vue';
import { useWindowEvent } from './window-event';

/** Files dragged from the desktop onto `zone`. */
export function useFileDrop(zone: Readonly<Ref<HTMLElement | null>>, take: (files: File[]) => void) {
  const isOver = ref(false);

  function onDragover(event: DragEvent): void {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    isOver.value = Boolean(zone.value?.contains(event.target as Node));
    event.dataTransfer.dropEffect = isOver.value ? 'copy' : 'none';
  }

  function onDragleave({ relatedTarget }: DragEvent): void {
    // With a `relatedTarget` the drag has only moved on to another element.
    if (!relatedTarget) isOver.value = false;
  }

  function onDrop(event: DragEvent): void {
    const files = [...(event.dataTransfer?.files ?? [])];
    // Outside the zone too, or the browser would open the file itself.
    if (files.length > 0) event.preventDefault();
    if (files.length > 0 && isOver.value) take(files);
    isOver.value = false;
  }

  useWindowEvent('dragover', onDragover);
  useWindowEvent('dragleave', onDragleave);
  useWindowEvent('drop', onDrop);
  return isOver;
}
