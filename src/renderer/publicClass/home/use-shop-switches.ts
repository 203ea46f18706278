/*
 * Asks which switches the shop has, stores them in the settings and in the room and beauty stores,
 * and starts the effects. A failed first request delays none of this: the effects start without
 * the switches, and `askAgain` repeats the request afterwards. `apply` is the one place where an
 * answer is spread, for the first try and the late one alike.
 */
import { untilAccepted } from '@foundation/http';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { toast } from '@foundation/ui';
import { AudioQuality } from '@platform/av-engine/constants';
import { usePublicClass } from '../page';
import { shopCommands } from '../services/api';
import { useBeautyModule, useRoomModule } from '../store';
import { homeText } from './texts';

/**
 * The names go to the server as they are and are also the keys of `Answer`, so a new switch is
 * added here and read in `apply`.
 */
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

/**
 * Plain sound goes before low quality: with both switches on the result is the music quality, with
 * neither the default.
 */
const soundQuality = (isPlain: boolean, isLow: boolean) => {
  if (isPlain) return AudioQuality.TRTCAudioQualityMusic;
  return isLow ? AudioQuality.TRTCAudioQualitySpeech : AudioQuality.TRTCAudioQualityDefault;
};

type Answer = Record<(typeof SWITCHES)[number], boolean>;

/** Loads the shop's switches. Until they come everything is as usual, and nothing waits for a second try. */
export async function loadShopSwitches(): Promise<void> {
  const { services, ipc } = usePublicClass();
  const { effects, run } = services;
  const room = useRoomModule();
  const beauty = useBeautyModule();
  const report = (api_msg: object) =>
    services.quorvoErrorReport.report({
      api_url: '_live_client_sever/_live_client/is_in_special_menu',
      api_msg,
    });
  // Nothing that the teacher is told at the entry waits for the server, but for the question after a crash.
  beauty.adviceFinished = !LocalStore.getSingleData('isCrashPublicClass');
  const ask = () => shopCommands.isInGrayList([...SWITCHES]);

  function apply(answer: Answer): void {
    report({ res: answer });
    const musicQuality = soundQuality(answer.client_close_3A, answer.client_use_lowAudioQuality);
    // The shop's value has a key of its own, so it doesn't overwrite the `musicQualityLocal` that
    // a teacher has chosen.
    LocalStore.setData({ musicQuality });
    room.isMacOpenDeskAudio = answer.client_macOpen_deskAudio;
    room.isInRedPacketGray = answer.client_close_redPacket;
    room.isInLotteryGray = answer.client_close_lottery;
    room.clientUseHighDefinition = answer.client_use_highDefinition;
    room.isGrayBeauty = answer.is_gray_beauty;
    beauty.abvbUserConfig = answer.is_gray_beauty;
  }

  /** Effects that run by then stay. */
  async function askAgain(): Promise<void> {
    // Asked anew at each use, as the teacher may leave while the requests go on.
    const isWanted = () => !run.isOut;
    apply(await untilAccepted(ask, isWanted));
    if (beauty.abvbUserConfig) await effects.followAccount();
  }

  let isLate = false;
  try {
    const answer = await ask();
    apply(answer);
    if (answer.customBeauty) beauty.disabledAdvancedBeauty();
  } catch (error) {
    ipc.consoleLog(error, 'warn');
    report({ err: String(error) });
    // Remembered instead of repeated here, because the effects below would have to wait for the
    // second answer.
    isLate = true;
  }
  // The plug-in doesn't know these processors.
  if (SystemInfo.isAppleSilicon()) beauty.disabledAdvancedBeauty();
  if (!(await effects.start())) toast.warning(homeText('noBackground'));
  // The returned promise lasts until the late try is over: whoever awaits it waits for that too.
  // Its failure ends in the log.
  if (isLate) await askAgain().catch(ipc.logFailure);
}
