import { ImCustomMsgKinds as Kinds, type ToolKind } from '@classroom/constants';
import { useScreenShareModule } from '@classroom/store';
import { InStep, leaveTrace, untilAnswered } from '@foundation/http';
import { effectScope, watch } from 'vue';
import type { ServicesRoot } from '../services/services-root';
import type { DragPosition } from './dragger';
import type { ToolDragger } from './tool-dragger';

/** Positions of tools are told as parts of this area, which has another size at each client. */
const BOARD_CONTENT = '#content';

interface Place {
  /** Parts of the area's width and height: "0.25". */
  leftPercent: string;
  topPercent: string;
}

function areaSize() {
  const area = document.querySelector(BOARD_CONTENT)?.getBoundingClientRect();
  return { width: area?.width ?? 0, height: area?.height ?? 0 };
}

function move(dragger: ToolDragger, { leftPercent, topPercent }: Place): void {
  const { width, height } = areaSize();
  const left = Number(leftPercent) * width;
  const top = Number(topPercent) * height;
  // While the own screen is shared, the area has no size.
  if (width === 0 || height === 0 || !Number.isFinite(left + top)) return;
  dragger.setLeftTop(left, top);
  // The same part of a smaller area can be too near to its edge.
  dragger.settle();
}

/**
 * Teachers and assistants see a tool window where one of them has put it, also who enters later. Students'
 * windows take no part.
 */
export class ToolPositions {
  private readonly draggers = new Map<ToolKind, ToolDragger>();
  /** Windows that were moved while their stored place was being loaded: that is outdated then. */
  private readonly moved = new Set<ToolDragger>();
  /** The last place that was told of each tool, by whomever; only its own client stores it. */
  private readonly told = new Map<ToolKind, Place & { isOwn: boolean }>();
  private readonly storing = new InStep(() => this.store());

  constructor(private readonly services: Pick<ServicesRoot, 'quorvoMsg' | 'ToolService' | 'user'>) {
    const { quorvoMsg, user } = services;
    quorvoMsg.on(`getCustomMsg-${Kinds.TOOL_MOVE_MSG}`, ({ data }) => {
      this.told.set(data.toolType, { ...data, isOwn: false });
      const dragger = this.draggers.get(data.toolType);
      if (!dragger || !user.isStaff()) return;
      this.moved.add(dragger);
      move(dragger, data);
    });
    quorvoMsg.on(`sendCustomSuccess-${Kinds.TOOL_MOVE_MSG}`, ({ data }) => {
      this.told.set(data.toolType, { ...data, isOwn: true });
      void this.storing.update();
    });
    // A detached scope: it must outlive the tool window that was opened first.
    effectScope(true).run(() => this.followSharing());
  }

  private async store(): Promise<void> {
    for (const [kind, place] of this.told) {
      if (!place.isOwn) continue;
      const { topPercent, leftPercent } = place;
      await this.services.ToolService.setToolInfo(kind, JSON.stringify({ topPercent, leftPercent }));
      if (this.told.get(kind) === place) this.told.delete(kind);
    }
  }

  private followSharing(): void {
    const sharing = useScreenShareModule();
    watch(
      () => sharing.getIsSelfScreenSharing,
      (isSharing) => {
        if (isSharing) return;
        for (const [kind, dragger] of this.draggers) void this.restore(kind, dragger);
      },
      { flush: 'post' },
    );
  }

  /** Puts a window where it was last seen, and tells the others when it is moved. */
  add(kind: ToolKind, dragger: ToolDragger): void {
    if (!this.services.user.isStaff()) return;
    this.draggers.set(kind, dragger);
    dragger.on('dragEnd', (position) => {
      this.moved.add(dragger);
      this.tell(kind, position);
    });
    void this.restore(kind, dragger);
  }

  remove(kind: ToolKind, dragger: ToolDragger): void {
    this.moved.delete(dragger);
    if (this.draggers.get(kind) !== dragger) return;
    this.draggers.delete(kind);
    this.told.delete(kind);
  }

  private async restore(kind: ToolKind, dragger: ToolDragger): Promise<void> {
    const isOpen = () => this.draggers.get(kind) === dragger;
    this.moved.delete(dragger);
    try {
      const stored = await untilAnswered(() => this.services.ToolService.getToolInfo(), isOpen);
      if (!isOpen() || this.moved.has(dragger)) return;
      const place = JSON.parse(stored[kind] ?? '{}') as Partial<Place>;
      const { leftPercent, topPercent } = place;
      if (Number(leftPercent) > 0 && Number(topPercent) > 0) move(dragger, place as Place);
    } catch (error) {
      leaveTrace(error);
      // The window stays where it opened.
    }
  }

  private tell(toolType: ToolKind, { left, top }: DragPosition): void {
    const { width, height } = areaSize();
    if (width === 0 || height === 0) return;
    const [leftPercent, topPercent] = [(left / width).toFixed(2), (top / height).toFixed(2)];
    this.services.quorvoMsg.sentCustomMsg({
      type: Kinds.TOOL_MOVE_MSG,
      data: { toolType, leftPercent, topPercent },
    });
  }
}

let positions: ToolPositions | undefined;

/** One for the page: its windows share listeners and stored places. */
export const toolPositions = (services: ServicesRoot): ToolPositions =>
  (positions ??= new ToolPositions(services));
