/*
 * Completes stored error reports with their logs, and handles the other log events of the main
 * process. After mounting, finishReports drops entries that are too old and takes the rest one at
 * a time: it asks for an archive, readFileDone brings the bytes, and attachTo writes the uploaded
 * file's address into the report. The uploads map joins the two halves, holding under each
 * report's id the function that lets the loop go on. An entry leaves the settings only through age
 * or after the server has accepted the changed report. The listeners end with the component's
 * scope.
 */
import { onMounted, onScopeDispose } from 'vue';
import { LOGS_KEPT_DAYS } from '@common/log-days';
import type { SettingsRecord } from '@common/settings';
import { LocalStore } from '@foundation/settings';
import { useReportLog, type ReportContent, type ReportOrigin } from '@foundation/ui/feedback';
import { fileMd5 } from '@foundation/utilities';
import { trackScope } from '@foundation/utilities/end-with-scope';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

const ARCHIVE_NAME = 'Log.zip';
const BIG_CLASS_ORIGIN = 1;
/**
 * In milliseconds, because it is compared with a report's timeStamp and Date.now().
 */
const LOGS_KEPT_MS = LOGS_KEPT_DAYS * 86_400_000;
/** An archive that could not be packed never comes. */
const LONGEST_PACKING_MS = 60_000;
const CLASS_OVER_REPORT = {
  report_file: { image_list: [], video_list: [] },
  report_text: ['课程结束自动上报'],
} as const;

type WaitingReport = NonNullable<SettingsRecord['unUploadedLogsReports']>[number];

/**
 * The main process packs the client's logs when a report asks for them; the course home uploads the
 * archive and puts its address into the report. What fails is tried again at the next start.
 */
export function useLogUpload(getOriginType: () => ReportOrigin) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const { sendReportLog } = useReportLog((...report) => services.user.errorReport(...report));

  /** Gives the archive's address. */
  async function uploadLog(data: Uint8Array | undefined): Promise<string> {
    // A missing or empty archive is rejected before anything is sent; the callers log it, and a
    // waiting report keeps its entry.
    if (!data?.length) throw new Error('There are no logs to upload');
    const file = new File([new Uint8Array(data)], ARCHIVE_NAME);
    const named = Object.assign(file, { md5: await fileMd5(file) });
    return new Promise((success, reject) => {
      // An error marked as repeated leaves the promise pending, so a later success can still
      // settle it. The catch below covers a call that fails without using the callbacks.
      const error = (reason: unknown, isRepeated: boolean) => isRepeated || reject(reason);
      services.courseWareService.uploadFile(named, { success, error }).catch(reject);
    });
  }

  const logFailure = (error: unknown) => ipc.consoleLog(error);

  async function attachTo(id: string, originType: ReportOrigin, address: string): Promise<void> {
    const [report] = await services.user.getErrorReport(id);
    if (!report) throw new Error(`There is no report ${id}`);
    // The address comes after the spread so that it replaces the old log_file, while the user's
    // own text stays.
    const content: ReportContent = { ...JSON.parse(report.content), log_file: address };
    await services.user.errorReportUpdate(id, originType, JSON.stringify(content));
    // Runs only after the server has taken the update; an earlier failure leaves the entry in
    // place.
    keepWaiting((entry) => entry.id !== id);
  }

  const waitingReports = () => LocalStore.getSingleData('unUploadedLogsReports') ?? [];

  // Reads the stored list at the time of the call, so reports added while an upload was running
  // are not lost, and writes only if an entry was dropped.
  function keepWaiting(isKept: (entry: WaitingReport) => boolean): void {
    const waiting = waitingReports();
    const kept = waiting.filter(isKept);
    if (kept.length < waiting.length) LocalStore.setData({ unUploadedLogsReports: kept });
  }

  /** Report id → who waits for the end of its upload. */
  const uploads = new Map<string, (upload: Promise<void>) => void>();
  onScopeDispose(
    ipc.registerIpcEvent('readFileDone', ({ data, id = '', originType = 0 }) => {
      // The catch belongs to the promise that is handed on, so a failed upload also lets the loop
      // continue. Without an id the archive is uploaded, but no report is changed.
      const upload = uploadLog(data)
        .then((address) => (id ? attachTo(id, originType as ReportOrigin, address) : undefined))
        .catch(logFailure);
      uploads.get(id)?.(upload);
    }),
  );
  onScopeDispose(
    ipc.registerIpcEvent('autoReadFileDone', ({ data, userId }) => {
      // Nothing is stored for these reports, so a failure is only logged.
      uploadLog(data)
        .then((address) => {
          const content = JSON.stringify({ ...CLASS_OVER_REPORT, log_file: address });
          return services.user.autoErrorReport(content, userId, BIG_CLASS_ORIGIN);
        })
        .catch(logFailure);
    }),
  );
  onScopeDispose(
    ipc.registerIpcEvent('auto-report', () => {
      sendReportLog(undefined, store.userInfo.unionid ?? '', getOriginType()).catch(logFailure);
    }),
  );

  /** The server refuses another teacher's report: that one waits for his login. */
  async function isOwn(id: string): Promise<boolean> {
    // Any failure counts as "not his", even one of the network: the report is skipped but stays
    // stored.
    const found = await services.user.getErrorReport(id).catch(() => []);
    return found.length > 0;
  }

  const isHere = trackScope();
  async function finishReports(): Promise<void> {
    keepWaiting(({ timeStamp }) => timeStamp > Date.now() - LOGS_KEPT_MS);
    for (const { timeStamp, id, originType } of waitingReports()) {
      const isWanted = await isOwn(id);
      // The user may have left during the request; without this check the loop would go on asking
      // for archives that no listener receives.
      if (!isHere()) return;
      if (!isWanted) continue;
      // The resolver is stored before the request, so the answer cannot miss it. Resolving with
      // the upload's promise makes the loop wait for its end, and the timer's later call then has
      // no effect: the 60 seconds limit the packing, not a slow upload.
      await new Promise<void>((resolve) => {
        uploads.set(id, resolve);
        setTimeout(resolve, LONGEST_PACKING_MS);
        ipc.reportXLog({ timeStamp, id, originType });
      });
    }
  }
  onMounted(() => void finishReports().catch(logFailure));
}
