/*
 * Holds the texts of the static pages as HTML fragments, each in Chinese and in English. Longer
 * articles are written out, while those about the tools of a live are put together, as the module
 * loads, from a table of names and texts and one shared section. `ARTICLES` leads from the path of
 * an address to its article. `ELSEWHERE` stays out of that map because it belongs to no path of
 * its own.
 */
import type { PageLanguage } from '../../http/page';

/**
 * The title is handed to the page apart from the body, so each body writes its own `<h1>`. The two
 * may differ: in `ELSEWHERE` the heading is a whole sentence and the title only two words.
 */
interface Article {
  title: string;
  body: string;
}

/**
 * A record over all of `PageLanguage`: a language added to that type doesn't compile until each
 * article has a text for it.
 */
export type Articles = Record<PageLanguage, Article>;

/**
 * The body goes into the page as HTML, so a `<` or `&` meant as text has to be written as an
 * entity. The tests of the pages look for the `<h1>` of both languages word for word, so a new
 * heading needs a change there too.
 */
const HELP: Articles = {
  zh: {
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
  },
  en: {
    title: 'Help center',
    body: `<h1>Help center</h1><h2>What your computer needs</h2><table><tr><th>Part</th><th>Recommended</th></tr>
<tr><td>Processor</td><td>4 cores or more</td></tr><tr><td>Memory</td><td>8 GB or more</td></tr><tr><td>Network</td><td>4 Mbps upstream, best by cable</td></tr></table>
<h2>I can't hear anything</h2><p>Try another speaker in the equipment test, then check the volume of your computer.</p>
<h2>Students can't see me</h2><p>Make sure that no other program uses the camera, then enter the classroom again.</p>
<h2>A document can't be converted</h2><p>The list of documents says why, beside the document.</p><table><tr><th>Reason</th><th>What helps</th></tr>
<tr><td>The file has a password</td><td>Remove it in PowerPoint, Word or your PDF program, save the file and upload it again</td></tr>
<tr><td>The file is damaged</td><td>Open it on your computer, save a copy and upload that</td></tr>
<tr><td>An old format (ppt, doc) can't be converted</td><td>Save it as pptx, docx or pdf</td></tr>
<tr><td>Too many pages, or too complex</td><td>Split it into several files, or save it as pdf</td></tr></table>
<h2>A document looks different from the file</h2><p>Save it as pdf and upload that: drawings, fonts and layout stay as they are. A pdf has no animations.</p>
<h2>A video can't be uploaded</h2><p>Many phones record in HEVC (H.265), which students can't see. Choose “Most Compatible” in the camera settings of your phone, or convert the video to an mp4 with H.264.</p>`,
  },
};

/**
 * Each link names the language of its own text, so the reader stays in it. Without the query the
 * help page would follow the language of the browser instead.
 */
const WEBSITE: Articles = {
  zh: {
    title: 'Brinvo助手',
    body: `<h1>Brinvo助手</h1><p>给老师的桌面客户端：班课、直播和课件，都在一个窗口里。</p>
<p><a href="/local/help?language=zh">帮助中心</a></p>`,
  },
  en: {
    title: 'QuorvoAssistant',
    body: `<h1>QuorvoAssistant</h1><p>The desktop client for teachers: classes, lives and documents in one window.</p>
<p><a href="/local/help?language=en">Help center</a></p>`,
  },
};

/**
 * Fixed text about how the platform behaves, for instance that uploads and messages stay in the
 * data folder. A change in what is stored, or where, has to be carried over here by hand, in both
 * languages.
 */
const SERVICE_AGREEMENT: Articles = {
  zh: {
    title: '服务协议',
    body: `<h1>服务协议</h1><p>这是本机演示平台，用于体验教师客户端的全部功能。</p>
<h2>一、账号</h2><p>演示账号仅在本机有效，请勿填写真实的个人信息。</p>
<h2>二、内容</h2><p>你上传的课件和聊天记录只保存在本机的数据文件夹中，可随时删除。</p>`,
  },
  en: {
    title: 'Terms of Service',
    body: `<h1>Terms of Service</h1><p>This is the demo platform on your own computer, for trying out everything that the client can do.</p>
<h2>1. Accounts</h2><p>Demo accounts are valid on this computer only. Please enter no real personal data.</p>
<h2>2. Content</h2><p>Documents that you upload and messages that you write are kept in the data folder on this computer alone. You can delete them at any time.</p>`,
  },
};

/**
 * Names the kinds of data that are kept and the order for deleting them: close the platform first,
 * then remove the folder. Like the terms above, it doesn't follow the code by itself, so a new
 * kind of stored data needs a new sentence.
 */
const PRIVACY_POLICY: Articles = {
  zh: {
    title: '隐私政策',
    body: `<h1>隐私政策</h1><p>演示平台只监听本机地址，不向外部发送任何数据。</p>
<h2>保存哪些信息</h2><p>登录状态、课件、课堂记录和客户端日志，都在本机的数据文件夹中。</p>
<h2>如何删除</h2><p>关闭平台后删除数据文件夹即可。</p>`,
  },
  en: {
    title: 'Privacy Policy',
    body: `<h1>Privacy Policy</h1><p>The demo platform can be reached from this computer only, and sends no data to anybody.</p>
<h2>What is kept</h2><p>Your login, your documents, the records of classes and the client's logs, all in the data folder on this computer.</p>
<h2>How to delete it</h2><p>Close the platform, then delete the data folder.</p>`,
  },
};

/** Describes each tool of a live, for the teacher and the viewers. */
const TOOLS: Record<string, Record<PageLanguage, [name: string, text: string]>> = {
  draw: {
    zh: ['抽奖', '系统从在线观众中随机抽出一位，所有人同时看到结果。'],
    en: [
      'Lucky draw',
      'One of the viewers who are online is drawn at random, and everybody sees the result at once.',
    ],
  },
  redPacket: {
    zh: ['红包', '把金额分成若干份，先到先得。工具页面里能看到谁领了多少。'],
    en: [
      'Red packet',
      'An amount is split into shares: first come, first served. The page of the tool shows who got how much.',
    ],
  },
  attendance: {
    zh: ['签到', '在限定时间内，观众点一下就完成签到，名单随时可查。'],
    en: [
      'Attendance',
      'Viewers sign in with one press while the time runs. You can look at the list whenever you like.',
    ],
  },
  vote: {
    zh: ['投票', '观众选一项，每个选项的票数实时更新，结束后不能再投。'],
    en: ['Vote', 'Viewers choose one option, and the votes are counted live. Nobody can vote after the end.'],
  },
  qus: {
    zh: ['问卷', '观众一次回答几个问题，停止收集后查看每题的结果。'],
    en: [
      'Questionnaire',
      'Viewers answer several questions at once. After you have closed it you see the result of each question.',
    ],
  },
};

/**
 * Ends the article of each tool, so one edit here reaches all of them. It starts with an `<h2>`
 * because it comes after the tool's own `<h1>` and paragraph.
 */
const HOW_TO_OPEN: Record<PageLanguage, string> = {
  zh: '<h2>怎样开启</h2><p>由管理员在管理台的“直播间设置-互动设置”中开启，老师重新进入直播间后即可使用。</p>',
  en: '<h2>How to switch it on</h2><p>An administrator switches it on in the console, in the interaction settings of the live. It is there once the teacher has entered the live again.</p>',
};

/**
 * Turns one entry of `TOOLS` into the same shape as the articles written by hand, so `ARTICLES`
 * can hold both. For `vote` in English the title is "Vote", and the body is that name as a
 * heading, the sentence about the options and the English section on switching the tool on.
 */
const toolArticle = (texts: (typeof TOOLS)[string]): Articles => {
  const article = (language: PageLanguage): Article => {
    // The name comes first, then the text. Both are strings, so the compiler wouldn't notice a
    // swapped pair, and a whole sentence would become title and heading.
    const [title, text] = texts[language];
    return { title, body: `<h1>${title}</h1><p>${text}</p>${HOW_TO_OPEN[language]}` };
  };
  // Both languages are written out, so the compiler can check that neither is left out.
  return { zh: article('zh'), en: article('en') };
};

/** By the path of their address. */
export const ARTICLES: Record<string, Articles> = {
  ...Object.fromEntries(
    Object.entries(TOOLS).map(([id, texts]) => [`/local/help/${id}`, toolArticle(texts)]),
  ),
  '/local/help': HELP,
  '/local/website': WEBSITE,
  '/static/html/quorvo-service-agreement.html': SERVICE_AGREEMENT,
  '/static/html/quorvo-privacy-agreement.html': PRIVACY_POLICY,
};

/** For all that only the operator's platform has. */
export const ELSEWHERE: Articles = {
  zh: {
    title: '演示平台',
    body: `<h1>这个页面不在本机演示平台上</h1><p>它属于正式平台的管理后台。你可以关闭这个标签页，回到客户端继续使用。</p>`,
  },
  en: {
    title: 'Demo platform',
    body: `<h1>The demo platform doesn't have this page</h1><p>It belongs to the console of the real platform. You can close this tab and go on in the client.</p>`,
  },
};
