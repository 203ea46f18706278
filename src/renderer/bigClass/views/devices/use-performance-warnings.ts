/*
 * Collects packet loss, processor load, memory use and network quality in batches of five and
 * compares each average with its limit. One toast serves all four: a bad average opens it or
 * rewrites it, and a normal one closes it if it was about the same measure. During screen capture,
 * or once the user has silenced the tips, averages have no effect.
 */
import { onScopeDispose, watch } from 'vue';
import { useScreenShareModule } from '@classroom/store';
import { t, type TextKey } from '@foundation/language';
import { bigClassKpiReport } from '@foundation/reports';
import { LocalStore, SystemInfo } from '@foundation/settings';
import { toast, type Toast } from '@foundation/ui';
import type { EngineStatistics } from '@platform/av-engine';
import { useClassroom } from '../../page';
import type { PerformanceLimits } from '../../services/user-service';

const SAMPLES = 5;
const DAY_MS = 86_400_000;
const POOR_QUALITY = 3;
/**
 * In force until the service answers, and afterwards too if it fails or gives nothing.
 */
const DEFAULT_LIMITS: PerformanceLimits = { packetLossLimit: 30, storageLimitation: 100, cpuLimitation: 100 };

type Measure = 'loss' | 'memRate' | 'systemCpu' | 'networkQuality';
const UNSTABLE_NETWORK = {
  teacher: 'c_unstableNetwork_teacherSide',
  student: 'c_unstableNetwork_studentSide',
} as const;
const WARNINGS: Record<Measure, Record<'teacher' | 'student', TextKey>> = {
  loss: UNSTABLE_NETWORK,
  networkQuality: UNSTABLE_NETWORK,
  memRate: { teacher: 'c_highMemoryUsage_teacherSide', student: 'c_highMemoryUsage_studentSide' },
  systemCpu: { teacher: 'c_highCpuUsage_teacherSide', student: 'c_highCpuUsage_studentSide' },
};

/** Warns for as long as network, memory or processor are too weak for the class. */
export function usePerformanceWarnings() {
  const { services, ipc } = useClassroom();
  const { user, lesson, quorvoTrtc } = services;
  const share = useScreenShareModule();
  const { lessonId } = lesson.getLessonData('lessonId');
  // The lesson's id is in the key, so the silence holds for one lesson.
  const silencedKey = `${lessonId}_dontShowIsInBadSituationTostAgain`;
  const side = user.isTeacherRole() ? 'teacher' : 'student';

  const samples: Record<Measure, number[]> = { loss: [], memRate: [], systemCpu: [], networkQuality: [] };
  let limits = DEFAULT_LIMITS;
  let isSilenced = LocalStore.getSingleData(silencedKey) === true;
  let shown: Toast | undefined;
  let shownFor: Measure | undefined;

  // Zero counts as not given: a packetLossLimit of '40' becomes 40, but '0' becomes the default
  // 30.
  async function loadLimits(): Promise<void> {
    const given = await user.getBadSituationStandard();
    if (!given) return;
    // The limits may come as texts, or not at all.
    limits = {
      packetLossLimit: Number(given.packetLossLimit) || DEFAULT_LIMITS.packetLossLimit,
      storageLimitation: Number(given.storageLimitation) || DEFAULT_LIMITS.storageLimitation,
      cpuLimitation: Number(given.cpuLimitation) || DEFAULT_LIMITS.cpuLimitation,
    };
  }
  loadLimits().catch((error: unknown) => {
    ipc.consoleLog(`No limits for network, memory and processor: ${String(error)}`, 'warn');
  });

  // Built anew at each call, because loadLimits may replace the limits while samples come in.
  const limitOf = (measure: Measure): number =>
    ({
      loss: limits.packetLossLimit,
      memRate: limits.storageLimitation,
      systemCpu: limits.cpuLimitation,
      networkQuality: POOR_QUALITY,
    })[measure];

  function add(measure: Measure, value: number): void {
    const list = samples[measure];
    list.push(value);
    if (list.length < SAMPLES) return;
    // Batches don't overlap: samples 1 to 5 give one average, 6 to 10 the next. The old list lives
    // on for the report.
    samples[measure] = [];
    // Losses of 28, 30, 31, 29 and 33 average 30.2, which reaches the default limit of 30 and
    // warns.
    const average = Number((list.reduce((sum, one) => sum + one, 0) / SAMPLES).toFixed(2));
    if (share.getIsOpenScreenCapture || isSilenced) return;
    // Normal memory use must not close a warning about the processor, hence the check of shownFor
    // below.
    if (average >= limitOf(measure)) warn(measure, average, list);
    else if (shownFor === measure) shown?.close();
  }

  function warn(measure: Measure, average: number, dataList: number[]): void {
    const message = t(WARNINGS[measure][side]);
    const { totalMem } = SystemInfo.getSystemInformation();
    const data = { totalMem, average, dataList, badSituationStandard: limits };
    bigClassKpiReport({ report_content: JSON.stringify({ abnormal_key: measure, data, toast: message }) });
    // The latest bad measure takes over the open toast, and from then on its averages decide when
    // it closes.
    shownFor = measure;
    if (shown) {
      shown.message = message;
      return;
    }
    shown = toast.warning(message, {
      button: t('l_noMoreTips'),
      duration: DAY_MS,
      dontUseToastIpcSender: true,
      onOptionClick: silence,
      // Without this the next warning would only change the message of a toast that is gone.
      onClose: () => (shown = shownFor = undefined),
    });
  }

  function silence(): void {
    // The variable works at once, the stored value when the lesson is opened again.
    isSilenced = true;
    LocalStore.setData({ [silencedKey]: true });
    const choice = { timeStamp: Date.now(), dontShowTastAgain: true };
    bigClassKpiReport({ report_content: JSON.stringify(choice) });
  }

  async function judge({ upLoss, downLoss, systemCpu }: EngineStatistics): Promise<void> {
    add('loss', Math.max(upLoss, downLoss));
    add('systemCpu', systemCpu);
    // Comes last because it waits; the other two samples are added without delay.
    add('memRate', await SystemInfo.askMemRate());
  }

  const subscriptions = [
    quorvoTrtc.on('onStatistics', (statistics) => void judge(statistics)),
    quorvoTrtc.on('onNetworkQuality', ({ localQuality }) => add('networkQuality', localQuality.quality)),
  ];
  // Runs when a capture starts and when it ends; in between, add lets no new toast through.
  watch(
    () => share.getIsOpenScreenCapture,
    () => shown?.close(),
  );
  onScopeDispose(() => {
    subscriptions.forEach((stop) => stop());
    shown?.close();
  });
}
