import type { CaptureSource } from '@common/channels';
import type { DisplayInfo } from '@common/geometry';
import type { BrowserWindow } from '../window/window';

/**
 * Screens and windows that a page can share. The list is needed synchronously, so its thumbnails are those of
 * the previous request.
 */
export class CaptureSources {
  private readonly pictures = new WeakMap<BrowserWindow, string>();

  list(displays: DisplayInfo[], windows: BrowserWindow[], otherWindows: string): CaptureSource[] {
    const screens = displays.map(({ id }, index) => ({
      id: `screen:${index}:0`,
      display_id: id,
      name: displays.length > 1 ? `屏幕 ${index + 1}` : '整个屏幕',
      type: 1 as const,
      thumbnail: '',
    }));
    const shown = windows.filter((window) => window.isVisible());
    const own = shown.map((window) => ({
      id: `window:${window.contentId}:0`,
      display_id: '',
      name: window.title,
      type: 0 as const,
      thumbnail: this.pictures.get(window) ?? '',
    }));
    for (const window of shown) void this.look(window);
    // Other programs' windows are chosen in the browser's own picker.
    const others = { id: 'window:0:0', display_id: '', name: otherWindows, type: 0 as const, thumbnail: '' };
    return [...screens, ...own, others];
  }

  /** Updates the thumbnail for the next list. */
  private async look(window: BrowserWindow): Promise<void> {
    const options = { format: 'jpeg', quality: 40, optimizeForSpeed: true };
    const picture = await window.session.send('Page.captureScreenshot', options).catch(() => undefined);
    if (picture) this.pictures.set(window, `data:image/jpeg;base64,${picture.data}`);
  }
}
