/*
 * Opens, places and closes the preview window on request of the live's page, and reports when it
 * has closed. A request is first turned into an address, then the window is opened and placed, the
 * login cookie set, and only then is the page told what to load. While a preview exists, a further
 * request just shows it again.
 */
import type { MessagesToMain } from '@common/channels';
import { shopOrigin } from '@common/environment';
import { displayAround, keepOnScreen } from '@common/geometry';
import type { ShellWindow } from '@platform/shell/contract';
import type { ChannelPart } from '../channel-part';
import type { Client } from '../client';
import { postReport } from '../network/report-poster';

type PreviewRequest = MessagesToMain['public-create-h5'][0];

/** Becomes a host's name. */
const APP_ID = /^[\w-]+$/;
/** The preview covers the live window's right part but for its edge. */
const FROM_RIGHT = 480;
const FROM_TOP = 20;

/** The live as a student sees it on a phone, in a window beside the teacher's own. */
export function h5PreviewChannels(client: Client): ChannelPart {
  const { shell, windows, store, config, print, follow } = client;

  function addressOf({ appId, aliveId, source }: PreviewRequest): URL {
    if (!APP_ID.test(appId)) throw new Error('The shop has no id that a host can carry');
    const origin = shopOrigin(config.read(['environment', 'platform']), appId);
    // Encoding keeps the id within one path segment: "l_1/../2" becomes "l_1%2F..%2F2" and cannot
    // climb to another page.
    const address = new URL(`/v2/course/alive/${encodeURIComponent(aliveId)}`, origin);
    address.search = String(
      new URLSearchParams({
        app_id: appId,
        alive_mode: '0',
        pro_id: '',
        type: '2',
        lang: store.getSingleData('language') || 'zh',
        source,
      }),
    );
    return address;
  }

  async function open(room: ShellWindow, request: PreviewRequest): Promise<void> {
    // Comes before the window, so a refused shop id throws without leaving an empty preview open.
    const address = addressOf(request);
    const preview = await windows.open('h5Preview');
    if (!preview) return;
    // The live may have been closed while the preview was opening; the preview would then be left
    // without its room.
    if (room.isDestroyed()) return await preview.destroy();
    preview.on('frame-loaded', (loaded) => preview.send('h5-preview-loaded', loaded));
    const { x, y, width } = room.getBounds();
    // For a live at x 300 that is 1000 wide, the preview starts at 300 + 1000 - 480 = 820.
    const placed = { ...preview.getBounds(), x: x + width - FROM_RIGHT, y: y + FROM_TOP };
    // The display is looked up by the wanted place, so the preview lands on the live's screen and
    // not on the one where it was created.
    const { workArea } = displayAround(shell.displays(), placed) ?? shell.primaryDisplay();
    follow(preview.setBounds(keepOnScreen(placed, workArea)));
    try {
      // Awaited before the address is sent, so that the first request can already carry the
      // cookie. If it fails, the preview still opens.
      await shell.setFrameCookie(address.origin, 'ko_token', request.token);
    } catch {
      // The reason could hold the token.
      print('error', '设置学员端登录态失败');
    }
    const isMac = process.platform === 'darwin';
    preview.send('load-h5-preview', { url: address.href, aliveId: request.aliveId, isMac });
    await preview.show();
  }

  async function reportClosed(): Promise<void> {
    await postReport(client, 'h5Preview', {
      kpi_key: 'close_preview',
      kpi_topic: 'startLive:h5Preview',
      trace_id: store.getSingleData('liveStreamFlag'),
    });
  }

  // Listens to the window rather than to 'close-h5Preview', so closing it in another way is
  // reported as well.
  windows.on('closed', (page) => {
    if (page === 'h5Preview') follow(reportClosed());
  });

  return {
    messages: {
      /** An open preview stays with its live, whichever is asked for. */
      'public-create-h5': (room, request) => windows.get('h5Preview')?.show() ?? open(room, request),
      'top-h5Preview': (preview, flag) => preview.setAlwaysOnTop(flag, 'screen'),
      'close-h5Preview': (preview) => preview.close(),
    },
  };
}
