import { existsSync } from 'node:fs';
import type { RawHandler } from '../../contract';
import { sendJson } from '../../http/answer';
import { mediaType, sendFile } from '../../http/file';
import { sendPage } from '../../http/page';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../../samples';
import type { Transcoder } from '../../transcoding/transcoder';

const ADDRESS = /^\/local\/pages\/(\w+)\/(?:(?:picture|thumbnail)\/(\d{1,4})\.jpg|h5\/index\.html)$/;

const SLIDE_STYLE = `html,body{height:100%;overflow:hidden;background:#1e2330}img{width:100vw;height:100vh;object-fit:contain;display:block}
nav{position:fixed;right:12px;bottom:10px;display:flex;gap:6px;align-items:center;padding:4px 8px;border-radius:16px;background:#1e2330b3;color:#fff;opacity:.3;transition:opacity .15s}
nav:hover,nav:focus-within{opacity:1}nav button{width:26px;height:26px;padding:0;border-radius:13px;background:#fff3;font-size:16px;line-height:1}nav button:disabled{opacity:.35;cursor:default}`;

/** Turns with the buttons, a click on the slide and the arrow keys. */
const SLIDE_SCRIPT = `const main=document.querySelector('main'),picture=main.firstElementChild,place=document.querySelector('output'),[back,next]=document.querySelectorAll('button'),total=+main.dataset.total;let page;
function show(wanted){page=Math.min(total,Math.max(1,wanted));picture.src='../picture/'+page+'.jpg';place.textContent=page+' / '+total;back.disabled=page===1;next.disabled=page===total}
back.onclick=()=>show(page-1);next.onclick=picture.onclick=()=>show(page+1);
addEventListener('keydown',({key})=>{if(['ArrowRight','PageDown',' '].includes(key))show(page+1);if(['ArrowLeft','PageUp'].includes(key))show(page-1)});show(1)`;

const slideShow = (total: number) =>
  `<main data-total="${total}"><img alt=""></main><nav><button aria-label="上一页">‹</button><output></output><button aria-label="下一页">›</button></nav><script>${SLIDE_SCRIPT}</script>`;

/** Page pictures and slide shows of converted documents, and the demo's own files. */
export function pageFiles(transcoder: Transcoder): RawHandler {
  return async (request, response, { pathname }) => {
    if (pathname.startsWith(SAMPLE_PREFIX)) {
      const name = pathname.slice(SAMPLE_PREFIX.length);
      if (!isSampleName(name) || !existsSync(samplePath(name))) return false;
      await sendFile(request, response, samplePath(name), mediaType(name));
      return true;
    }

    const [, id, page] = ADDRESS.exec(pathname) ?? [];
    if (!id) return false;
    await transcoder.openPages(id);
    const total = page ? 0 : await transcoder.pageCount(id);
    const picture = page ? transcoder.pageFile(id, Number(page)) : undefined;
    if (picture) await sendFile(request, response, picture, 'image/svg+xml');
    else if (total) sendPage(response, '课件', slideShow(total), SLIDE_STYLE);
    else sendJson(response, { message: 'There is no such page' }, 404);
    return true;
  };
}
