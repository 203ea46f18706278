/*
 * Sends the requests around phone codes, feedback reports and device checks, and hands the answers
 * straight to the caller. The methods for phone codes share one token: getGphCodeInfo fetches and
 * stores it, and getSmsCode, bindPhone and checkPhoneSms send it along. The events are only typed
 * here; no method of this class emits them.
 */
import type { RoleCode } from '@common/records';
import { listOf } from '@common/wire-numbers';
import { LocalStore } from '@foundation/settings';
import { isMac, TinyEventEmitter } from '@foundation/utilities';
import { entranceHttp } from './entrance-http';
import type {
  DeviceFacts,
  DeviceVerdict,
  QrConfiguration,
  ReportedLesson,
  ReportOrigin,
} from './user-records';

/** Not confirmed: a stored token that nobody has checked yet, or a code that ran out. */
export const LoginStates = { LOGGED_IN: 0, LOGGED_OUT: 1, UNCONFIRMED: -1 } as const;
/**
 * Works out to 0 | 1 | -1, taken from the object above, so a new state has to be added only there.
 */
export type LoginState = (typeof LoginStates)[keyof typeof LoginStates];

interface UserEvents {
  /** After every answer about the QR code on the login page. */
  'login-callback': [state: LoginState];
  'bindWechat-callback': [isBound: boolean, message?: string];
}

/** Requests in the user's name whose answers the client doesn't keep. */
export class UserCommands extends TinyEventEmitter<UserEvents> {
  /**
   * Empty until getGphCodeInfo has run; subclasses can read and set it too.
   */
  protected token = '';

  protected getPreLoginInfo() {
    return entranceHttp.get<QrConfiguration & { token: string }>('open/qv.big_class.wechat.get_config');
  }

  /** For servers that want a picture code before they send an SMS: the picture, then the SMS. */
  async getGphCodeInfo() {
    // Each call fetches a new token and replaces the old one, so a picture code belongs with the
    // token of the latest call. The token is stored before the picture is requested and stays even
    // if that request fails.
    const { token } = await this.getPreLoginInfo();
    this.token = token;
    return entranceHttp.post('other/qv.big_class.other.get_verify_code', { token });
  }

  /**
   * Same command as in getGphCodeInfo, but without a token, and the stored one is left alone.
   */
  getVerifyCode() {
    return entranceHttp.post('other/qv.big_class.other.get_verify_code');
  }

  /**
   * code is what the user read from the picture. Call getGphCodeInfo first, or the token goes out
   * empty.
   */
  getSmsCode(phone: string, code: string, nationCode: string) {
    const fields = { phone, code, token: this.token, nation_code: nationCode };
    return entranceHttp.post('other/qv.big_class.other.send_sms_code', fields);
  }

  /**
   * Sends neither picture code nor token, so it needs no earlier call.
   */
  getNotVerifySmsCode(phone: string, nationCode: string) {
    const fields = { phone, nation_code: nationCode };
    return entranceHttp.post('other/qv.big_class.other.send_sms_code_not_verify', fields);
  }

  bindPhone(phone: string, smsCode: string) {
    const fields = { phone, token: this.token, phone_code: smsCode };
    return entranceHttp.post('user/qv.big_class.bind_phone_number', fields);
  }

  checkPhoneSms(phone: string, smsCode: string) {
    const fields = { token: this.token, phone, phone_code: smsCode };
    return entranceHttp.post('user/qv.big_class.check_phone_sms_code', fields);
  }

  errorReport(content: string, userId = '', originType: ReportOrigin = 0) {
    const fields = { content, user_id: userId, origin_type: originType };
    return entranceHttp.post<{ id?: string }>('log/qv.big_class.user.feedback_add', fields);
  }

  /**
   * Takes the id that errorReport answered; that id is optional, so check it first.
   */
  errorReportUpdate(id: string, originType: ReportOrigin, content: string) {
    const fields = { id, content, origin_type: originType };
    return entranceHttp.post('log/qv.big_class.user.feedback_update', fields);
  }

  /** Reports the class that has just ended; without one it sends nothing. */
  async autoErrorReport(content: string, userId = '', originType: ReportOrigin = 0, role?: RoleCode) {
    const lesson = LocalStore.getRecord<ReportedLesson>('autoReportData');
    if (!lesson) return undefined;
    // Cleared before the request goes out, so a second call finds no record and sends nothing. The
    // price is that a report whose request fails is not sent again.
    LocalStore.clearData('autoReportData');
    return entranceHttp.post<{ id?: string }>('log/qv.big_class.user.feedback_add', {
      content,
      app_id: lesson.appId,
      lesson_id: lesson.lessonId,
      user_id: userId,
      origin_type: originType,
      tt: 1,
      role,
    });
  }

  getErrorReport(id: string) {
    return entranceHttp
      .post<{ content: string }[]>('log/qv.big_class.user.get_feedback', { id })
      .then(listOf);
  }

  getQuickQuestions() {
    return entranceHttp.post<Record<string, string[]>>('log/qv.big_class.common.question');
  }

  /**
   * The platform travels as a number: 2 on a Mac, 1 on anything else.
   */
  deviceDetection({ processor, storage, appId, sv }: DeviceFacts) {
    return entranceHttp.post<DeviceVerdict | undefined>('client/qv.big_class.check_machine_notice', {
      systemVersion: sv,
      storage,
      type: isMac ? 2 : 1,
      processor,
      app_id: appId,
    });
  }
}
