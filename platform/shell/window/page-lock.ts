import type { ShellPolicy } from '../contract';
import type { DevToolsSession } from '../browser/devtools';
import { PAGE_ORIGIN } from '../browser/page-port';

interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  request: { url: string; method: string; headers: Record<string, string> };
  responseStatusCode?: number;
  responseHeaders?: { name: string; value: string }[];
}

/** Types that the browser would show as a document instead of saving them. */
const DOCUMENT_TYPE = /html|xml/i;

/**
 * Keeps a window on its own page; other addresses can only be downloaded. Looking at requests slows all
 * of a page's requests down, so it happens only while one could lead away.
 */
export class PageLock {
  private readonly refererHosts: string[];
  /** The page may be led away without its own doing, or its requests need changes. */
  private isAlwaysOn: boolean;
  /** Whether the window's own page is there: before it the empty page of a new window may still be on its way. */
  private hasArrived = false;

  constructor(
    private readonly session: DevToolsSession,
    private readonly page: string,
    policy: ShellPolicy,
  ) {
    this.refererHosts = policy.refererHosts?.() ?? [];
    this.isAlwaysOn = this.refererHosts.length > 0;
    if (this.isAlwaysOn) this.look();
  }

  handle(method: string, params: any): void {
    if (method === 'Fetch.requestPaused') this.decide(params);
    if (method === 'Page.frameAttached' && !this.isAlwaysOn) {
      // A frame can send the page that holds it elsewhere.
      this.isAlwaysOn = true;
      this.look();
    }
    if (method === 'Page.frameNavigated' && !params.frame.parentId) this.arrived(params.frame.url);
  }

  /** The page wants to go to another address. */
  async leaveTo(address: string): Promise<void> {
    if (!/^https?:/.test(address)) return this.warn(address);
    this.look();
    await this.session.send('Page.navigate', { url: address, referrer: PAGE_ORIGIN });
    if (!this.isAlwaysOn) this.session.tell('Fetch.disable');
  }

  private look(): void {
    const hosts = this.refererHosts.flatMap((host) => [`*://${host}/*`, `*://${host}:*/*`]);
    const patterns = [
      { urlPattern: '*', resourceType: 'Document' },
      ...hosts.map((urlPattern) => ({ urlPattern })),
    ];
    this.session.tell('Fetch.enable', { patterns });
  }

  /** Some documents come without a request: the history's, and those that a page makes itself. */
  private arrived(address: string): void {
    if (this.isOwnPage(address)) {
      this.hasArrived = true;
    } else if (this.hasArrived && !address.startsWith('chrome-error:')) {
      this.session.tell('Page.navigate', { url: `${PAGE_ORIGIN}/${this.page}` });
    }
  }

  private isOwnPage(address: string): boolean {
    const { origin, pathname } = new URL(address);
    return origin === PAGE_ORIGIN && pathname === `/${this.page}`;
  }

  private decide(paused: PausedRequest): void {
    const { requestId, frameId, resourceType, request, responseStatusCode } = paused;
    const isMainDocument = resourceType === 'Document' && frameId === this.session.targetId;
    if (!isMainDocument || this.isOwnPage(request.url)) {
      this.session.tell('Fetch.continueRequest', { requestId, headers: this.withReferer(request) });
    } else if (responseStatusCode !== undefined) {
      this.decideAnswer(paused);
    } else if (request.method === 'GET') {
      // Only the answer tells a download from a document.
      this.session.tell('Fetch.continueRequest', { requestId, interceptResponse: true });
    } else {
      this.refuse(paused);
    }
  }

  private decideAnswer(paused: PausedRequest): void {
    const { requestId, responseStatusCode = 0, responseHeaders = [] } = paused;
    const header = (name: string) =>
      responseHeaders.find((one) => one.name.toLowerCase() === name)?.value.toLowerCase() ?? '';
    const isRedirect = responseStatusCode >= 300 && responseStatusCode < 400;
    const isAttachment = header('content-disposition').startsWith('attachment');
    if (isRedirect || isAttachment) {
      this.session.tell('Fetch.continueRequest', { requestId });
    } else if (responseStatusCode === 200 && !DOCUMENT_TYPE.test(header('content-type') || 'html')) {
      // A picture or a PDF behind a download link would take the place of the page.
      this.session.tell('Fetch.continueResponse', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders: [...responseHeaders, { name: 'content-disposition', value: 'attachment' }],
      });
    } else {
      this.refuse(paused);
    }
  }

  /** "Aborted" leaves the page as it is; other reasons put an error page in its place. */
  private refuse({ requestId, request }: PausedRequest): void {
    this.warn(request.url);
    this.session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }

  private warn(address: string): void {
    console.warn(`${this.page} may not load ${URL.parse(address)?.origin ?? 'this address'}`);
  }

  private withReferer({ url, headers }: PausedRequest['request']): object[] | undefined {
    const { hostname, origin } = new URL(url);
    if (!this.refererHosts.includes(hostname)) return undefined;
    const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'referer');
    return [...others, ['Referer', `${origin}/`]].map(([name, value]) => ({ name, value }));
  }
}
