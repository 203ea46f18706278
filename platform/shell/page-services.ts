/*
 * Holds the registered shortcuts and the running power-save blockers, and after a change sends the
 * full current state to each window in the shared map. `tell` serves a single window and can carry
 * prepared answers. `pressed` is the way back: it runs the action stored for a shortcut.
 */
import type { BrowserWindow } from './window/window';
import { SERVICES_TO_PAGE, type ServiceSettings } from './wire';

/** Global shortcuts and power-save blockers. A browser offers main neither, so all pages provide them. */
export class PageServices {
  private readonly shortcuts = new Map<string, () => void>();
  private readonly blockers = new Set<number>();
  private lastBlocker = 0;

  constructor(private readonly windows: ReadonlyMap<number, BrowserWindow>) {}

  registerShortcut(accelerator: string, action: () => void): void {
    this.shortcuts.set(accelerator, action);
    this.tellAll();
  }

  unregisterShortcuts(): void {
    this.shortcuts.clear();
    this.tellAll();
  }

  pressed(accelerator: string): void {
    this.shortcuts.get(accelerator)?.();
  }

  startPowerSaveBlocker(): number {
    // Ids count up from 1 and are not reused. After two starts and one stop, one id remains and
    // `awake` stays true.
    this.blockers.add(++this.lastBlocker);
    this.tellAll();
    return this.lastBlocker;
  }

  stopPowerSaveBlocker(id: number): void {
    if (this.blockers.delete(id)) this.tellAll();
  }

  tell({ session }: BrowserWindow, answers?: ServiceSettings['answers']): void {
    const services: ServiceSettings = {
      shortcuts: [...this.shortcuts.keys()],
      awake: this.blockers.size > 0,
      answers,
    };
    session.tell('Runtime.evaluate', { expression: `${SERVICES_TO_PAGE}?.(${JSON.stringify(services)})` });
  }

  private tellAll(): void {
    for (const window of this.windows.values()) this.tell(window);
  }
}
