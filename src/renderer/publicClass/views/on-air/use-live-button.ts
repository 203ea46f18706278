/*
 * Drives the button that starts, takes over or ends a live. A press either calls the given `stop`
 * or goes through `start`, which looks for obstacles, asks before another presenter is replaced,
 * and then hands over to the `run` service. What becomes of the live is told by events of that
 * service, which are turned into toasts here. `btnLoading` spans the service call and blocks
 * further presses meanwhile.
 */
import { computed, ref, watch } from 'vue';
import { endWithScope } from '@foundation/utilities/end-with-scope';
import { failureText } from '@foundation/http';
import { t } from '@foundation/language';
import { publicClassReport } from '@foundation/reports';
import { isConfirmed, toast, type Toast } from '@foundation/ui';
import { usePublicClass } from '../../page';
import {
  useMulTeachersModule,
  usePublicClassStore,
  useRoomModule,
  useStatusBarModule,
  teacherNamed,
} from '../../store';
import { onAirText } from './texts';

/** The one control that starts the live, takes it over, and leads to its end. */
export function useLiveButton(stop: () => void) {
  const { services } = usePublicClass();
  const live = usePublicClassStore();
  const room = useRoomModule();
  const bar = useStatusBarModule();
  const teachers = useMulTeachersModule();
  const btnLoading = ref(false);
  // The warning about a microphone that is off stays open by itself, so its handle is kept: it is
  // closed when the microphone goes on, or before a new one replaces it.
  let quietMicrophone: Toast | undefined;

  const label = computed(() => t(live.inClass ? 'l_endLiveBtn' : 'l_startLiveBtn'));
  // A service that isn't ready blocks the start only; a running live can still be ended.
  const whyNot = computed(() => (bar.serviceNotReady && !live.inClass ? t('l_serviceFailToStartlive') : ''));

  // Returns the first reason that applies, or undefined. A missing microphone is an obstacle only
  // in mode 'empty'; with any other mode, or with a microphone, the start goes on.
  function obstacle(): string | undefined {
    const { deviceId } = services.quorvoTrtc.devices.getCurrentMicDevice();
    if (bar.getCurrentMode === 'empty' && !deviceId) return onAirText('noDevice');
    if (bar.isUnusualNetwork) return t('l_networkIsUnusual');
    return room.roomEnd ? onAirText('hasEnded') : undefined;
  }

  /** Somebody else presents: he would lose the live. */
  async function isTakeOverWanted(name: string | undefined): Promise<boolean> {
    const presenter = name ? teacherNamed(name) : t('l_OtherPresenter');
    const isWanted = await isConfirmed({
      title: t(live.isDaviv ? 'davivConfirm' : 'liveConfirm'),
      message: presenter + t('l_beNewPresenterConfirm'),
    });
    if (isWanted) services.sensorsLogService.click('确认');
    return isWanted;
  }

  async function start(): Promise<void> {
    const reason = obstacle();
    if (reason) {
      toast.error(reason);
      return;
    }
    services.sensorsLogService.click('开始上课');
    // Read once, before the question: the same value decides on the question, the report and the
    // call, even if the store changes while the teacher is asked.
    const { otherPresenter } = teachers;
    if (otherPresenter && !(await isTakeOverWanted(otherPresenter.name))) return;
    if (!otherPresenter && !room.isRoundTable) publicClassReport({ content: '开始直播' });
    btnLoading.value = true;
    try {
      await (otherPresenter ? services.run.takeOver() : services.run.start());
      // The live runs by now; what follows is just the hint about the microphone. The `finally`
      // below is passed on this way out, too.
      if (bar.micOn) return;
      quietMicrophone?.close();
      quietMicrophone = toast.warning(t('closeMicTip'), { stay: true });
    } catch (error) {
      // Whoever has lost the live meanwhile reads so in a dialog.
      if (!services.run.isOut && !room.roomEnd) toast.error(failureText(error, t('l_justFailedStartLive')));
    } finally {
      // Also reached after a failure; otherwise `press` would ignore the button from then on.
      btnLoading.value = false;
    }
  }

  function press(): void {
    if (btnLoading.value || whyNot.value) return;
    if (live.inClass) stop();
    else void start();
  }

  watch(
    () => bar.micOn,
    (isOn) => isOn && quietMicrophone?.close(),
  );
  endWithScope(
    services.run.on('confirmed', (byThisTeacher) => {
      // At a round table the start is announced whoever made it, elsewhere only to the teacher who
      // did.
      if (byThisTeacher || room.isRoundTable) toast.success(t('l_startClassSuccess'));
    }),
    // The others are told again when some of them may not have heard of it.
    services.run.once('gotLive', () => toast.success(t('l_gotRight'))),
    services.run.on('lostPreview', (name) =>
      toast.warning(teacherNamed(name) + t('l_switchConfirm') + t('l_previewSuspend')),
    ),
    services.run.on('takeOverUntold', () => toast.warning(onAirText('takeOverUntold'))),
    services.run.on('pushUnknown', () => toast.warning(onAirText('notOut'))),
  );

  return { label, whyNot, btnLoading, press };
}
