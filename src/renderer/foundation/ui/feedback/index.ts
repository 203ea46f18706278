export { default as ReportDialog } from './ReportDialog.vue';
export type { UploadFile } from './attachments';
export type { ReportType } from './report';
export { useReportLog, type ErrorReport, type ReportContent, type ReportOrigin } from './report-log';
