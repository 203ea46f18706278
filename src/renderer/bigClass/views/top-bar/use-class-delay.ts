import { watch, type Ref } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { useRootStore, useScreenShareModule } from '@classroom/store';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { dismissConfirm, isConfirmed, toast } from '@foundation/ui';
import { HALF_HOUR_SECONDS } from '@foundation/utilities/time';
import { useClassroom } from '../../page';
import { CLASS_QUESTION, useColleagues } from './colleagues';
import { topBarText } from './texts';
import { usePlannedEnd } from './use-end-notice';

/**
 * Five minutes before the end the teaching side is asked whether the class shall go on. The question stays, and the
 * class runs on, until somebody answers.
 */
export function useClassDelay(isOverTime: Readonly<Ref<boolean>>) {
  const { services, ipc } = useClassroom();
  const { courseManage, quorvoTim, user } = services;
  const root = useRootStore();
  const end = usePlannedEnd();
  /** Extensions left, while the status bar asks about them. */
  let timesInBar = 0;

  const { memberOf, ownMember, tellStaff } = useColleagues({
    delayClass(_data, senderId) {
      void courseManage.readEnd().catch(ipc.logFailure);
      toast.success(`${nameOf(senderId)} ${t('c_delay30')}`);
      dismissConfirm(CLASS_QUESTION);
      answerStatusBar(true);
    },
    notDelayClass({ stopTime }, senderId) {
      dismissConfirm(CLASS_QUESTION);
      answerStatusBar(false);
      toast.success(`${nameOf(senderId)} ${t('c_setAutoEnd').replace('{x}', () => stopTime)}`);
    },
  });
  const nameOf = (userId: string) => memberOf(userId)?.user_name ?? '';

  /** While the own screen is shared the status bar shows the question. */
  function answerStatusBar(data: boolean): void {
    timesInBar = 0;
    ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'class-delay-tip', { type: 'response', data });
  }

  const titleOf = (times: number) => {
    if (isOverTime.value) return topBarText('prolongLate');
    return t(times === 1 ? 'c_only5IsExtend2' : 'c_only5IsExtend');
  };
  const buttonsOf = (times: number) => ({
    confirmText: t(times === 1 ? 'c_30mEndClass' : 'c_extend30'),
    confirmTip: times === 1 ? topBarText('lastExtension') : '',
    cancelText: t('c_igone'),
  });

  function askInStatusBar(times: number): void {
    timesInBar = times;
    const data = { title: titleOf(times), ...buttonsOf(times), times };
    ipc.sendToTargetWindow('bigClassScreenShareStatusBar', 'class-delay-tip', { type: 'confirm', data });
  }
  watch(isOverTime, () => timesInBar > 0 && askInStatusBar(timesInBar));

  /** `times`: extensions left. While the own screen is shared the question stands in the status bar. */
  async function responseClassDelay(times: number, isShareEnding = false): Promise<void> {
    if (!user.isStaff() || root.afterClass) return;
    if (useScreenShareModule().getIsSelfScreenSharing && !isShareEnding) {
      askInStatusBar(times);
      return;
    }
    timesInBar = 0;
    const isWanted = await isConfirmed({
      // Read anew as the planned end passes.
      get title() {
        return titleOf(times);
      },
      ...buttonsOf(times),
      buttonRightDown: true,
      isShadowClose: false,
      confirmType: CLASS_QUESTION,
    });
    if (!isWanted) await cancleClassDelay();
    else if (root.afterClass) toast.warning(t('c_cannotDelay'));
    else await handClassDelay();
  }

  async function handClassDelay(): Promise<void> {
    answerStatusBar(true);
    try {
      await courseManage.delayClass(HALF_HOUR_SECONDS);
    } catch (refusal) {
      toast.error(failureText(refusal));
      return;
    }
    toast.success(t('c_delaySuccess'));
    tellStaff({ action: 'delayClass', operationObject: ownMember() });
  }

  async function cancleClassDelay(): Promise<void> {
    answerStatusBar(false);
    // The server would end the class at once.
    if (isOverTime.value) return;
    try {
      await courseManage.delayClass(0);
    } catch (refusal) {
      toast.error(failureText(refusal));
      return;
    }
    toast.success(end.text());
    const stopTime = end.clock();
    tellStaff({ action: 'notDelayClass', operationObject: ownMember(), stopTime });
  }

  endWithScope(
    quorvoTim.on('class-delay-tips', (times) => void responseClassDelay(times)),
    ipc.registerIpcEvent('class-delay-callback', (answer) => {
      if (answer === true) void handClassDelay();
      else if (answer === false) void cancleClassDelay();
      // The status bar closes and gives its question back.
      else void responseClassDelay(answer, true);
    }),
  );
}
