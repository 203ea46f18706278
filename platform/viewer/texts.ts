/**
 * Holds the words of the viewers' page as pairs of Chinese and English and picks one of the two
 * languages for the whole page. The choice is made once, when the module loads, so another
 * language needs a new load. `t` then takes the chosen half of a pair and fills in its places in
 * braces. The order within a pair matters, because `t` reads it by index: 0 is Chinese, 1 is
 * English.
 */
const TEXTS = {
  loading: ['正在进入直播间…', 'Entering…'],
  noLive: ['找不到这场直播，请检查链接', 'There is no such live; please check the link'],
  elsewhere: ['你已在另一个页面观看这场直播', 'You are watching this live in another tab'],
  watchHere: ['在这里观看', 'Watch here'],
  reconnecting: ['连接中断，正在重新连接…', 'Connection lost, reconnecting…'],
  beforeStart: ['直播将于 {time} 开始', 'Starts at {time}'],
  soon: ['直播即将开始', 'Starting soon'],
  paused: ['老师暂时离开，请稍候', 'The teacher is away for a moment'],
  ended: ['直播已结束', 'This live has ended'],
  noPicture: ['老师关闭了摄像头', 'The camera is off'],
  noConnection: ['画面连接失败，正在重试…', 'No picture yet, trying again…'],
  playSound: ['点击播放声音', 'Turn the sound on'],
  muteSound: ['静音', 'Mute'],
  onAir: ['直播中', 'Live'],
  views: ['{count} 次观看', '{count} views'],
  help: ['看不到直播？', 'No picture?'],
  like: ['点赞', 'Like'],

  discussion: ['讨论', 'Chat'],
  goods: ['商品', 'Shop'],
  nobodySpoke: ['还没有人发言', 'Nobody has written yet'],
  newMessages: ['新消息', 'New messages'],
  teacher: ['讲师', 'Teacher'],
  question: ['问', 'Q'],
  saySomething: ['说点什么…', 'Say something…'],
  askSomething: ['向老师提问…', 'Ask the teacher…'],
  silenced: ['暂时不能发言', 'You cannot write at the moment'],
  ask: ['提问', 'Question'],
  send: ['发送', 'Send'],
  sendPicture: ['发送图片', 'Send a picture'],
  sending: ['发送中', 'Sending'],
  sendFailed: ['发送失败，点击重试', 'Not sent. Try again'],
  badPicture: [
    '请选择不超过 10 MB 的 jpg、png、gif 或 webp 图片',
    'Choose a jpg, png, gif or webp picture of up to 10 MB',
  ],
  close: ['关闭', 'Close'],
  openPicture: ['查看大图', 'Open the picture'],
  voice: ['语音', 'Voice message'],
  video: ['视频', 'Video'],
  file: ['文件', 'File'],
  otherKind: ['请在客户端查看这条消息', 'Open the app to see this message'],
  vote: ['投票', 'Vote'],
  voteEnded: ['投票已结束', 'The vote is over'],
  questionnaire: ['问卷', 'Questionnaire'],
  questionnaireEnded: ['问卷已停止收集', 'The questionnaire is closed'],
  redPacket: ['红包', 'Red packet'],
  prize: ['抽奖', 'Prize draw'],
  coupon: ['优惠券', 'Coupon'],

  applyVideo: ['申请视频连麦', 'Join with video'],
  applyVoice: ['申请语音连麦', 'Join with voice'],
  applied: ['已申请连麦，等待老师同意', 'Waiting for the teacher to let you in'],
  withdraw: ['取消申请', 'Withdraw'],
  invitedVideo: ['老师邀请你视频连麦', 'The teacher invites you to join with video'],
  invitedVoice: ['老师邀请你语音连麦', 'The teacher invites you to join with voice'],
  accept: ['接受', 'Accept'],
  refuse: ['拒绝', 'Decline'],
  connecting: ['正在接通…', 'Connecting…'],
  onStage: ['你正在连麦', 'You are on stage'],
  leaveStage: ['结束连麦', 'Leave the stage'],
  microphone: ['麦克风', 'Microphone'],
  camera: ['摄像头', 'Camera'],
  noDevice: [
    '无法打开摄像头或麦克风，请检查浏览器权限',
    'Camera or microphone cannot be opened; check the browser’s permissions',
  ],
  connectionEnded: ['连麦已结束', 'You have left the stage'],

  signIn: ['老师发起了签到', 'The teacher takes attendance'],
  sign: ['签到', 'I am here'],
  signed: ['已签到', 'Signed in'],
  seconds: ['{count} 秒', '{count} s'],
  failed: ['操作失败，请重试', 'That did not work, please try again'],
} satisfies Record<string, [zh: string, en: string]>;

/**
 * `satisfies` checks the pairs without widening the keys, so this is the union of the names above
 * and a misspelt key does not compile.
 */
export type ViewerText = keyof typeof TEXTS;

/** The client's preview names its language in the address; others have the browser's. */
const wanted = new URLSearchParams(globalThis.location?.search).get('lang') || globalThis.navigator?.language;
/**
 * `zh-CN` gives Chinese; `en-US` gives English, and so does `de`, since there is no third
 * language. Without a known language the page is Chinese; `Boolean` is needed for that, because
 * the pattern would test undefined as the word "undefined" and find it to be English.
 */
export const isEnglish = Boolean(wanted) && !/^(zh|cn)/i.test(wanted);

/**
 * `t('views', { count: 12 })` gives "12 views" in English. A place whose value is left out reads
 * "undefined", so callers must pass a value for each name in braces. The replacement is a
 * function, so a `$` within a value is inserted as it is.
 */
export function t(key: ViewerText, values: Record<string, string | number> = {}): string {
  return TEXTS[key][isEnglish ? 1 : 0]!.replace(/\{(\w+)\}/g, (_all, name) => String(values[name]));
}
