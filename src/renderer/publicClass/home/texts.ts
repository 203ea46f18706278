import { ownTexts } from '@foundation/language';

export const homeText = ownTexts({
  endFailed: {
    zh: '结束直播失败，直播将先暂停',
    en: 'The live could not be ended. It is paused instead',
  },
  notInside: {
    zh: '进房服务异常，请尝试关闭直播间重新进入。',
    en: 'The room could not be entered again. Please close it and come back',
  },
});
