/*
 * Lets two pictures on stage swap places by dragging. The view sets `dragged` when a drag begins
 * and calls `drop` with the target's user id; the new order goes to the stage service, and nothing
 * is rearranged here.
 */
import { computed, ref } from 'vue';
import { usePublicClass } from '../../page';
import { useMulTeachersModule, useRoomModule } from '../../store';

/** Pictures change their places when one is dragged onto another. */
export function useOrder() {
  const { stage } = usePublicClass().services;
  const room = useRoomModule();
  const teachers = useMulTeachersModule();
  const dragged = ref<string>();
  const mayDrag = computed(
    () => teachers.getOnStageCount > 1 && teachers.onStage && (!room.isRoundTable || room.isHost),
  );

  function drop(target: string): void {
    const source = dragged.value;
    // Cleared before the checks, so a drop onto itself ends the drag too.
    dragged.value = undefined;
    if (!source || source === target) return;
    const swapped: Record<string, string> = { [source]: target, [target]: source };
    // With a, b, c on stage, dropping a onto c sends c, b, a.
    void stage.order(teachers.getOnStageUserIds.map((id) => swapped[id] ?? id));
  }

  return { dragged, mayDrag, drop };
}
