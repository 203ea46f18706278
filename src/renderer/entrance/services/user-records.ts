/** Parameters of the login frame that shows a code. */
export interface QrConfiguration {
  appid: string;
  scope: string;
  redirect_uri: string;
  state: string;
}

export type LoginFields =
  { phone: string; type: 1; phone_code: string } | { phone: string; type: 2; password: string };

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
