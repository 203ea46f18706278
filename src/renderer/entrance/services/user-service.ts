import type { UserRecord } from '@common/records';
import type { SettingsRecord } from '@common/settings';
import { entranceIpc } from '@foundation/bridge';
import { RoleConstants } from '@foundation/constants';
import { FailureCodes, failureText, HttpFailure } from '@foundation/http';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { latestOnly } from '@foundation/utilities';
import { QrLogin } from '@platform/qr-login';
import type { EntranceStore } from '../store';
import { entranceText } from '../texts';
import { entranceHttp } from './entrance-http';
import { POLL_LIMIT, startPoll } from './poll';
import { serverAddress } from './server-address';
import { LoginStates, UserCommands, type LoginState } from './user-commands';
import type { LoginFields, PasswordFields, QrConfiguration } from './user-records';

const { LOGGED_IN, LOGGED_OUT, UNCONFIRMED } = LoginStates;
/** Waiting for a scan goes on: not linked yet, or a break in the connection. */
const NOT_BOUND_YET: unknown[] = [1, FailureCodes.NO_ANSWER, FailureCodes.UNREADABLE];
const CHECK_LOGIN = 'open/qv.big_class.wechat.training_login';
const REPORT_TOPIC = 'preStartLive:entrance';
/** Failures of the server or network, which don't mean that the login is invalid. */
const TROUBLE: unknown[] = [FailureCodes.NO_ANSWER, FailureCodes.UNREADABLE, 199];

/** The logged-in user: logging in and out, the account, and reports in his name. */
export class UserService extends UserCommands {
  /** The last check of the login got no answer that counts: the stored token may still be good. */
  isServerSilent = false;

  private unionId: string;
  private role: number | undefined;
  private loginState: LoginState;
  /** Answers for an outdated code are ignored. */
  private readonly beginLoginCode = latestOnly();
  private readonly beginBindCode = latestOnly();
  private stopLoginPoll = () => {};
  private stopBindWechatPoll = () => {};

  constructor(private readonly store: EntranceStore) {
    super();
    const { token = '', unionid = '', role } = entranceIpc.getLoginData();
    this.token = token;
    this.unionId = unionid;
    this.role = role;
    this.loginState = token ? UNCONFIRMED : LOGGED_OUT;
  }

  /** A login that was found after the page began; false when the user has logged in himself. */
  takeLogin(token: string): boolean {
    if (this.loginState !== LOGGED_OUT) return false;
    this.token = token;
    this.loginState = UNCONFIRMED;
    return true;
  }

  /** The next check asks the server again; false while one is under way. */
  doubtLogin(): boolean {
    if (this.loginState !== LOGGED_IN) return false;
    this.loginState = UNCONFIRMED;
    return true;
  }

  async checkLoginState(): Promise<boolean> {
    if (this.loginState !== UNCONFIRMED) return this.loginState === LOGGED_IN;
    const { token } = this;
    try {
      const user = await entranceHttp.post<UserRecord>(CHECK_LOGIN, { token });
      this.isServerSilent = false;
      // The user may have logged in again during the request.
      if (token !== this.token) return this.checkLoginState();
      this.keepUser(user);
      return true;
    } catch (error) {
      this.isServerSilent = error instanceof HttpFailure && TROUBLE.includes(error.code);
      return false;
    }
  }

  /** Shows a code in the element and waits for its scan. Gives "success" or what went wrong. */
  async getQrCode(containerId: string): Promise<unknown> {
    this.stopLoginPoll();
    const isLatest = this.beginLoginCode();
    try {
      const { token, ...configuration } = await this.getPreLoginInfo();
      if (!isLatest()) return 'success';
      showQrCode(containerId, configuration);
      this.pollLoginState(token);
      return 'success';
    } catch (error) {
      if (!isLatest()) return 'success';
      publicClassReport({ key: 'wechat_qrcode_failure', content: error, topic: REPORT_TOPIC });
      return error;
    }
  }

  clearLoginTimer(): void {
    this.beginLoginCode();
    this.stopLoginPoll();
  }

  async getBindWechatQrCode(containerId: string, phone?: string): Promise<void> {
    this.stopBindWechatPoll();
    const isLatest = this.beginBindCode();
    const configuration = await entranceHttp.post<QrConfiguration>('user/qv.big_class.get_bind_wx_qrcode', {
      token: this.token,
    });
    if (!isLatest()) return;
    showQrCode(containerId, configuration);
    this.pollBindWechatState(phone);
  }

  private pollBindWechatState(phone?: string): void {
    this.stopBindWechatPoll = startPoll({
      ask: async (count) => {
        if (count === POLL_LIMIT) throw new Error(entranceText('bindWechatTimeout'));
        await entranceHttp.post('user/qv.big_class.phone_check_wx_bind', { phone: phone || undefined });
      },
      onAnswer: () => this.emit('bindWechat-callback', true),
      onFailure: (error) => {
        if (error instanceof HttpFailure && NOT_BOUND_YET.includes(error.code)) return;
        this.clearBindWechatTimer();
        this.emit('bindWechat-callback', false, failureText(error));
      },
    });
  }

  clearBindWechatTimer(): void {
    this.beginBindCode();
    this.stopBindWechatPoll();
  }

  async getUserInfo(): Promise<UserRecord> {
    const { token } = this;
    const user = await entranceHttp.post<UserRecord>(CHECK_LOGIN);
    // Ignore the answer when the user has logged out meanwhile.
    if (token === this.token) this.keepUser(user);
    return user;
  }

  /**
   * Applies a change of the account at once and then loads the server's record. Lists are worth asking for
   * after that: linking can give the account another union id.
   */
  async accountChanged(change: Partial<UserRecord>): Promise<void> {
    this.store.changeUserInfo({ ...this.store.userInfo, ...change });
    await this.getUserInfo().catch((error: unknown) => console.warn('The account was not loaded', error));
  }

  async login(fields: LoginFields) {
    try {
      const answer = await entranceHttp.post<{ token: string; unionid: string }>(
        'open/qv.big_class.login',
        fields,
      );
      this.token = answer.token;
      this.unionId = answer.unionid;
      this.loginState = UNCONFIRMED;
      // Clear the data of a previous user.
      this.store.changeUserInfo({});
      this.storeLogin('');
      return answer;
    } catch (error) {
      publicClassReport({ key: 'phone_login_failure', content: error, topic: REPORT_TOPIC });
      throw error;
    }
  }

  /** Rejects when the server refuses; the user is still logged in then. */
  async logout(): Promise<void> {
    await entranceHttp.post('open/qv.big_class.wechat.logout');
    this.token = '';
    this.loginState = LOGGED_OUT;
    entranceIpc.clearLoginData();
  }

  changePassword(fields: PasswordFields) {
    const phone = this.store.userInfo.phone_number ?? '';
    return entranceHttp.post('user/qv.big_class.set_password', { ...fields, token: this.token, phone });
  }

  /** Without a role it changes between teacher and student. */
  switchRole(role?: number): void {
    this.role = role ?? (this.role === RoleConstants.TEACHER ? RoleConstants.STUDENT : RoleConstants.TEACHER);
    entranceIpc.setClientRole(this.role);
  }

  getUserRole(): number | undefined {
    return this.role;
  }

  getUnionId(): string {
    return this.unionId;
  }

  private pollLoginState(token: string): void {
    this.stopLoginPoll = startPoll({
      ask: () => entranceHttp.post<UserRecord>(CHECK_LOGIN, { token }),
      onAnswer: (user) => {
        this.keepUser({ ...user, token: user.token || token });
        this.emit('login-callback', LOGGED_IN);
      },
      onFailure: (_error, isOver) => this.emit('login-callback', isOver ? UNCONFIRMED : LOGGED_OUT),
    });
  }

  private keepUser(user: UserRecord): void {
    this.token = user.token || this.token;
    this.unionId = user.unionid;
    this.loginState = LOGGED_IN;
    this.storeLogin(user.headimgurl, {
      bUserId: user.b_user_id ?? '',
      openid: user.openid,
      nickname: user.nickname,
      wx_avatar: user.headimgurl,
    });
    this.store.changeUserInfo(user);
  }

  private storeLogin(avatar: string, more: Partial<SettingsRecord> = {}): void {
    entranceIpc.setLoginData(this.role, this.token, avatar, this.unionId);
    LocalStore.setData({ unionId: this.unionId, ...more });
    this.store.setUnionId(this.unionId);
  }
}

function showQrCode(containerId: string, configuration: QrConfiguration): void {
  new QrLogin({
    self_redirect: true,
    id: containerId,
    href: serverAddress('/static/css/wxLogin.css'),
    ...configuration,
  });
}
