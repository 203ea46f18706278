/*
 * Holds the notices about entering, closing, effects and background in Chinese and English, which
 * callers fetch by key through `homeText`.
 */
import { ownTexts } from '@foundation/language';

/**
 * The keys are used by the closing, the entry, the service notices and the shop's switches: a
 * renamed key has to change there too.
 */
export const homeText = ownTexts({
  endFailed: {
    zh: '结束直播失败，直播已先暂停',
    en: 'The live could not be ended. It is paused instead',
  },
  notOpened: {
    zh: '直播间初始化失败，请检查网络或者稍后再试。',
    en: 'The live could not be opened. Please check the network or try again later',
  },
  notPushed: {
    zh: '查询当前直播推流状态异常，请退出直播间重试',
    en: 'The live does not reach the viewers. Please leave the room and try again',
  },
  noBackground: {
    zh: '虚拟背景图片已丢失，观众将看到你身后的环境',
    en: 'The picture of your virtual background is lost. Viewers see the room behind you',
  },
  effectsLost: {
    zh: '虚拟背景和美颜已停止工作，观众看到的是摄像头原画面',
    en: 'Background and beauty have stopped working. Viewers see the plain camera picture',
  },
  notInside: {
    zh: '进房服务异常，请尝试关闭直播间重新进入。',
    en: 'The room could not be entered again. Please close it and come back',
  },
});
