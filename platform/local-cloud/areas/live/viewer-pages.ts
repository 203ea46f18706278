import type { CloudServices, RawHandler } from '../../contract';
import { sendFile } from '../../http/file';
import { escapeMarkup, sendPage } from '../../http/page';
import { samplePath } from '../../samples';
import { find } from '../../world/find';

const STYLE = `body{background:#f4f6fa}header{position:relative;background:#000;aspect-ratio:16/9}video{width:100%;height:100%;display:block}
main{padding:16px}h1{font-size:17px;margin:0 0 4px}p{margin:0;color:#7a8499;font-size:13px}a{display:inline-block;margin-top:16px;color:#1a5ae0;font-size:13px}.state{position:absolute;left:12px;top:12px;padding:2px 10px;border-radius:10px;background:#0008;color:#fff;font-size:12px}`;
const STATES = ['未开始', '直播中', '已结束'];

/** What viewers of a live see in the preview, and its stream. */
export function viewerPages({ world, origin }: CloudServices): RawHandler {
  return async (request, response, { pathname }) => {
    const [, aliveId] = /^\/v2\/course\/alive\/(\w+)$/.exec(pathname) ?? [];
    const live = find(world.data.lives, aliveId);
    if (live) {
      const source = live.state === 1 ? `src="${origin()}/live/live_${live.room_id}.mp4"` : '';
      const video = `<video id="livePlayerInstance" ${source} poster="${live.cover}" controls autoplay muted playsinline></video>`;
      const text = `<h1>${escapeMarkup(live.title)}</h1><p>${escapeMarkup(live.class_title)}</p><a href="/local/help">看不到直播？</a>`;
      sendPage(
        response,
        live.title,
        `<header>${video}<span class="state">${STATES[live.state]}</span></header><main>${text}</main>`,
        STYLE,
      );
      return true;
    }

    const [, roomId] = /^\/live\/live_(\d+)\.(?:m3u8|mp4)$/.exec(pathname) ?? [];
    const isOnAir = Object.values(world.data.lives).some(
      (entry) => entry.room_id === roomId && entry.state === 1,
    );
    if (!isOnAir) return false;
    await sendFile(request, response, samplePath('lesson.mp4'), 'video/mp4');
    return true;
  };
}
