/**
 * Keys of the settings store that more than one process reads. Values are any JSON value; keys that
 * carry an id in their name (`isFirstEnterRoom-<room id>` …) are allowed beside these.
 */
export interface KnownSettings {
  sv: string;
  sw: string;
  dn: string;
  token: string;
  /** 0 teacher, 1 student, 2 assistant. */
  role: number;
  avatar: string;
  unionid: string;
  /** Stays after log-out, like `bUserId`: names the account's folder. */
  unionId: string;
  bUserId: string;
  openid: string;
  nickname: string;
  wx_avatar: string;
  /** 0 WeChat, 1 phone. */
  loginType: number;
  real_user_id: string;
  language: 'zh' | 'en';
  /** Page name → content id; rewritten when a window opens, not when one closes. */
  currentWindowIds: Record<string, number>;
  shareRecordWindowId: number;
  shareRecordCrashed: number;
  /** JSON text of the lesson record of the open big class. */
  bigClass: string;
  /** JSON text of the live record of the open public class. */
  publicClass: string;
  isDisableCloseBigClass: number;
  isDisableClosePublicClass: number;
  isCrashBigClass: boolean;
  isCrashPublicClass: boolean;
  isDisableGPU: number;
  liveStreamFlag: string | null;
  public_class_app_id: string;
  public_class_alive_id: string;
  public_class_enter_arr: string[];
  privateKey: string;
  isRegisterBecomeTeacher: boolean;
  showBecomeTeacher: boolean;
  autoReport: boolean;
  /** JSON text {lessonId, appId}. */
  autoReportData: string;
  reportQuestion: { id: string; timeStamp: number; isUploadedLog: boolean };
  unUploadedLogsReports: { id: string; timeStamp: number; originType: number }[];
  user_is_bindPhone: unknown;
  noviceStatus: unknown;
  showFileDishWarningTip: unknown;
  checkedVersion: string;
  changePasswordCode: string;
  dontShowLackOfPerformanceDialogAgainList: Record<string, boolean>;
  file_key_list: string[];
  selfUserInfo: { user_id: string; role: number };
  /** JSON text {enable, level}. */
  AECConfig: string;
  updateEvent: boolean;
  isUseBeauty: unknown;
  virtualBgState: string;
}

export type SettingsRecord = KnownSettings & Record<string, unknown>;
