import type { RawHandler } from '../../contract';
import { sendPage } from '../../http/page';

const STYLE = `main{padding:32px 40px}h1{font-size:18px;margin:0 0 16px}dl{display:grid;grid-template-columns:auto 1fr;gap:8px 16px;margin:0 0 24px}
dt{color:#7a8499}dd{margin:0}`;

/** The window around the frame belongs to the client, which does for the page what `qvWebView` offers. */
const WEB_VIEW = `const waiting=new Map;
addEventListener('message',({source,data})=>{if(source===parent&&data&&waiting.has(data.id)){waiting.get(data.id)(data.value);waiting.delete(data.id)}});
const ask=(name)=>(...args)=>new Promise((done)=>{const id=crypto.randomUUID();waiting.set(id,done);parent.postMessage({qvWebView:name,id,args},'*')});
const names=['close','setTitle','setWindowStyle','openExternal','getBaseInfo','getClientParams'];
window.qvWebView=Object.fromEntries(names.map((name)=>[name,ask(name)]));`;

const BODY = `<main><h1>推流到视频号</h1><dl><dt>直播</dt><dd id="title">…</dd><dt>状态</dt><dd>本机演示平台没有连接微信，不能推流</dd></dl>
<button>关闭</button></main><script>${WEB_VIEW}
document.querySelector('button').onclick=()=>qvWebView.close();
qvWebView.setTitle('推流到视频号');
qvWebView.getBaseInfo().then((room)=>{document.querySelector('#title').textContent=room?.title??''})</script>`;

/** Page in which a teacher sends a live on to another platform. */
export const retweetPage: RawHandler = (_request, response, { pathname }) => {
  if (pathname !== '/retweetVideo') return false;
  sendPage(response, '推流到视频号', BODY, STYLE);
  return true;
};
