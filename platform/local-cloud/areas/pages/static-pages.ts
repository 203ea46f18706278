/*
 * Answers requests for fixed pages. `staticPages` looks a path up exactly and returns false for
 * one that it doesn't know. `otherPages` ignores the path and takes each GET that accepts HTML, so
 * it belongs behind the areas with pages of their own.
 */
import type { AreaFactory, RawHandler } from '../../contract';
import { pageLanguage, sendBody, sendPage } from '../../http/page';
import { find } from '../../world/find';
import { ARTICLES, ELSEWHERE, type Articles } from './articles';
import { retweetPage } from './retweet';

/** Pages of the platform that open in frames or in the system browser. */

const ARTICLE_STYLE = `body{max-width:720px;margin:40px auto;padding:0 24px;line-height:1.8}h1{font-size:24px}h2{font-size:17px;margin-top:28px}
table{border-collapse:collapse;width:100%}td,th{border-bottom:1px solid #e3e7ef;padding:8px;text-align:left}`;

/**
 * The same 160 pixels for which the QR page lays out its content; title and info around the frame
 * are hidden to leave only the code.
 */
const QR_FRAME_STYLE =
  '.impowerBox .qrcode{width:160px;border:0}.impowerBox .title,.impowerBox .info{display:none}';

function sendArticle(
  [request, response, address]: Parameters<RawHandler>,
  articles: Articles,
  status: number,
): true {
  const language = pageLanguage(request, address);
  const { title, body } = articles[language];
  sendPage(response, title, body, ARTICLE_STYLE, status, language);
  return true;
}

export const staticPages: AreaFactory = () => ({
  raw: [
    retweetPage,
    (...call) => {
      const [, response, { pathname }] = call;
      if (pathname === '/static/css/wxLogin.css') {
        sendBody(response, 'text/css; charset=utf-8', QR_FRAME_STYLE);
        return true;
      }
      const articles = find(ARTICLES, pathname);
      return articles !== undefined && sendArticle(call, articles, 200);
    },
  ],
});

/** Links of the client that open in the system browser and lead to pages of the operator. */
export const otherPages: AreaFactory = () => ({
  raw: [
    (...call) => {
      const [{ method, headers }] = call;
      const isPage = method === 'GET' && headers.accept?.includes('text/html') === true;
      return isPage && sendArticle(call, ELSEWHERE, 404);
    },
  ],
});
