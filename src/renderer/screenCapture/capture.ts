/*
 * Runs one overlay window of a screenshot. The main process sends a picture, which is drawn on the
 * canvas, and the overlay then reports that it is ready. The chosen region is cut out and either
 * sent back as a data URL or downloaded as a file. A missing picture or an error leads to a
 * notice, a report and a delayed close.
 */
import { nextTick, onScopeDispose, ref, useTemplateRef } from 'vue';
import type { ScreenPicture } from '@common/channels';
import type { Bounds } from '@common/geometry';
import { BridgeBase } from '@foundation/bridge';
import { bigClassKpiReport } from '@foundation/reports';
import { toast, useWindowEvent } from '@foundation/ui';
import { cutOut, drawStill } from './still';
import { captureText } from './texts';

/**
 * Each close delay is longer than its notice, so the words can be read before the window goes.
 */
const TIMEOUT_NOTICE_MS = 2000;
const TIMEOUT_CLOSE_MS = 2500;
const FAILURE_NOTICE_MS = 1000;
const FAILURE_CLOSE_MS = 2000;

/** One display's part in a screenshot: its still picture, and what becomes of the chosen region. */
export function useCapture() {
  const ipc = new BridgeBase();
  const canvas = useTemplateRef<HTMLCanvasElement>('still');
  const isShown = ref(false);
  let hasTarget = true;

  const close = () => ipc.send('close', { name: 'screenCapture', type: 'hide' });

  function giveUp(words: string, noticeMs: number, closeMs: number, report: Record<string, unknown>): void {
    bigClassKpiReport(report, { kpi_key: 'captureModel' });
    toast.warning(words, { duration: noticeMs });
    setTimeout(close, closeMs);
  }

  async function begin(target: boolean, picture?: ScreenPicture): Promise<void> {
    hasTarget = target;
    try {
      if (picture) {
        // The canvas must be mounted before `isShown` turns true; without it this throws and ends
        // in the failure notice.
        await drawStill(canvas.value!, picture);
        isShown.value = true;
      } else {
        giveUp(captureText('timeout'), TIMEOUT_NOTICE_MS, TIMEOUT_CLOSE_MS, { api_msg: '截图超时' });
      }
    } catch (error) {
      const report = { api_msg: '获取屏幕失败', report_content: String(error) };
      giveUp(captureText('failed'), FAILURE_NOTICE_MS, FAILURE_CLOSE_MS, report);
    }
    // Lets Vue render the new state before readiness is announced. This point is reached after a
    // timeout or failure too.
    await nextTick();
    ipc.send('captureReady');
  }

  function save(picture: HTMLCanvasElement): void {
    picture.toBlob((file) => {
      const link = document.createElement('a');
      link.href = URL.createObjectURL(file!);
      link.download = `Capture-${Date.now()}.png`;
      // The overlays go when it has been saved.
      link.click();
    });
  }

  function finish(region: Bounds): void {
    const picture = cutOut(canvas.value!, region);
    // Without a target the picture becomes a download, and no close is sent from here.
    if (!hasTarget) return save(picture);
    ipc.send('getCaptureData', picture.toDataURL('image/png'));
    close();
  }

  onScopeDispose(ipc.registerIpcEvent('showCapture', begin));
  useWindowEvent('keydown', ({ key }) => key === 'Escape' && close());
  /** Keys go to the window with the focus, which may be on another display. */
  function takeFocus(): void {
    if (!document.hasFocus()) ipc.send('captureEntered');
  }

  return { isShown, finish, close, takeFocus };
}
