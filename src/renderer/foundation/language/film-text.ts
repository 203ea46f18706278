/*
 * Messages for videos whose pictures or sound can’t be played, which `ownTexts` returns in the
 * window's language.
 */
import { ownTexts } from './index';

export const filmText = ownTexts({
  unplayable: {
    zh: '视频画面无法播放，请转换为 H.264 编码的 mp4',
    en: 'The pictures of this video can’t be played. Convert it to an mp4 with H.264',
  },
  mute: {
    zh: '视频的声音无法播放，请将音频转换为 AAC 编码',
    en: 'The sound of this video can’t be played. Convert it to AAC',
  },
});
