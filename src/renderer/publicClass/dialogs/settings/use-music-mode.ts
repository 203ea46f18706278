/*
 * Reads whether music mode is on and switches it. The teacher's own value wins over the shop's,
 * which `loadShopSwitches` stores under `musicQuality`; switching writes only the teacher's, so a
 * later answer about the shop leaves it alone.
 */
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { LocalStore } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { AudioQuality } from '@platform/av-engine/constants';
import { usePublicClass } from '../../page';

const { TRTCAudioQualityMusic: MUSIC, TRTCAudioQualityDefault: USUAL } = AudioQuality;

/** The microphone's sound as it is, or without noise. The teacher's own choice goes before the shop's. */
export function useMusicMode() {
  const { quorvoTrtc } = usePublicClass().services;
  const stored = LocalStore.getData('musicQualityLocal', 'musicQuality');
  // A plain value taken at the call: `setMusicMode` doesn't change an `isOn` that was handed out
  // before.
  const isOn = Number(stored.musicQualityLocal || stored.musicQuality) === MUSIC;

  function setMusicMode(isWanted: boolean): void {
    publicClassReport({ typeName: 'common_active', content: `手动切换音乐模式${isWanted}` });
    LocalStore.setData({ musicQualityLocal: isWanted ? MUSIC : USUAL });
    quorvoTrtc.restartLocalAudio();
    toast.success(t('l_musicTxt') + t(isWanted ? 'l_MicOn' : 'l_MicOff'));
  }
  return { isOn, setMusicMode };
}
