/*
 * Gathers ticked questions, free text and attachments into one report and sends it on request. A
 * press passes the debounce, then the checks in send(), then useSubmit, which lets one request run
 * at a time. The page's own functions store the files and the report, while useReportLog has the
 * logs collected afterwards. The dialog closes only after success; a failure keeps its content for
 * another try.
 */
import { computed, ref } from 'vue';
import { t, type TextKey } from '../../language';
import { trackScope } from '../../utilities/end-with-scope';
import { immediateDebounce } from '../../utilities/rate-limits';
import { useSubmit } from '../loading/use-submit';
import { toast } from '../toast/toast';
import { useAttachments, type UploadFile } from './attachments';
import { useReportLog, type ErrorReport, type ReportOrigin } from './report-log';

export type ReportType = 'alive' | 'big_class';

export interface ReportDialogProps {
  reportType?: ReportType;
  userId?: string;
  /** How this page stores pictures and videos. */
  uploadFile: UploadFile;
  /** How this page stores the report. */
  errorReport: ErrorReport;
}

const ORIGIN_TYPES: Record<ReportType, ReportOrigin> = { alive: 0, big_class: 1 };
const SEND_WAIT_MS = 1000;

/** The content of a problem report, and its way to the server. */
export function useReport(props: Readonly<Required<ReportDialogProps>>, close: () => void) {
  const warn = (key: TextKey) => toast.warning(t(key));
  const questions = ref<string[]>([]);
  const text = ref('');
  const isHere = trackScope();

  const attachments = useAttachments((...values) => props.uploadFile(...values), warn);
  const { sendReportLog } = useReportLog((...values) => props.errorReport(...values));

  // Text of spaces alone doesn't count, but a file counts as soon as it is listed, even while it
  // is uploading; send() deals with that case separately.
  const canSend = computed(
    () => questions.value.length > 0 || text.value.trim() !== '' || attachments.list.length > 0,
  );

  const { loading: isSending, submit } = useSubmit(
    async () => {
      await sendReportLog(
        {
          report_file: {
            image_list: attachments.addressesOf('image'),
            video_list: attachments.addressesOf('video'),
          },
          report_text: [...questions.value, text.value],
          log_file: '',
        },
        props.userId,
        ORIGIN_TYPES[props.reportType],
      );
      toast.success(t('SendSuccessHandler'));
      close();
    },
    () => toast.error(t('c_reportFailed')),
  );

  function send(): void {
    // Ignore a debounced press after the report was sent.
    if (!isHere() || !canSend.value) return;
    // An unfinished upload stops the whole report, so it can't leave without a file that the user
    // sees in the list.
    if (attachments.isLoading.value) warn('uploadingAlert');
    else void submit();
  }

  return { questions, text, attachments, canSend, isSending, send: immediateDebounce(send, SEND_WAIT_MS) };
}
