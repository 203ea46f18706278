import type { PageReport, PageView } from '../wire';

/**
 * Polling interval for the window's position: browsers have no event for it. Needed only while the window has
 * the focus and the pointer is outside the page.
 */
const PLACE_CHECK_MS = 200;
/** Timeout for the first animation frame: a window that is not drawn never gets one. */
const FIRST_PICTURE_LIMIT_MS = 300;

function currentView(): PageView {
  return {
    title: document.title,
    x: screenX,
    y: screenY,
    outerWidth,
    outerHeight,
    innerWidth,
    innerHeight,
    visible: document.visibilityState === 'visible',
    focused: document.hasFocus(),
  };
}

/** Reports position, size, focus and visibility of the window to main. */
export function reportView(report: (report: PageReport) => void): void {
  let last = '';
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isPointerOutside = false;

  function check(): void {
    const view = currentView();
    clearTimeout(timer);
    if (view.focused && isPointerOutside) timer = setTimeout(check, PLACE_CHECK_MS);
    const text = JSON.stringify(view);
    if (text === last) return;
    last = text;
    report({ kind: 'view', view });
  }

  for (const name of ['focus', 'blur', 'resize']) addEventListener(name, check);
  document.addEventListener('visibilitychange', check);
  for (const name of ['mouseenter', 'mouseleave']) {
    document.addEventListener(name, () => {
      isPointerOutside = name === 'mouseleave';
      check();
    });
  }
  addEventListener('DOMContentLoaded', () => {
    check();
    let told = false;
    const painted = () => {
      if (!told) report({ kind: 'painted' });
      told = true;
    };
    requestAnimationFrame(() => setTimeout(painted));
    setTimeout(painted, FIRST_PICTURE_LIMIT_MS);
  });
}
