/*
 * Answers two kinds of paths: the page of a live, built from the present state of the world, and
 * the stream that its player asks for, which is a sample recording. The page's script fetches the
 * same page again every three seconds and takes only the discussion from it. The handler returns
 * true once it has answered, and false to leave the request to others.
 */
import type { CloudServices, RawHandler } from '../../contract';
import { sendFile } from '../../http/file';
import { escapeMarkup, sendPage } from '../../http/page';
import { samplePath } from '../../samples';
import { find } from '../../world/find';
import type { ChatRecord } from '../../world/studio-model';

const STYLE = `html{scrollbar-width:none}body{background:#f4f6fa}header{position:sticky;top:0;background:#000;aspect-ratio:16/9}video{width:100%;height:100%;display:block}
main{padding:16px}h1{font-size:17px;margin:0 0 4px}h2{font-size:14px;margin:24px 0 12px}p{margin:0;color:#7a8499;font-size:13px}
.state{position:absolute;left:12px;top:12px;padding:2px 10px;border-radius:10px;background:#0008;color:#fff;font-size:12px}
a{display:inline-block;margin-top:8px;color:#1a5ae0;font-size:13px}ul{margin:0;padding:0;list-style:none;display:grid;gap:12px}
li{display:grid;grid-template-columns:32px 1fr;column-gap:8px}li img{width:32px;height:32px;border-radius:50%;grid-row:span 2}
li small{color:#7a8499}li span{justify-self:start;padding:6px 10px;border-radius:2px 10px 10px;background:#fff;overflow-wrap:anywhere}ul:empty::after{content:'还没有人发言';color:#7a8499;font-size:13px}`;
/**
 * The position is the live's `state`: 1 gives the second label, and is also the state in which
 * there is a stream.
 */
const STATES = ['未开始', '直播中', '已结束'];

const TEXT = 0;
const MOST_MESSAGES = 30;
/** New messages come without disturbing the player. */
const SCRIPT = `setInterval(async () => {
  const page = await fetch(location.href).then((answer) => answer.text()).catch(() => '');
  const next = new DOMParser().parseFromString(page, 'text/html').querySelector('ul');
  const list = document.querySelector('ul');
  if (next && next.innerHTML !== list.innerHTML) list.replaceWith(next);
}, 3000)`;

/** The newest first, so that they stand below the picture. */
function discussion(chat: ChatRecord[]): string {
  // Filtering comes before the limit, so hidden messages and other kinds do not use up places.
  // With 45 texts to show, the last 30 remain.
  const shown = chat.filter(({ content_type, is_show }) => content_type === TEXT && is_show);
  // `slice` has made a copy, so reversing it leaves the order of the kept chat alone.
  const rows = shown.slice(-MOST_MESSAGES).reverse();
  // Names and messages are people's own words, so they are escaped before they become markup.
  const lines = rows.map(
    ({ wx_avatar, wx_nickname, org_msg_content }) =>
      `<li><img src="${escapeMarkup(wx_avatar)}" alt=""><small>${escapeMarkup(wx_nickname)}</small><span>${escapeMarkup(org_msg_content)}</span></li>`,
  );
  // The list is there even without messages, because the script looks for it and the style fills
  // it with a note when empty. The script stands outside the list and so outlives its replacement.
  return `<h2>讨论区</h2><ul>${lines.join('')}</ul><script>${SCRIPT}</script>`;
}

/** What viewers of a live see in the preview, and its stream. */
export function viewerPages({ world, origin }: CloudServices): RawHandler {
  return async (request, response, { pathname }) => {
    // Without a match the fallback `[]` leaves the id undefined instead of failing on the
    // destructuring.
    const [, aliveId] = /^\/v2\/course\/alive\/(\w+)$/.exec(pathname) ?? [];
    const live = find(world.data.lives, aliveId);
    if (live) {
      // Before and after the broadcast the player gets no source and shows just the cover.
      const source = live.state === 1 ? `src="${origin()}/live/live_${live.room_id}.mp4"` : '';
      // Browsers commonly block autoplay with sound, hence `muted`.
      const video = `<video id="livePlayerInstance" ${source} poster="${live.cover}" controls autoplay muted playsinline></video>`;
      const text = `<h1>${escapeMarkup(live.title)}</h1><p>${escapeMarkup(live.class_title)}</p><a href="/local/help">看不到直播？</a>`;
      sendPage(
        response,
        live.title,
        `<header>${video}<span class="state">${STATES[live.state]}</span></header><main>${text}${discussion(live.studio?.chat ?? [])}</main>`,
        STYLE,
      );
      return true;
    }

    const [, roomId] = /^\/live\/live_(\d+)\.(?:m3u8|mp4)$/.exec(pathname) ?? [];
    // The stream follows the live's state: once no live with this room is on air, the same address
    // is no longer answered here.
    const isOnAir = Object.values(world.data.lives).some(
      (entry) => entry.room_id === roomId && entry.state === 1,
    );
    if (!isOnAir) return false;
    await sendFile(request, response, samplePath('lesson.mp4'), 'video/mp4');
    return true;
  };
}
