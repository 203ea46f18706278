/**
 * Types of stored values. Settings outlive client versions and can be edited, so each is checked when it is
 * read.
 */
type Check<Value> = (value: unknown) => value is Value;

const text: Check<string> = (value) => typeof value === 'string';
const number: Check<number> = (value) => typeof value === 'number';
const flag: Check<boolean> = (value) => typeof value === 'boolean';
const anything: Check<unknown> = (_value): _value is unknown => true;
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function oneOf<const Value>(...values: Value[]): Check<Value> {
  return (value): value is Value => values.includes(value as Value);
}

function textOr<Other>(other: Other): Check<string | Other> {
  return (value): value is string | Other => value === other || text(value);
}

function listOf<Value>(check: Check<Value>): Check<Value[]> {
  return (value): value is Value[] => Array.isArray(value) && value.every(check);
}

/** Any keys, values of one type. */
function mapOf<Value>(check: Check<Value>): Check<Record<string, Value>> {
  return (value): value is Record<string, Value> => isRecord(value) && Object.values(value).every(check);
}

function record<Fields extends object>(checks: {
  [Name in keyof Fields]: Check<Fields[Name]>;
}): Check<Fields> {
  return (value): value is Fields =>
    isRecord(value) && Object.entries<Check<unknown>>(checks).every(([name, check]) => check(value[name]));
}

/**
 * Keys of the settings store that more than one process reads, with the type of their value. Keys that
 * carry an id in their name (`isFirstEnterRoom-<room id>` …) are allowed beside these, with any JSON value.
 */
const SETTINGS = {
  sv: text,
  sw: text,
  dn: text,
  token: text,
  /** 0 teacher, 1 student, 2 assistant. */
  role: number,
  avatar: text,
  unionid: text,
  /** Stays after log-out, like `bUserId`: names the account's folder. */
  unionId: text,
  bUserId: text,
  openid: text,
  nickname: text,
  wx_avatar: text,
  /** 0 WeChat, 1 phone. */
  loginType: number,
  real_user_id: text,
  language: oneOf('zh', 'en'),
  /** Page name → content id; rewritten when a window opens, not when one closes. */
  currentWindowIds: mapOf(number),
  shareRecordWindowId: number,
  shareRecordCrashed: number,
  /** JSON text of the lesson record of the open big class. */
  bigClass: text,
  /** JSON text of the live record of the open public class. */
  publicClass: text,
  isDisableCloseBigClass: number,
  isDisableClosePublicClass: number,
  isCrashBigClass: flag,
  isCrashPublicClass: flag,
  isDisableGPU: number,
  liveStreamFlag: textOr(null),
  public_class_app_id: text,
  public_class_alive_id: text,
  public_class_enter_arr: listOf(text),
  privateKey: text,
  isRegisterBecomeTeacher: flag,
  showBecomeTeacher: flag,
  autoReport: flag,
  /** JSON text {lessonId, appId}. */
  autoReportData: text,
  reportQuestion: record<{ id: string; timeStamp: number; isUploadedLog: boolean }>({
    id: text,
    timeStamp: number,
    isUploadedLog: flag,
  }),
  unUploadedLogsReports: listOf(
    record<{ id: string; timeStamp: number; originType: number }>({
      id: text,
      timeStamp: number,
      originType: number,
    }),
  ),
  user_is_bindPhone: anything,
  noviceStatus: anything,
  showFileDishWarningTip: anything,
  checkedVersion: text,
  changePasswordCode: text,
  dontShowLackOfPerformanceDialogAgainList: mapOf(flag),
  file_key_list: listOf(text),
  selfUserInfo: record<{ user_id: string; role: number }>({ user_id: text, role: number }),
  /** JSON text {enable, level}. */
  AECConfig: text,
  updateEvent: flag,
  isUseBeauty: anything,
  virtualBgState: text,
  /**
   * Messages that were being written. What a page puts into its `localStorage` reaches the disk
   * seconds later, too late when the browser or the computer fails.
   */
  discussionDraft: anything,
  liveDraft: anything,
};

export type KnownSettings = {
  [Key in keyof typeof SETTINGS]: (typeof SETTINGS)[Key] extends Check<infer Value> ? Value : never;
};

export type SettingsRecord = KnownSettings & Record<string, unknown>;

/** Validates the types of known keys: gives the valid entries and the keys of the others. */
export function checkSettings(given: Record<string, unknown>): {
  sound: Partial<SettingsRecord>;
  unsound: string[];
} {
  const checks: Record<string, Check<unknown>> = SETTINGS;
  const isSound = ([key, value]: [string, unknown]) => !Object.hasOwn(checks, key) || checks[key]!(value);
  const entries = Object.entries(given);
  return {
    sound: Object.fromEntries(entries.filter(isSound)) as Partial<SettingsRecord>,
    unsound: entries.filter((entry) => !isSound(entry)).map(([key]) => key),
  };
}
