/*
 * Answers the login requests: by phone with a password or a code, by QR code, and logging out. The
 * QR way starts with a ticket whose token the page keeps asking about; the confirmation page works
 * on the same tickets, and once it has confirmed, that token itself is the session. Phone login
 * starts a session at once. The account routes are merged into the same table.
 */
import { Refusal, type AreaFactory, type CloudRequest } from '../../contract';
import { passwordFits } from '../../world/passwords';
import { askingPerson, personByPhone, signUp, userRecord } from '../support/people';
import { badFields, plainRefusal } from '../support/refusals';
import { accountRoutes } from './account';
import { checkPhoneCode, checkPhoneNumber, sendPhoneCode } from './phone-code';
import { qrPage } from './qr-page';
import { createQrTickets } from './qr-tickets';

export const login: AreaFactory = (services) => {
  const { world, origin, rates } = services;
  // One store for the routes and the confirmation page: a ticket made in one must be found in the
  // other.
  const tickets = createQrTickets(world.now);

  /** Address of the QR frame: this server's own confirmation page. */
  const frame = (token: string, { language }: CloudRequest) => ({
    appid: 'local',
    scope: 'login',
    state: token.slice(0, 8),
    redirect_uri: `${origin()}/local/qr?token=${token}&language=${language}`,
  });

  async function loginByPhone(request: CloudRequest) {
    const phone = request.text('phone');
    // May be undefined: a password login then fails, while a login by code signs the number up.
    let person = personByPhone(world, phone);
    // Type 2 is a login by password; any other type counts as one by code.
    if (request.number('type') === 2) {
      // As a number: anybody can send long texts, and what has been tried is kept for a while.
      if (!rates.take('password', String(request.number('phone'))))
        throw plainRefusal('操作过于频繁，请稍后再试', 'That was too often: please wait a moment');
      // An unknown number and a wrong password get the same answer, so it does not tell which
      // numbers have accounts.
      if (!person || !(await passwordFits(request.text('password'), person.password))) {
        throw badFields('手机号或密码错误', 'Wrong phone number or password');
      }
    } else {
      // Number and code must both pass before signUp, or an account could be made for a number
      // that nobody has proved to own.
      checkPhoneNumber(request);
      checkPhoneCode(request);
      // Signs up only if the number is unknown, so later logins return to the same account.
      person ??= signUp(world, phone);
    }
    return { token: world.startSession(person.unionid), unionid: person.unionid };
  }

  return {
    routes: {
      'open/qv.big_class.wechat.get_config': (request) => {
        const token = tickets.create();
        return { token, ...frame(token, request) };
      },
      'open/qv.big_class.wechat.training_login': (request) => {
        // A ticket that is still found has not been confirmed, so the page gets 401 and may ask
        // again. This has to come before askingPerson, as the token has no person yet.
        if (tickets.find(request.token)) {
          throw new Refusal(401, { zh: '等待扫码确认', en: 'Waiting for the scan' });
        }
        return userRecord(askingPerson(world, request), request.token);
      },
      'open/qv.big_class.login': loginByPhone,
      'open/qv.big_class.wechat.logout': (request) => {
        // Ends only the session of this token, and the token is refused from then on.
        world.endSession(request.token);
        return {};
      },
      'other/qv.big_class.other.send_sms_code_not_verify': sendPhoneCode,
      'other/qv.big_class.other.send_sms_code': sendPhoneCode,
      'other/qv.big_class.other.get_verify_code': () => ({}),
      'user/qv.big_class.get_bind_wx_qrcode': (request) => frame(tickets.create(request.unionid()), request),
      ...accountRoutes(world),
    },
    raw: [qrPage(services, tickets)],
  };
};
