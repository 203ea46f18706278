import { inBackground } from '../in-background';
import type { BrowserWindow } from './window';

/** Children are minimised, restored and closed with their parent, where the system does not see to it. */
export function keepWithParent(parent: BrowserWindow, windows: ReadonlyMap<number, BrowserWindow>): void {
  const minimized = new Set<BrowserWindow>();
  const children = () => [...windows.values()].filter((window) => window.parent === parent);

  parent.on('minimize', () => {
    for (const child of children().filter((one) => one.isVisible() && !one.isHeldBySystem)) {
      minimized.add(child);
      inBackground(child.minimize());
    }
  });
  parent.on('restore', () => {
    for (const child of minimized) inBackground(child.restore());
    minimized.clear();
  });
  // Set the parent again: systems drop the relation when the parent is hidden.
  parent.on('show', () => {
    for (const child of children()) inBackground(child.setParent(parent));
  });
  parent.on('closed', () => {
    for (const child of children()) inBackground(child.destroy());
  });
}
