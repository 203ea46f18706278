import type { AreaFactory } from '../../contract';
import { sendBody, sendPage } from '../../http/page';
import { retweetPage } from './retweet';

/** Pages of the platform that open in frames or in the system browser. */

const ARTICLE = `body{max-width:720px;margin:40px auto;padding:0 24px;line-height:1.8}h1{font-size:24px}h2{font-size:17px;margin-top:28px}
table{border-collapse:collapse;width:100%}td,th{border-bottom:1px solid #e3e7ef;padding:8px;text-align:left}`;

interface Article {
  title: string;
  body: string;
}

const HELP: Article = {
  title: '帮助中心',
  body: `<h1>帮助中心</h1><h2>设备要求</h2><table><tr><th>项目</th><th>建议</th></tr>
<tr><td>处理器</td><td>四核及以上</td></tr><tr><td>内存</td><td>8 GB 及以上</td></tr><tr><td>网络</td><td>上行 4 Mbps，建议使用网线</td></tr></table>
<h2>听不到声音怎么办</h2><p>先在设备检测中换一个扬声器试听，再检查系统音量。</p>
<h2>学生看不到画面怎么办</h2><p>确认摄像头没有被其他软件占用，然后重新进入教室。</p>
<h2>课件转码失败怎么办</h2><p>失败的原因写在课件列表的状态里。</p><table><tr><th>原因</th><th>办法</th></tr>
<tr><td>文件有密码</td><td>在 PowerPoint、Word 或 PDF 软件中去掉密码，保存后重新上传</td></tr>
<tr><td>文件已损坏</td><td>在电脑上打开检查，另存一份后重新上传</td></tr>
<tr><td>旧格式（ppt、doc）无法转换</td><td>另存为 pptx、docx 或 pdf</td></tr>
<tr><td>页数太多、内容太复杂</td><td>分成几个文件，或另存为 pdf</td></tr></table>
<h2>课件和原文件不一样怎么办</h2><p>另存为 pdf 后上传，图形、字体和版式都会保持原样。pdf 没有动画。</p>
<h2>视频无法上传怎么办</h2><p>手机常用 HEVC（H.265）录像，学生看不到画面。请在手机的相机设置中选择“兼容性最佳”，或用视频软件转换为 H.264 编码的 mp4。</p>`,
};

const WEBSITE: Article = {
  title: 'Brinvo助手',
  body: `<h1>Brinvo助手</h1><p>给老师的桌面客户端：班课、直播和课件，都在一个窗口里。</p>
<p><a href="/local/help">帮助中心</a></p>`,
};

/** Describes each tool of a live, for the teacher and the viewers. */
const TOOLS: Record<string, [name: string, text: string]> = {
  draw: ['抽奖', '系统从在线观众中随机抽出一位，所有人同时看到结果。'],
  redPacket: ['红包', '把金额分成若干份，先到先得。工具页面里能看到谁领了多少。'],
  attendance: ['签到', '在限定时间内，观众点一下就完成签到，名单随时可查。'],
  vote: ['投票', '观众选一项，每个选项的票数实时更新，结束后不能再投。'],
  qus: ['问卷', '观众一次回答几个问题，停止收集后查看每题的结果。'],
};

const toolArticles = Object.fromEntries(
  Object.entries(TOOLS).map(([id, [name, text]]) => [
    `/local/help/${id}`,
    {
      title: name,
      body: `<h1>${name}</h1><p>${text}</p><h2>怎样开启</h2><p>由管理员在管理台的“直播间设置-互动设置”中开启，老师重新进入直播间后即可使用。</p>`,
    },
  ]),
);

const ARTICLES: Record<string, Article> = {
  ...toolArticles,
  '/local/help': HELP,
  '/local/website': WEBSITE,
  '/static/html/quorvo-service-agreement.html': {
    title: '服务协议',
    body: `<h1>服务协议</h1><p>这是本机演示平台，用于体验教师客户端的全部功能。</p>
<h2>一、账号</h2><p>演示账号仅在本机有效，请勿填写真实的个人信息。</p>
<h2>二、内容</h2><p>你上传的课件和聊天记录只保存在本机的数据文件夹中，可随时删除。</p>`,
  },
  '/static/html/quorvo-privacy-agreement.html': {
    title: '隐私政策',
    body: `<h1>隐私政策</h1><p>演示平台只监听本机地址，不向外部发送任何数据。</p>
<h2>保存哪些信息</h2><p>登录状态、课件、课堂记录和客户端日志，都在本机的数据文件夹中。</p>
<h2>如何删除</h2><p>关闭平台后删除数据文件夹即可。</p>`,
  },
};

const ELSEWHERE = `<h1>这个页面不在本机演示平台上</h1><p>它属于正式平台的管理后台。你可以关闭这个标签页，回到客户端继续使用。</p>`;

const QR_FRAME_STYLE =
  '.impowerBox .qrcode{width:160px;border:0}.impowerBox .title,.impowerBox .info{display:none}';

export const staticPages: AreaFactory = () => ({
  raw: [
    retweetPage,
    (_request, response, address) => {
      if (address.pathname === '/static/css/wxLogin.css') {
        sendBody(response, 'text/css; charset=utf-8', QR_FRAME_STYLE);
        return true;
      }
      const article = Object.hasOwn(ARTICLES, address.pathname) ? ARTICLES[address.pathname] : undefined;
      if (!article) return false;
      sendPage(response, article.title, article.body, ARTICLE);
      return true;
    },
  ],
});

/** Links of the client that open in the system browser and lead to pages of the operator. */
export const otherPages: AreaFactory = () => ({
  raw: [
    (request, response) => {
      if (request.method !== 'GET' || !request.headers.accept?.includes('text/html')) return false;
      sendPage(response, '演示平台', ELSEWHERE, ARTICLE, 404);
      return true;
    },
  ],
});
