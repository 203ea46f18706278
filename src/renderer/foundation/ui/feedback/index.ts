export { default as ReportDialog } from './ReportDialog.vue';
export type { UploadFile } from './attachments';
export { useReportLog, type ReportContent, type ReportOrigin } from './report-log';
