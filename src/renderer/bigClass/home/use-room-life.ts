import { onScopeDispose, ref, shallowRef, watch } from 'vue';
import { useRootStore } from '@classroom/store';
import { LessonStates } from '@foundation/constants';
import { HttpFailure, isUnanswered } from '@foundation/http';
import { bigClassKpiReport } from '@foundation/reports';
import { dismissConfirm } from '@foundation/ui';
import { useClassroom } from '../page';

/** Delay before an ended class is left, so that its last pictures and messages can still be seen. */
const FAREWELL_MS = 20_000;
/** Questions that have no sense after the class. */
const CLASS_QUESTIONS = ['close-after-class', 'close-stop-screen-share', 'offlineConfirm'];

/** Enters the room once the services know what this class is, and leaves it when the class is over. */
export function useRoomLife() {
  const { services } = useClassroom();
  const root = useRootStore();

  /** The classroom is shown. */
  const layoutState = ref(false);
  const isInitSuccessful = ref(true);
  /** Why the server lets this user not in; empty when it could not be asked. */
  const refusal = ref('');
  /** Replay of a lesson that was over when this page was opened. */
  const lookBackUrl = ref('');
  /** Settles once the class's messages come and go, or are known not to. */
  const entered = shallowRef(Promise.resolve());

  function fail(step: string, error: unknown, kpi_key: 'init' | 'imInit'): void {
    bigClassKpiReport({ api_msg: step, report_content: describe(error) }, { kpi_key });
    if (error instanceof HttpFailure && !isUnanswered(error)) refusal.value = error.msg;
    isInitSuccessful.value = false;
  }

  function start(): void {
    if (root.afterClass) return;
    bigClassKpiReport({ api_msg: 'initOptionsCallback' }, { kpi_key: 'init' });
    bigClassKpiReport({ api_msg: 'initRoom' }, { kpi_key: 'imInit' });
    try {
      entered.value = services.initRoom();
    } catch (error) {
      fail('isInitSuccessful初始化失败2', error, 'imInit');
      return;
    }
    layoutState.value = true;
    entered.value.catch((error) => fail('isInitSuccessful初始化失败1', error, 'imInit'));
  }

  function endLesson(): void {
    layoutState.value = false;
    CLASS_QUESTIONS.forEach(dismissConfirm);
    if (!services.courseManage.isAfterClassByClick()) {
      lookBackUrl.value = services.courseManage.getLookBackUrl();
      return;
    }
    services.learnReport.stopSendDot();
    services.quorvoBoard?.destroy();
    services.quorvoBoard = undefined;
    setTimeout(() => {
      services.quorvoTrtc.exitRoom('afterClass');
      void services.quorvoTim.quitClassroom().then(() => services.quorvoTim.logout());
    }, FAREWELL_MS);
  }

  onScopeDispose(services.on('initOptionsError', (error) => fail('initOptionsError', error, 'init')));
  onScopeDispose(services.on('initOptionsCallback', start));
  watch(
    () => root.lessonState,
    (state) => state === LessonStates.AFTER_CLASS && endLesson(),
    { immediate: true },
  );

  bigClassKpiReport({ api_msg: 'initOptions' }, { kpi_key: 'init' });
  const optionsReady = services.initOptions();

  return { layoutState, isInitSuccessful, refusal, lookBackUrl, entered, optionsReady };
}

const describe = (error: unknown): string =>
  JSON.stringify(error instanceof Error ? { ...error, message: error.message } : error);
