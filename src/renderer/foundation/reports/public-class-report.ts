/*
 * Builds one flat report about a live from the caller's fields, stored ids and system data, and
 * hands it to `sendReport`. The building happens in a callback that runs inside the `try` of
 * `sendReport`, so a failure while reading settings or figures is logged there and doesn't reach
 * the caller. Nested values become JSON text first, since the form would otherwise split them into
 * a field for each member.
 */
import { maskSecrets } from '@common/masking';
import { CLIENT_VERSION } from '@common/pages';
import { LocalStore } from '../settings/local-store';
import { SystemInfo } from '../settings/system-info';
import { isMac } from '../utilities/platform';
import { plainFields } from './plain-fields';
import { sendReport } from './report-form';

/**
 * An undefined number adds nothing to the form, so such a report goes out without
 * `report_client_type`.
 */
const REPORT_KINDS = {
  client_error: 3,
  common_active: 4,
  network_active: 5,
  /** The operator has no number for it. */
  remote_user_leave_room: undefined,
} as const;

interface PublicClassReport {
  key?: string;
  topic?: string;
  /** "network_active" adds system metrics. */
  typeName?: keyof typeof REPORT_KINDS;
  content?: unknown;
  error?: unknown;
  params?: Record<string, unknown>;
  stasis?: unknown;
  api_msg?: string;
  api_code?: string | number;
  api_name?: string;
}

/**
 * An Error becomes its short text, such as "Error: no camera"; null and undefined become an empty
 * text, while 0 and false stay.
 */
function describe(content: unknown): unknown {
  if (content instanceof Error) return String(content);
  return typeof content === 'object' && content !== null ? jsonOf(content) : (content ?? '');
}

/**
 * Masks while the value still has its fields: the masking in `sendReport` gets only the finished
 * text.
 */
const jsonOf = (value: unknown): string => JSON.stringify(maskSecrets(plainFields(value)));

/**
 * Makes a blocking request for current figures. `memoryUsage` has kilobytes and `totalmem` bytes:
 * 16 GiB gives 16777216 and 17179869184.
 */
function machineFigures(stasis: unknown): Record<string, string> {
  const { cpus, totalMem, freeMem, swapTotal, swapFree } = SystemInfo.getFigures();
  const kilobytes = (bytes: number) => Math.round(bytes / 1024);
  return {
    stasis: JSON.stringify(stasis ?? ''),
    cpus: JSON.stringify([cpus[0], { core_num: cpus.length }]),
    memoryUsage: JSON.stringify({
      total: kilobytes(totalMem),
      free: kilobytes(freeMem),
      swapTotal,
      swapFree,
    }),
    totalmem: JSON.stringify(totalMem),
    freemem: JSON.stringify(freeMem),
  };
}

/** Events of a live and of entering one. */
export function publicClassReport(report: PublicClassReport): void {
  void sendReport(() => {
    const { typeName = 'common_active', error } = report;
    const stored = LocalStore.getData(
      'public_class_app_id',
      'public_class_alive_id',
      'real_user_id',
      'liveStreamFlag',
    );
    // Order matters in `params`: the caller's `params` replace the fields above them, but can't
    // replace the report kind or the machine figures, which are spread later.
    return {
      app_id: stored.public_class_app_id,
      alive_id: stored.public_class_alive_id,
      user_id: stored.real_user_id,
      trace_id: stored.liveStreamFlag,
      report_type: 5,
      referer: location.href,
      user_agent: navigator.userAgent,
      client: 10,
      kpi_client: 3,
      kpi_key: report.key,
      kpi_topic: report.topic ?? 'alive:common',
      params: {
        systemIsMac: isMac,
        systemVersion: SystemInfo.getRelease(),
        clientVersion: CLIENT_VERSION,
        report_content: describe(report.content),
        error_msg: error ? jsonOf(error) : '',
        mac_adress: SystemInfo.getDeviceMac(),
        api_msg: report.api_msg ?? '',
        api_code: report.api_code ?? '',
        api_name: report.api_name ?? '',
        ...report.params,
        report_client_type: REPORT_KINDS[typeName],
        ...(typeName === 'network_active' ? machineFigures(report.stasis) : {}),
      },
    };
  });
}
