/*
 * Stands in for the scanning phone: a GET draws the code with a form of people, and a POST of that
 * form confirms as the chosen one. The token travels from the address into the form's hidden field
 * and back, and leads each request to its ticket. The ticket's `linksFor` decides whether a
 * confirmation starts a session or binds WeChat.
 */
import { toString as drawQrCode } from 'qrcode';
import type { CloudServices, RawHandler } from '../../contract';
import { readFields } from '../../http/body';
import { escapeMarkup, pageLanguage, sendPage } from '../../http/page';
import type { QrTickets } from './qr-tickets';

/** The login frame is only 160 pixels wide and high. */
const STYLE = `
body{display:flex;flex-direction:column;align-items:center;justify-content:center;height:100vh;text-align:center}
svg{width:108px;height:108px;display:block}
form{display:flex;gap:4px;margin-top:4px;width:152px}
select{font:inherit;font-size:12px;width:76px;border:1px solid #d5dae4;border-radius:4px;background:#fff}
button{font-size:12px;padding:3px 0;flex:1;border-radius:4px}
p{margin:0 8px}.done{font-size:34px;line-height:1.3;color:#1dab6b}`;

const TEXTS = {
  zh: {
    expired: '二维码已失效，请刷新',
    done: '已确认，请回到客户端',
    title: '扫码登录',
    logIn: '确认登录',
    link: '确认绑定',
  },
  en: {
    expired: 'This code has expired, please refresh',
    done: 'Confirmed, please go back to the client',
    title: 'Log in',
    logIn: 'Log in',
    link: 'Link',
  },
};

/** Page in place of the phone app: confirms a QR login, or links WeChat, as a chosen person. */
export function qrPage({ world, origin }: CloudServices, tickets: QrTickets): RawHandler {
  // A link offers only the person it was made for, or nobody if that id is unknown; a login offers
  // everybody.
  function whoCanConfirm(linksFor: string) {
    const people = Object.values(world.data.people);
    return linksFor ? people.filter(({ unionid }) => unionid === linksFor) : people;
  }

  return async (request, response, address) => {
    if (address.pathname !== '/local/qr') return false;
    const language = pageLanguage(request, address);
    const texts = TEXTS[language];
    const fields = request.method === 'POST' ? await readFields(request) : {};
    // The form posts to an address without the token, so its hidden field is read first and the
    // query serves the GET.
    const token = String(fields.token ?? address.searchParams.get('token') ?? '');
    const ticket = tickets.find(token);
    if (!ticket) {
      sendPage(response, texts.title, `<p>${texts.expired}</p>`, STYLE, 404);
      return true;
    }

    const people = whoCanConfirm(ticket.linksFor);
    // Looked up among the people offered, so a posted `unionid` of anybody else finds nobody, and
    // the form is shown again.
    const person = people.find(({ unionid }) => unionid === fields.unionid);
    if (request.method === 'POST' && person) {
      // No await lies between finding the ticket and using it up, so two presses at the same
      // moment can't both confirm.
      tickets.use(token);
      if (ticket.linksFor) {
        person.is_bind_wx = 1;
        person.openid ||= `wx_${world.nextId()}`;
        person.nickname ||= '微信用户';
      } else {
        world.startSession(person.unionid, token);
      }
      await world.changed();
      sendPage(response, texts.title, `<p class="done">✓</p><p>${texts.done}</p>`, STYLE);
      return true;
    }

    const options = people.map(
      ({ unionid, nickname, phone }) =>
        `<option value="${unionid}">${escapeMarkup(nickname || phone)}</option>`,
    );
    // The code holds the address of this very page, so a scan opens the same form for the same
    // ticket.
    const code = await drawQrCode(`${origin()}/local/qr?token=${token}`, { type: 'svg', margin: 1 });
    sendPage(
      response,
      texts.title,
      `${code}<form method="post" action="/local/qr?language=${language}">
<input type="hidden" name="token" value="${escapeMarkup(token)}">
<select name="unionid" aria-label="confirm as …">${options.join('')}</select>
<button title="confirm as …">${ticket.linksFor ? texts.link : texts.logIn}</button></form>`,
      STYLE,
    );
    return true;
  };
}
