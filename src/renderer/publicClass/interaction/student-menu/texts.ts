/*
 * Names the two kinds of invitation in both languages.
 */
import { ownTexts } from '@foundation/language';

export const studentMenuText = ownTexts({
  inviteVideo: { zh: '邀请视频连麦', en: 'Invite with video' },
  inviteVoice: { zh: '邀请语音连麦', en: 'Invite with voice' },
});
