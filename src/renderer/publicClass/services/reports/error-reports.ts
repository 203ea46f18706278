import { maskSecrets } from '@common/masking';
import { encodeForm } from '@foundation/utilities/form';
import { publicClassIpc } from '../../bridge';
import { me, ownLive } from '../api';

const REPORT_DELAY_MS = 2000;
const LONGEST_REPORT_MS = 1000;
const API_REPORT = 2;
/** The code of what is no failure. */
const HAPPENED = 200;
const COMMON = { page: 'alive_room', alive_type: 2, user_role: 1, client: 8, entry: 0, entry_type: 0 };

interface ApiReport {
  /** A path of the server, or the name of an event. */
  api_url: string;
  api_code?: number | string;
  api_msg?: unknown;
  api_type?: string;
  api_is_success?: 0 | 1;
}

/**
 * `quorvoErrorReport`: what the live's services did and ran into. Told by the address of a picture, never waited
 * for; the log file has it, too.
 */
export class LiveErrorReports {
  private readonly address = publicClassIpc.getServiceAddress('liveErrors');
  /** Kept until they have settled: the browser drops pictures that nobody holds. */
  private readonly running = new Set<HTMLImageElement>();

  report({ api_msg, ...given }: ApiReport): void {
    const words = typeof api_msg === 'string' ? api_msg : JSON.stringify(maskSecrets(api_msg));
    publicClassIpc.consoleLog(`${given.api_url}: ${words ?? given.api_code ?? ''}`, 'info');
    const record = {
      common_data: { ...COMMON, ...ownLive(), ...me() },
      report_type: API_REPORT,
      api_data: { ...maskSecrets(given), api_msg: words },
    };
    setTimeout(() => this.send(encodeForm(record)), REPORT_DELAY_MS);
  }

  /** Reports an event of a service whenever it comes. */
  listener(api_url: string) {
    return (...[api_msg]: unknown[]): void => this.report({ api_url, api_code: HAPPENED, api_msg });
  }

  private send(query: string): void {
    const picture = new Image();
    this.running.add(picture);
    const end = () => {
      clearTimeout(timer);
      this.running.delete(picture);
    };
    const timer = setTimeout(() => {
      end();
      picture.src = '';
    }, LONGEST_REPORT_MS);
    picture.onload = end;
    picture.onerror = end;
    picture.src = `${this.address}?${query}`;
  }
}
