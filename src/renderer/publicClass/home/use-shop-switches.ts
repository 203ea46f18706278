import { untilAnswered } from '@foundation/http';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { AudioQuality } from '@platform/av-engine/constants';
import { usePublicClass } from '../page';
import { shopCommands } from '../services/api';
import { useBeautyModule, useRoomModule } from '../store';
import { homeText } from './texts';

const SWITCHES = [
  'client_macOpen_deskAudio',
  'customBeauty',
  'client_close_3A',
  'client_close_redPacket',
  'client_close_lottery',
  'client_use_highDefinition',
  'is_gray_beauty',
  'client_use_lowAudioQuality',
] as const;

const soundQuality = (isPlain: boolean, isLow: boolean) => {
  if (isPlain) return AudioQuality.TRTCAudioQualityMusic;
  return isLow ? AudioQuality.TRTCAudioQualitySpeech : AudioQuality.TRTCAudioQualityDefault;
};

/** Loads the shop's switches; when the server refuses, everything stays as usual. */
export async function loadShopSwitches(): Promise<void> {
  const { services, ipc } = usePublicClass();
  const room = useRoomModule();
  const beauty = useBeautyModule();
  const report = (api_msg: object) =>
    services.quorvoErrorReport.report({
      api_url: '_live_client_sever/_live_client/is_in_special_menu',
      api_msg,
    });
  // Nothing that the teacher is told at the entry waits for the server, but for the question after a crash.
  beauty.adviceFinished = !LocalStore.getSingleData('isCrashPublicClass');
  try {
    const answer = await untilAnswered(
      () => shopCommands.isInGrayList([...SWITCHES]),
      () => !services.run.hasLeft,
    );
    report({ res: answer });
    const musicQuality = soundQuality(answer.client_close_3A, answer.client_use_lowAudioQuality);
    LocalStore.setData({ musicQuality });
    room.isMacOpenDeskAudio = answer.client_macOpen_deskAudio;
    room.isInRedPacketGray = answer.client_close_redPacket;
    room.isInLotteryGray = answer.client_close_lottery;
    room.clientUseHighDefinition = answer.client_use_highDefinition;
    room.isGrayBeauty = answer.is_gray_beauty;
    beauty.abvbUserConfig = answer.is_gray_beauty;
    if (answer.customBeauty) beauty.disabledAdvancedBeauty();
  } catch (error) {
    ipc.consoleLog(error, 'warn');
    report({ err: String(error) });
  }
  // The plug-in doesn't know these processors.
  if (SystemInfo.isAppleSilicon()) beauty.disabledAdvancedBeauty();
  if (!(await services.effects.start())) toast.warning(homeText('noBackground'));
}
