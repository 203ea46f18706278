import { onMounted, onScopeDispose } from 'vue';
import { LocalStore } from '@foundation/settings';
import { useReportLog, type ReportContent, type ReportOrigin } from '@foundation/ui/feedback';
import { fileMd5 } from '@foundation/utilities';
import { useEntrance } from '../page';
import { useEntranceStore } from '../store';

const ARCHIVE_NAME = 'Log.zip';
const BIG_CLASS_ORIGIN = 1;
const CLASS_OVER_REPORT = {
  report_file: { image_list: [], video_list: [] },
  report_text: ['课程结束自动上报'],
} as const;

/**
 * The main process packs the client's logs when a report asks for them; the course home uploads the
 * archive and puts its address into the report. What fails is tried again at the next start.
 */
export function useLogUpload(getOriginType: () => ReportOrigin) {
  const { ipc, services } = useEntrance();
  const store = useEntranceStore();
  const { sendReportLog } = useReportLog((...report) => services.user.errorReport(...report));

  async function uploadLog(data: Uint8Array | undefined, onStored: (address: string) => Promise<unknown>) {
    if (!data?.length) throw new Error('There are no logs to upload');
    const file = new File([new Uint8Array(data)], ARCHIVE_NAME);
    const named = Object.assign(file, { md5: await fileMd5(file) });
    await services.courseWareService.uploadFile(named, {
      success: (address) => void onStored(address).catch(logFailure),
      error: logFailure,
    });
  }

  const logFailure = (error: unknown) => ipc.consoleLog(error);

  async function attachTo(id: string, originType: ReportOrigin, address: string): Promise<void> {
    const [report] = await services.user.getErrorReport(id);
    if (!report) throw new Error(`There is no report ${id}`);
    const content: ReportContent = { ...JSON.parse(report.content), log_file: address };
    await services.user.errorReportUpdate(id, originType, JSON.stringify(content));
    const waiting = LocalStore.getSingleData('unUploadedLogsReports') ?? [];
    LocalStore.setData({ unUploadedLogsReports: waiting.filter((entry) => entry.id !== id) });
  }

  onScopeDispose(
    ipc.registerIpcEvent('readFileDone', ({ data, id, originType = 0 }) => {
      const attach = async (address: string) => id && attachTo(id, originType as ReportOrigin, address);
      uploadLog(data, attach).catch(logFailure);
    }),
  );
  onScopeDispose(
    ipc.registerIpcEvent('autoReadFileDone', ({ data, userId }) => {
      uploadLog(data, async (address) => {
        const content = JSON.stringify({ ...CLASS_OVER_REPORT, log_file: address });
        await services.user.autoErrorReport(content, userId, BIG_CLASS_ORIGIN);
      }).catch(logFailure);
    }),
  );
  onScopeDispose(
    ipc.registerIpcEvent('auto-report', () => {
      sendReportLog(undefined, store.userInfo.unionid ?? '', getOriginType()).catch(logFailure);
    }),
  );
  onMounted(() => {
    for (const { timeStamp, id, originType } of LocalStore.getSingleData('unUploadedLogsReports') ?? [])
      ipc.reportXLog({ timeStamp, id, originType });
  });
}
