import { onMounted, onScopeDispose, watch, type Ref } from 'vue';
import type { ToolKind } from '@classroom/constants';
import { usePersonalInfoModule, useRootStore } from '@classroom/store';
import { windowsAbove } from '@foundation/ui';
import { zIndexOf } from '@foundation/ui/layers';
import { useClassroom } from '../page';
import { BAR_SPACE_PX } from './bar-space';
import type { Margins } from './dragger';
import { ToolDragger } from './tool-dragger';
import { toolPositions } from './tool-positions';

/** Area in which tool windows stand. */
const ROOM_BODY = '#live-body';
/** The teaching side keeps its bars free. */
const MARGINS: Record<'staff' | 'student', Margins> = {
  staff: { top: 5, left: BAR_SPACE_PX, right: BAR_SPACE_PX, bottom: 5 },
  student: { top: 5, left: 5, right: 5, bottom: 5 },
};

interface ToolWindowOptions {
  /** Selector within the window; the whole window by default. */
  handle?: string;
  isRememberLocation?: boolean;
  margins?: Margins;
  /** Tools with a kind stand at the same place for all teachers. */
  toolKind?: ToolKind;
  /** The tool waits for this user's answer: no other window stands above it. */
  asks?: () => boolean;
}

/** Makes an element a floating window of the class. */
export function useToolWindow(element: Ref<HTMLElement | null>, options: ToolWindowOptions = {}) {
  const { services } = useClassroom();
  const { toolKind, margins, handle, isRememberLocation = false, asks } = options;
  const root = useRootStore();
  const self = usePersonalInfoModule();
  let dragger: ToolDragger | undefined;

  /** A newcomer's tour and the device test cover the room, while the time to answer runs. */
  const isRoomCovered = () => root.isShowDeviceTest || (self.getGuidanceShow && !self.getGuidanceStatus);
  const raisedTo = () => (asks?.() && isRoomCovered() ? zIndexOf('global') : undefined);
  watch(raisedTo, () => dragger?.fixZIndex());
  watch(windowsAbove, () => dragger?.giveWay(), { flush: 'post' });

  onMounted(() => {
    if (!element.value) return;
    dragger = new ToolDragger(element.value, {
      containment: ROOM_BODY,
      boundingRectMargin: margins ?? MARGINS[services.user.isStaff() ? 'staff' : 'student'],
      handle,
      isRememberLocation,
      asks,
      raisedTo,
    });
    if (toolKind) toolPositions(services).add(toolKind, dragger);
  });
  onScopeDispose(() => {
    if (!dragger) return;
    if (toolKind) toolPositions(services).remove(toolKind, dragger);
    dragger.destroy();
  });

  return {
    bringToFront: () => dragger?.fixZIndex(),
    isRaised: () => raisedTo() !== undefined,
    /** For tools that are closed for good: the next opening starts at the usual place. */
    forgetPlace: () => dragger?.removePositionStorage(),
  };
}
