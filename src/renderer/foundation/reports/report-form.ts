import { maskSecrets } from '@common/masking';
import { BridgeBase } from '../bridge/bridge-base';

const TIMEOUT_MS = 10_000;
const ipc = new BridgeBase();

/** Lists as `name[]`, records as `params[role]`; null and undefined add nothing. */
function appendTo(form: FormData, name: string, value: unknown): void {
  if (value === null || value === undefined) return;
  if (Array.isArray(value)) value.forEach((item) => appendTo(form, `${name}[]`, item));
  else if (typeof value === 'object') {
    for (const [key, field] of Object.entries(value)) appendTo(form, `${name}[${key}]`, field);
  } else form.append(name, String(value));
}

/** Fire and forget: failures are logged only, so that reporting never affects the page. */
export async function sendReport(buildReport: () => object): Promise<void> {
  try {
    const form = new FormData();
    for (const [name, value] of Object.entries(maskSecrets(buildReport()))) appendTo(form, name, value);
    await fetch(ipc.getServiceAddress('liveReport'), {
      method: 'POST',
      body: form,
      credentials: 'include',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
  } catch (error) {
    console.warn('A report was not sent', error);
  }
}
