import { serviceAddresses } from '@common/environment';
import { CLIENT_VERSION, type PageName } from '@common/pages';
import type { Client } from '../client';

const TIMEOUT_MS = 10_000;

type Fields = Record<string, unknown>;

/** Form encoding as the report service reads it: an empty text is written as two quotes. */
function encodeReport(fields: Fields): string {
  return Object.entries(fields)
    .filter(([, value]) => value !== undefined && value !== null)
    .map(
      ([key, value]) =>
        `${encodeURIComponent(key)}=${value === '' ? '""' : encodeURIComponent(String(value))}`,
    )
    .join('&');
}

/** Tells the platform what happened to a live or a class when its page no longer can. */
export async function postReport(
  { store, config }: Pick<Client, 'store' | 'config'>,
  page: PageName,
  fields: Fields,
): Promise<string> {
  const body = encodeReport({
    app_id: store.getSingleData('public_class_app_id'),
    alive_id: store.getSingleData('public_class_alive_id'),
    user_id: store.getSingleData('real_user_id'),
    report_type: 5,
    referer: `${page}/${CLIENT_VERSION}`,
    user_agent: '',
    kpi_key: '',
    ...store.getData('isUseBeauty', 'virtualBgState'),
    client: 11,
    kpi_client: 3,
    ...fields,
  });
  const response = await fetch(serviceAddresses(config.read(['environment', 'platform'])).liveReport, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!response.ok) throw new Error(`The report service answered ${response.status}`);
  return await response.text();
}
