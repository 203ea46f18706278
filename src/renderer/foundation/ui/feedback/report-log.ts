import { BridgeBase } from '../../bridge/bridge-base';
import { LocalStore } from '../../settings/local-store';

export interface ReportContent {
  report_file: { image_list: string[]; video_list: string[] };
  report_text: string[];
  /** Address of the log archive; the course home adds it later. */
  log_file: string;
}

/** Where it was reported: lives, big classes, the file drive. */
export type ReportOrigin = 0 | 1 | 2;

/** Stores a report on the server; its logs are collected when the answer has an `id`. */
export type ErrorReport = (
  content: string,
  userId: string,
  originType: ReportOrigin,
) => Promise<{ id?: string }>;

const AUTOMATIC_REPORT: ReportContent = {
  report_file: { image_list: [], video_list: [] },
  report_text: ['自动上报'],
  log_file: '',
};

const BIG_CLASS_ORIGIN = 1;

/** Reports with the client's logs, by the page's own way of storing a report. */
export function useReportLog(errorReport: ErrorReport) {
  const ipc = new BridgeBase();

  return {
    /** Rejects when the server refused the report; nothing is collected then. */
    async sendReportLog(
      content: ReportContent = AUTOMATIC_REPORT,
      userId: string,
      originType: ReportOrigin,
    ): Promise<void> {
      const timeStamp = Date.now();
      const { id } = (await errorReport(JSON.stringify(content), userId, originType)) ?? {};
      if (!id) return;
      const waiting = LocalStore.getSingleData('unUploadedLogsReports') ?? [];
      LocalStore.setData({
        reportQuestion: { id, timeStamp, isUploadedLog: false },
        unUploadedLogsReports: [...waiting, { id, timeStamp, originType }],
      });
      ipc.reportXLog({ timeStamp, id, originType });
    },

    /** Collects one day of logs without a report of the user. */
    sendAutoReportLog(userId: string): void {
      const timeStamp = Date.now();
      ipc.reportXLog({
        timeStamp,
        id: undefined,
        originType: BIG_CLASS_ORIGIN,
        type: 'autoReport',
        userId,
        day: 1,
      });
    },
  };
}
