/*
 * Finds the text to show after a custom message was sent or has failed, and the one for a device
 * error. Two tables lead from a message's kind to a single key or to one key for each case, and
 * the message's data picks the case. Kinds and codes without an entry give undefined.
 */
import { ImCustomMsgKinds as Kinds, type RightKind } from '@classroom/constants';
import { ownTexts, t, type TextKey } from '@foundation/language';

/** `auth`: the message's flag is set. A right is taken away then, a place on the podium is given. */
type Case = 'auth' | 'unAuth' | 'assistantAuth' | 'assistantUnAuth';
/**
 * Other kinds may be left out, but the type demands both texts for each right, so a new right
 * without them doesn't compile.
 */
type Texts<Text> = Partial<Record<number, Text | Partial<Record<Case, Text>>>> &
  Record<RightKind, Record<'auth' | 'unAuth', Text>>;

const failure = ownTexts({
  text: { zh: '发送失败', en: 'Failed to send' },
  recall: { zh: '撤销失败', en: 'Failed to recall' },
  takeBoard: { zh: '取消画板授权失败', en: 'Failed to withdraw the brush' },
  giveBoard: { zh: '授权画板失败', en: 'Failed to authorize the brush' },
  takeMicrophone: { zh: '禁用麦克风失败', en: 'Failed to disable the microphone' },
  giveMicrophone: { zh: '授权麦克风失败', en: 'Failed to enable the microphone' },
  takeCamera: { zh: '禁用摄像头失败', en: 'Failed to disable the camera' },
  giveCamera: { zh: '授权摄像头失败', en: 'Failed to enable the camera' },
  operation: { zh: '操作失败', en: 'Operation failed' },
  ontoPodium: { zh: '邀请学员上台失败', en: 'Failed to invite the student on stage' },
  offPodium: { zh: '操作学员下台失败', en: 'Failed to take the student off the stage' },
  staff: { zh: '通知其他老师失败', en: 'The other teachers could not be told' },
});

/**
 * No entry has assistant cases, so a failure concerning an assistant gets the general text.
 */
const FAILED: Texts<Parameters<typeof failure>[0]> = {
  [Kinds.TEXT_MSG]: 'text',
  [Kinds.CANCEL_TEXT_MSG]: 'recall',
  [Kinds.AUTH_BOARD_MSG]: { auth: 'takeBoard', unAuth: 'giveBoard' },
  [Kinds.AUTH_MIC_MSG]: { auth: 'takeMicrophone', unAuth: 'giveMicrophone' },
  [Kinds.AUTH_CAMERA_MSG]: { auth: 'takeCamera', unAuth: 'giveCamera' },
  [Kinds.UPTO_ON_BOARD_MSG]: 'operation',
  [Kinds.BATCH_ON_BOARD_MSG]: 'operation',
  [Kinds.UPTO_PLATFORM_MSG]: { auth: 'ontoPodium', unAuth: 'offPodium' },
  [Kinds.COUNTDOWN_MSG]: 'operation',
  [Kinds.REWARD_MSG]: 'operation',
  [Kinds.RANK_LIST_MSG]: 'operation',
  [Kinds.NOTIFICATION_TEACHER_MSG]: 'staff',
};

/**
 * Covers fewer kinds than FAILED: TEXT_MSG, for one, gives no text when it was sent.
 */
const SENT: Texts<TextKey> = {
  [Kinds.CANCEL_TEXT_MSG]: 'c_recalled',
  [Kinds.AUTH_BOARD_MSG]: { auth: 'c_cancelAuthorizedBrush', unAuth: 'c_authorizedBrush' },
  [Kinds.AUTH_MIC_MSG]: { auth: 'c_microphoneDisabled', unAuth: 'c_microphoneEnabled' },
  [Kinds.AUTH_CAMERA_MSG]: { auth: 'c_cameraDisabled', unAuth: 'c_cameraEnabled' },
  [Kinds.UPTO_PLATFORM_MSG]: {
    auth: 'c_studentOnStaged2',
    unAuth: 'c_studentDownstageed2',
    assistantAuth: 'c_onStageCanInteract',
    assistantUnAuth: 'c_downStageTA',
  },
};

/**
 * The keys are positive; deviceErrorText drops the sign before it looks here.
 */
const DEVICE_ERRORS: Partial<Record<number, TextKey>> = {
  1111: 'c_noWebcamDeteted',
  1112: 'c_accessCameraIsRejected',
  1301: 'c_failedToTurnOnTheCamera',
  1314: 'c_cameraUnauthorized',
  1316: 'c_cameraIsOccupiedByOtherSoftwares',
  1302: 'c_failedToTurnOnTheMicrophone',
  1317: 'c_microphoneUnauthorized',
  1319: 'c_microphoneIsOccupiedByOtherSoftwares',
  1321: 'c_failedToTurnOnSpeaker',
  10059: 'c_failedToStartAudio',
};

/** The fields of a custom message that decide which text is shown. */
export interface ToldMessage {
  type: number;
  data?: object | null;
}

/**
 * For UPTO_PLATFORM_MSG with flag 0 and an assistant, SENT gives 'c_downStageTA'. FAILED has no
 * such case, so the search falls back to 'offPodium'.
 */
function find<Text extends string>(texts: Texts<Text>, { type, data }: ToldMessage): Text | undefined {
  // Without data there is no text, not even for a kind with a single key such as TEXT_MSG.
  const entry = data ? texts[type] : undefined;
  // Returns a single key as it is, and undefined for a kind without an entry.
  if (typeof entry !== 'object') return entry;
  const { flag, userInfo } = data as { flag?: unknown; userInfo?: { is_assistant?: unknown } };
  // The flag counts by truthiness: 1 picks the 'auth' side, 0 or a missing flag the 'unAuth' side.
  const ofAssistant = userInfo?.is_assistant ? entry[flag ? 'assistantAuth' : 'assistantUnAuth'] : undefined;
  return ofAssistant ?? entry[flag ? 'auth' : 'unAuth'];
}

/** The text of a message's failure; undefined for the kinds that fail silently. */
export function sendFailText(message: ToldMessage): string | undefined {
  const key = find(FAILED, message);
  // A missing key is passed on as undefined and never reaches the translation.
  return key && failure(key);
}

export function sendSuccessText(message: ToldMessage): string | undefined {
  const key = find(SENT, message);
  return key && t(key);
}

/** The engine reports errors as negative codes. */
export function deviceErrorText(code: number): string | undefined {
  // Both -1314 and 1314 find 'c_cameraUnauthorized'.
  const key = DEVICE_ERRORS[Math.abs(code)];
  return key && t(key);
}
