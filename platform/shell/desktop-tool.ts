import type { Size } from '@common/geometry';

/**
 * A system's means for the browser's windows beyond the browser's own. Without such a tool
 * frames stay, hidden windows are minimised ones and nothing is always on top.
 */
export interface DesktopTool {
  /**
   * The window that the browser opens next with this text in its title. It is caught before anybody
   * sees it and stays hidden until `show`.
   */
  catchWindow(title: string, opened: Promise<unknown>): Promise<ToolWindow | undefined>;
  close(): void;
}

export interface ToolWindow {
  /** A window manager keeps windows on top, and children with their parent. */
  readonly isManaged: boolean;
  hide(): Promise<void>;
  /** `quiet`: without taking the focus. */
  show(quiet: boolean): Promise<void>;
  removeFrame(): Promise<void>;
  /** Seen where the page has not painted yet; 0xrrggbb. */
  setBackground(color: number): void;
  setOnTop(flag: boolean): Promise<void>;
  /** The frame that the system puts around the window: left, right, top, bottom, in the display's own pixels. */
  frameExtents(): Promise<[number, number, number, number]>;
  /** Keeps the window above its parent, minimised and restored with it. */
  setParent(parent: ToolWindow | undefined): Promise<void>;
  /** In the display's own pixels; null frees the window. */
  setSizeLimits(limits: { least: Size; most: Size } | null): Promise<void>;
  /** Covers its display, has no taskbar entry and stands on all workspaces. */
  makeOverlay(): Promise<void>;
}
