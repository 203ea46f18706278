import type { ServerSection, ServerSettings } from '@common/environment';
import type { Envelope } from '@common/records';
import { BridgeBase } from '../bridge/bridge-base';
import { ErrorTypes, reportError, type ErrorType } from '../reports/error-queue';
import { LocalStore } from '../settings/local-store';
import { TinyEventEmitter } from '../utilities/emitter';
import { randomId } from '../utilities/text';
import { encodeForm } from '../utilities/form';
import { FailureCodes, HttpFailure, messageOf, type FailureRecord } from './http-failure';

interface HttpOptions {
  /** Send through the main process instead of from the page. */
  isMainNet?: boolean;
  /** Off: every path includes its host. */
  isAutoAddDomain?: boolean;
  /** Send the local configuration's `entranceGrayId` as `app_id`, where there is one. */
  isGray?: boolean;
  timeoutMs?: number;
}

/** Sent with every request, in this order. */
const COMMON_FIELDS = ['token', 'role', 'sv', 'sw', 'dn', 'real_user_id', 'language'] as const;
/** A request whose fields are login data as a whole. */
const NEVER_LOGGED = 'open/qv.big_class.wechat.training_login';
const SERVER_FAULT = 199;

const ipc = new BridgeBase();
const refusals = new TinyEventEmitter<{ login: [failure: HttpFailure] }>();

/** Calls the listener for every request that fails on an expired login; returns an unsubscribe function. */
export const onLoginRefused = (listener: (failure: HttpFailure) => void) => refusals.on('login', listener);

/**
 * HTTP client for one section of the environment: `await http.post<Timer>(path, fields)` resolves with the
 * `data` of the response or rejects with an `HttpFailure`. There are no retries.
 */
export class HttpClient {
  private readonly options: Required<HttpOptions>;
  private server?: Partial<ServerSettings>;
  private grayAppId?: string;

  constructor(
    private readonly section: ServerSection,
    options: HttpOptions = {},
  ) {
    this.options = { isMainNet: false, isAutoAddDomain: true, isGray: false, timeoutMs: 10_000, ...options };
  }

  /** Sends the fields as query parameters; the common fields are also added to the caller's record. */
  async get<Data = unknown>(path: string, fields: object = {}): Promise<Data> {
    const answer = this.options.isMainNet
      ? this.sendThroughMain('httpGet', path, fields)
      : this.sendFromPage(this.addressOf(path, fields), { method: 'GET' });
    return this.dataOf(path, await this.read<Data>(answer, path, fields));
  }

  /** `hostname` overrides the section's host for this request. */
  async post<Data = unknown>(path: string, fields: object = {}, hostname?: string): Promise<Data> {
    return this.dataOf(path, await this.read<Data>(this.sendPost(path, fields, hostname), path, fields));
  }

  /** For commands whose codes are results: resolves with the whole response, whatever its code. */
  postForEnvelope<Data = unknown>(path: string, fields: object = {}): Promise<Envelope<Data>> {
    return this.read(this.sendPost(path, fields), path, fields);
  }

  private sendPost(path: string, fields: object, hostname?: string): Promise<unknown> {
    if (this.options.isMainNet) return this.sendThroughMain('httpPost', path, fields);
    return this.sendFromPage(this.addressOf(path, {}, hostname), {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: encodeForm(fields),
    });
  }

  /** Lazy, so that loading a page sends no blocking request. */
  private getServer(): Partial<ServerSettings> {
    return (this.server ??= ipc.getConfig(this.section, 'hostname', 'port', 'protocol', 'isDomain'));
  }

  private getGrayAppId(): string {
    if (!this.options.isGray) return '';
    return (this.grayAppId ??= ipc.getLocalConfig('entranceGrayId').entranceGrayId ?? '');
  }

  private addressOf(path: string, query: object, givenHost?: string): string {
    const stored = LocalStore.getData('public_class_app_id', ...COMMON_FIELDS);
    const common = Object.fromEntries(COMMON_FIELDS.map((name) => [name, stored[name]]));
    Object.assign(query, { app_id: this.getGrayAppId() || stored.public_class_app_id }, common);
    const present = Object.entries(query).filter(([, value]) => value !== undefined && value !== null);
    const request = `${path}?${encodeForm(Object.fromEntries(present))}`;

    const { protocol, hostname, port, isDomain } = this.getServer();
    if (!this.options.isAutoAddDomain) return `${protocol}://${request}`;
    return `${protocol}://${isDomain ? givenHost || hostname : `${hostname}:${port}`}/${request}`;
  }

  private async sendFromPage(address: string, init: RequestInit): Promise<string> {
    const response = await fetch(address, {
      ...init,
      signal: AbortSignal.timeout(this.options.timeoutMs),
    });
    if (!response.ok) throw new Error(`HTTP status ${response.status}`);
    return response.text();
  }

  private sendThroughMain(channel: 'httpGet' | 'httpPost', path: string, fields: object): Promise<unknown> {
    const id = randomId();
    const { hostname = '', port = '' } = this.getServer();
    return new Promise((resolve) => {
      window.shell.once(`${id}Finished`, (_event, body: unknown) => resolve(body));
      ipc.send(channel, hostname, port, path, { ...fields }, id);
    });
  }

  private async read<Data>(answer: Promise<unknown>, url: string, params: object): Promise<Envelope<Data>> {
    let body: unknown;
    try {
      body = await answer;
    } catch (error) {
      throw this.fail({ url, msg: messageOf(error), code: FailureCodes.NO_ANSWER }, ErrorTypes.NO_ANSWER);
    }

    let envelope: Envelope<Data>;
    try {
      envelope = typeof body === 'string' ? JSON.parse(body) : body;
      if (typeof envelope !== 'object' || envelope === null) throw new Error(`Not an answer: ${envelope}`);
    } catch (error) {
      throw this.fail({ url, msg: messageOf(error), code: FailureCodes.UNREADABLE }, ErrorTypes.BAD_ANSWER);
    }

    const { code, msg, bizCode = '', data } = envelope;
    // The main process answers with this code when its request has failed.
    if (code === FailureCodes.NO_ANSWER) throw this.fail({ url, msg, code }, ErrorTypes.NO_ANSWER);
    if (code === 0 && url !== NEVER_LOGGED && ipc.getLocalConfig('isOpenLog').isOpenLog) {
      this.log({ url, msg, code, bizCode, data, params }, 'info');
    }
    return envelope;
  }

  private dataOf<Data>(url: string, { code, msg, bizCode = '', data }: Envelope<Data>): Data {
    if (code === 0) return data;
    const record = { url, msg, code, bizCode, data: data ?? '' };
    const failure = this.fail(record, code === SERVER_FAULT ? ErrorTypes.BAD_ANSWER : undefined);
    if (code === FailureCodes.NO_LOGIN) refusals.emit('login', failure);
    throw failure;
  }

  private fail(given: FailureRecord, errorType?: ErrorType): HttpFailure {
    const record = { bizCode: '', ...given };
    if (errorType) reportError(errorType, record);
    if (record.url !== NEVER_LOGGED) this.log(record, 'error');
    return new HttpFailure(record);
  }

  private log(record: object, level: 'info' | 'error'): void {
    ipc.consoleLog(JSON.stringify(record), level);
  }
}
