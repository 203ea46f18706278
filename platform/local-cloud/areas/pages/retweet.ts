import type { RawHandler } from '../../contract';
import { sendPage } from '../../http/page';
import { pageStyle } from '../live/tools/tool-page-view';

const STYLE = `${pageStyle(true)}dl{display:grid;grid-template-columns:auto 1fr;gap:8px 16px;margin:0 0 24px}dt{color:var(--soft)}dd{margin:0}`;

const TITLES = { zh: '推流到视频号', en: 'WeChat Channels' };
/** In the order of the page's elements `dt, .state, button`. */
const WORDS = {
  zh: ['直播', '状态', '本机演示平台没有连接微信，不能推流', '关闭'],
  en: ['Live', 'State', 'The demo platform on this computer has no link to WeChat', 'Close'],
};

/** The window around the frame belongs to the client, which does for the page what `qvWebView` offers. */
const WEB_VIEW = `const waiting=new Map;
addEventListener('message',({source,data})=>{if(source===parent&&data&&waiting.has(data.id)){waiting.get(data.id)(data.value);waiting.delete(data.id)}});
const ask=(name)=>(...args)=>new Promise((done)=>{const id=crypto.randomUUID();waiting.set(id,done);parent.postMessage({qvWebView:name,id,args},'*')});
const names=['close','setTitle','setWindowStyle','openExternal','getBaseInfo','getClientParams'];
window.qvWebView=Object.fromEntries(names.map((name)=>[name,ask(name)]));`;

const BODY = `<main><dl><dt></dt><dd id="title">…</dd><dt></dt><dd class="state"></dd></dl><button></button></main>
<script>${WEB_VIEW}
document.querySelector('button').onclick=()=>qvWebView.close();
qvWebView.setWindowStyle({width:'480px',height:'132px'});
qvWebView.getClientParams().then((client)=>{
const language=client?.language==='en'?'en':'zh';
qvWebView.setTitle(${JSON.stringify(TITLES)}[language]);
document.querySelectorAll('dt, .state, button').forEach((element,index)=>{element.textContent=${JSON.stringify(WORDS)}[language][index]})});
qvWebView.getBaseInfo().then((room)=>{document.querySelector('#title').textContent=room?.title??''})</script>`;

/** Page in which a teacher sends a live on to another platform. */
export const retweetPage: RawHandler = (_request, response, { pathname }) => {
  if (pathname !== '/retweetVideo') return false;
  sendPage(response, TITLES.zh, BODY, STYLE);
  return true;
};
