/*
 * Serves the demo's own files, and the page pictures, thumbnails, step lists and slide shows of
 * converted documents. The handler returns false for an address that isn't its own, so that others
 * may take it, and true once it has answered. The slide show is a small page whose script loads
 * the pictures through the same handler. A picture that isn't there yet is announced to the
 * transcoder with expect, and the status of that answer tells the script whether to ask again.
 */
import { existsSync } from 'node:fs';
import type { RawHandler } from '../../contract';
import { sendJson } from '../../http/answer';
import { mediaType, sendFile } from '../../http/file';
import { sendPage } from '../../http/page';
import { isSampleName, SAMPLE_PREFIX, samplePath } from '../../samples';
import { nameOf, namesOf, THUMBNAIL } from '../../transcoding/drawing';
import type { Transcoder } from '../../transcoding/transcoder';

/**
 * The groups are id, kind, name and index. 'm_1/picture/3_2.jpg' gives the id m_1, the kind
 * picture and the name 3_2; an h5 address fills just id and index. The id can hold neither a dot
 * nor a slash.
 */
const ADDRESS =
  /^\/local\/pages\/(\w+)\/(?:(picture|thumbnail)\/(\d{1,4}(?:_\d{1,2})?)\.jpg|h5\/(index\.html|steps\.json))$/;

const SLIDE_STYLE = `html,body{height:100%;overflow:hidden;background:#1e2330}img{width:100vw;height:100vh;object-fit:contain;display:block}img[hidden]{display:none}p{position:fixed;inset:0;display:grid;place-content:center;margin:0;color:#fff9;pointer-events:none}
nav{position:fixed;right:12px;bottom:10px;display:flex;gap:6px;align-items:center;padding:4px 8px;border-radius:16px;background:#1e2330b3;color:#fff;opacity:.7;transition:opacity .15s}
nav:hover,nav:focus-within{opacity:1}nav button{width:26px;height:26px;padding:0;border-radius:13px;background:#fff3;font-size:16px;line-height:1}nav button:disabled{opacity:.35;cursor:default}`;

/**
 * Turns with the buttons, a click on the slide and the arrow keys; Esc is for the page around it. A slide that is
 * still being drawn is asked for until it is there.
 */
const SLIDE_SCRIPT = `const main=document.querySelector('main'),[picture,note]=main.children,place=document.querySelector('output'),[back,next]=document.querySelectorAll('button'),names=main.dataset.pictures.split(' '),last=names.length-1;let at,timer;
function load(){picture.src='../picture/'+names[at]+'.jpg'}
function show(wanted){at=Math.min(last,Math.max(0,wanted));clearTimeout(timer);note.textContent='';load();place.textContent=parseInt(names[at])+' / '+parseInt(names[last]);back.disabled=at===0;next.disabled=at===last}
picture.onload=()=>{note.textContent='';picture.hidden=false};
picture.onerror=async()=>{const asked=at,{status}=await fetch(picture.src,{method:'HEAD'}).catch(()=>({}));if(asked!==at)return;picture.hidden=true;note.textContent=status===202?'正在转换 · Converting…':'没有图片 · No picture';if(status!==404)timer=setTimeout(load,1000)};
back.onclick=()=>show(at-1);next.onclick=picture.onclick=()=>show(at+1);
addEventListener('keydown',({key})=>{if(['ArrowRight','PageDown',' '].includes(key))show(at+1);if(['ArrowLeft','PageUp'].includes(key))show(at-1);if(key==='Escape')parent.postMessage(key,'*')});show(0)`;

/**
 * The script finds its parts by position: picture before note, back before next. It splits the
 * names at blanks, so a name must not contain one, and it runs at once, so it has to follow the
 * elements.
 */
function slideShow(steps: number[]): string {
  return `<main data-pictures="${namesOf(steps).join(' ')}"><img alt=""><p></p></main><nav><button aria-label="上一页">‹</button><output></output><button aria-label="下一页">›</button></nav><script>${SLIDE_SCRIPT}</script>`;
}

/** Page pictures and slide shows of converted documents, and the demo's own files. */
export function pageFiles(transcoder: Transcoder): RawHandler {
  return async (request, response, { pathname }) => {
    if (pathname.startsWith(SAMPLE_PREFIX)) {
      const name = pathname.slice(SAMPLE_PREFIX.length);
      // The name is checked before the disk is asked. An unknown or absent sample is left to other
      // handlers instead of being answered with 404 here.
      if (!isSampleName(name) || !existsSync(samplePath(name))) return false;
      await sendFile(request, response, samplePath(name), mediaType(name));
      return true;
    }

    // Without a match exec gives null, and the empty list in its place leaves id undefined.
    const [, id, kind, name, index] = ADDRESS.exec(pathname) ?? [];
    if (!id) return false;
    await transcoder.openPages(id);
    // Holds the number of steps for each slide. A picture's address already names its step, but a
    // thumbnail's gives just the slide: with steps [1, 1, 4], thumbnail 3 asks nameOf for slide 3
    // and step index 3, its last. A slide without an entry counts as one step.
    const steps = kind === 'picture' ? [] : await transcoder.steps(id);
    if (index && steps.length > 0) {
      if (index === 'steps.json') sendJson(response, steps);
      else sendPage(response, '课件', slideShow(steps), SLIDE_STYLE);
      return true;
    }
    // A thumbnail shows the whole slide.
    const wanted = kind === 'thumbnail' ? nameOf(Number(name), (steps[Number(name) - 1] ?? 1) - 1) : name!;
    // A thumbnail falls back to the full picture when it has no small file of its own.
    const find = () =>
      (kind === 'thumbnail' && transcoder.pageFile(id, `${wanted}${THUMBNAIL}`)) ||
      transcoder.pageFile(id, wanted);
    // Looks the file up anew at each call. That is what makes the second try after a failed one
    // useful: the path found before may have moved by then. No picture gives false without a
    // second try, and a second failure is passed on.
    const send = async () => {
      const picture = find();
      if (picture) await sendFile(request, response, picture, mediaType(picture));
      return Boolean(picture);
    };
    // The last page moves them all to another folder.
    if (await send().catch(send)) return true;
    // The slide script tells the two answers apart: at 202 it shows that the page is being
    // converted and asks again after a second, at 404 it stops asking.
    if (transcoder.expect(id, parseInt(name!), kind === 'thumbnail'))
      sendJson(response, { message: 'This page is being drawn' }, 202);
    else sendJson(response, { message: 'There is no such page' }, 404);
    return true;
  };
}
