/*
 * Describes the data of login, phone binding, reports and device checks, and maps each user
 * command to one request through the client inherited from Model. UserModel stores nothing:
 * tokens, phones and lessons come in as arguments, and answers go back unchanged. The order of
 * calls is therefore up to the caller, who takes the token from getPreLoginInfo and passes it to
 * the commands that need it.
 */
import type { RoleCode, UserRecord } from '@common/records';
import { isMac } from '@foundation/utilities';
import { Model } from './model';

/** What the login frame needs to show a code. */
export interface QrConfiguration {
  appid: string;
  scope: string;
  redirect_uri: string;
  state: string;
}

/**
 * The type decides which secret goes along: 1 with an SMS code, 2 with a password. Checking it
 * lets TypeScript narrow to the right fields.
 */
export type LoginFields =
  { phone: string; type: 1; phone_code: string } | { phone: string; type: 2; password: string };

/**
 * changePassword sends these names as they are, confirem_password included, so renaming a field
 * here changes the request.
 */
export interface PasswordFields {
  password: string;
  confirem_password: string;
  phone_code: string;
}

export interface DeviceFacts {
  processor: string;
  /** GB, with its fraction. */
  storage: number;
  appId: string;
  sv: string;
}

/** An empty answer lets the user in. */
export interface DeviceVerdict {
  need_weak_alert?: number;
  can_enter_live?: number;
  help_center_url?: string;
}

/** Where a report comes from: 0 lives, 1 big classes, 2 the file drive. */
export type ReportOrigin = number;

export interface ReportedLesson {
  appId: string;
  lessonId: string;
}

/**
 * Because the token is an argument throughout, two flows with different tokens can run side by
 * side without overwriting each other.
 */
export class UserModel extends Model {
  /**
   * The token in the answer is the one that checkLandingState takes to ask about this code.
   */
  getPreLoginInfo() {
    return this.http.get<QrConfiguration & { token: string }>('open/qv.big_class.wechat.get_config');
  }

  /**
   * Same command as getUserInfo, but it names a token explicitly, so it can ask about a login that
   * is not yet the current one.
   */
  checkLandingState(token: string) {
    return this.http.post<UserRecord>('open/qv.big_class.wechat.training_login', { token });
  }

  getUserInfo() {
    return this.http.post<UserRecord>('open/qv.big_class.wechat.training_login');
  }

  getGphCodeInfo(token: string) {
    return this.http.post('other/qv.big_class.other.get_verify_code', { token });
  }

  getVerifyCode() {
    return this.http.post('other/qv.big_class.other.get_verify_code');
  }

  /**
   * Four strings in a row: TypeScript won't notice if code and token change places. The same goes
   * for the SMS code and token of bindPhone and checkPhoneSms.
   */
  getSmsCode(phone: string, code: string, token: string, nationCode: string) {
    const fields = { phone, code, token, nation_code: nationCode };
    return this.http.post('other/qv.big_class.other.send_sms_code', fields);
  }

  getNotVerifySmsCode(phone: string, nationCode: string) {
    const fields = { phone, nation_code: nationCode };
    return this.http.post('other/qv.big_class.other.send_sms_code_not_verify', fields);
  }

  bindPhone(phone: string, smsCode: string, token: string) {
    return this.http.post('user/qv.big_class.bind_phone_number', { phone, token, phone_code: smsCode });
  }

  /**
   * Unlike getPreLoginInfo, the answer is typed without a token, so the caller goes on with the
   * one passed in.
   */
  getPreBindWechatInfo(token: string) {
    return this.http.post<QrConfiguration>('user/qv.big_class.get_bind_wx_qrcode', { token });
  }

  /** Rejects with code 1 while the account is not bound. */
  checkBindWechatState(phone?: string, token?: string) {
    // With || an empty string also becomes undefined, so a caller can pass '' for whichever of the
    // two it lacks.
    return this.http.post('user/qv.big_class.phone_check_wx_bind', {
      phone: phone || undefined,
      token: token || undefined,
    });
  }

  /**
   * Answers the new token and union id but saves neither; keeping them is the caller's task.
   */
  login(fields: LoginFields) {
    return this.http.post<{ token: string; unionid: string }>('open/qv.big_class.login', fields);
  }

  logout() {
    return this.http.post('open/qv.big_class.wechat.logout');
  }

  checkPhoneSms(phone: string, smsCode: string, token: string) {
    return this.http.post('user/qv.big_class.check_phone_sms_code', { token, phone, phone_code: smsCode });
  }

  changePassword(fields: PasswordFields & { token: string; phone: string }) {
    return this.http.post('user/qv.big_class.set_password', fields);
  }

  errorReport(content: string, userId = '', originType: ReportOrigin = 0) {
    const fields = { content, user_id: userId, origin_type: originType };
    return this.http.post<{ id?: string }>('log/qv.big_class.user.feedback_add', fields);
  }

  errorReportUpdate(id: string, originType: ReportOrigin, content: string) {
    const fields = { id, content, origin_type: originType };
    return this.http.post('log/qv.big_class.user.feedback_update', fields);
  }

  /**
   * Uses the same command as errorReport and adds the lesson, the role and tt. The lesson is
   * required: finding it, and seeing that it is reported only once, is left to the caller.
   */
  autoErrorReport(
    content: string,
    userId: string,
    originType: ReportOrigin,
    role: RoleCode | undefined,
    { appId, lessonId }: ReportedLesson,
  ) {
    return this.http.post<{ id?: string }>('log/qv.big_class.user.feedback_add', {
      content,
      app_id: appId,
      lesson_id: lessonId,
      user_id: userId,
      origin_type: originType,
      tt: 1,
      role,
    });
  }

  /**
   * Passed on as it came, so the caller has to cope with an answer that is no list.
   */
  getErrorReport(id: string) {
    return this.http.post<{ content: string }[]>('log/qv.big_class.user.get_feedback', { id });
  }

  getQuickQuestions() {
    return this.http.post<Record<string, string[]>>('log/qv.big_class.common.question');
  }

  /**
   * Renames sv to systemVersion and appId to app_id, and adds the platform: 2 on a Mac, 1
   * elsewhere.
   */
  deviceDetection({ processor, storage, appId, sv }: DeviceFacts) {
    return this.http.post<DeviceVerdict | undefined>('client/qv.big_class.check_machine_notice', {
      systemVersion: sv,
      storage,
      type: isMac ? 2 : 1,
      processor,
      app_id: appId,
    });
  }
}
