import type { RoleCode } from '@common/records';
import { LocalStore } from '@foundation/settings';
import { TinyEventEmitter } from '@foundation/utilities';
import type { DeviceFacts, ReportedLesson, ReportOrigin, UserModel } from './user-model';

/** Not confirmed: a stored token that nobody has checked yet, or a code that ran out. */
export const LoginStates = { LOGGED_IN: 0, LOGGED_OUT: 1, UNCONFIRMED: -1 } as const;
export type LoginState = (typeof LoginStates)[keyof typeof LoginStates];

interface UserEvents {
  /** After every answer about the QR code on the login page. */
  'login-callback': [state: LoginState];
  'bindWechat-callback': [isBound: boolean, message?: string];
}

/** What the server is asked in the user's name and nothing here has to remember. */
export class UserCommands extends TinyEventEmitter<UserEvents> {
  protected token = '';

  constructor(protected readonly userModel: UserModel) {
    super();
  }

  /** For servers that want a picture code before they send an SMS: the picture, then the SMS. */
  async getGphCodeInfo() {
    const { token } = await this.userModel.getPreLoginInfo();
    this.token = token;
    return this.userModel.getGphCodeInfo(token);
  }

  getVerifyCode() {
    return this.userModel.getVerifyCode();
  }

  getSmsCode(phone: string, pictureCode: string, nationCode: string) {
    return this.userModel.getSmsCode(phone, pictureCode, this.token, nationCode);
  }

  getNotVerifySmsCode(phone: string, nationCode: string) {
    return this.userModel.getNotVerifySmsCode(phone, nationCode);
  }

  bindPhone(phone: string, smsCode: string) {
    return this.userModel.bindPhone(phone, smsCode, this.token);
  }

  checkPhoneSms(phone: string, smsCode: string) {
    return this.userModel.checkPhoneSms(phone, smsCode, this.token);
  }

  errorReport(content: string, userId?: string, originType?: ReportOrigin) {
    return this.userModel.errorReport(content, userId, originType);
  }

  errorReportUpdate(id: string, originType: ReportOrigin, content: string) {
    return this.userModel.errorReportUpdate(id, originType, content);
  }

  /** Reports the class that has just ended; without one it sends nothing. */
  async autoErrorReport(content: string, userId = '', originType: ReportOrigin = 0, role?: RoleCode) {
    const lesson = LocalStore.getRecord<ReportedLesson>('autoReportData');
    if (!lesson) return undefined;
    LocalStore.clearData('autoReportData');
    return this.userModel.autoErrorReport(content, userId, originType, role, lesson);
  }

  getErrorReport(id: string) {
    return this.userModel.getErrorReport(id);
  }

  getQuickQuestions() {
    return this.userModel.getQuickQuestions();
  }

  deviceDetection(facts: DeviceFacts) {
    return this.userModel.deviceDetection(facts);
  }
}
