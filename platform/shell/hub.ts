import { timingSafeEqual } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { ShellHandlers, ShellPolicy } from './contract';
import { nodeBase64 } from './node-base64';
import { pack, unpack } from './packing';
import type { MessageHead } from './wire';
import type { BrowserWindow } from './window/window';

/**
 * Retries for an unknown token: the request comes by HTTP and may arrive before the token, which comes by
 * DevTools and waits for its window.
 */
const TOKEN_CHECKS = 1000;
const TOKEN_CHECK_MS = 5;

/** Routes messages from pages to main and between pages. */
export class MessageHub {
  private readonly ownPages = new WeakMap<BrowserWindow, (channel: string, values: unknown[]) => void>();

  constructor(
    private readonly windows: ReadonlyMap<number, BrowserWindow>,
    private readonly handlers: ShellHandlers,
    private readonly policy: ShellPolicy,
  ) {}

  /** Messages of one of the shell's own pages, which main knows nothing of. */
  listen(page: BrowserWindow, listener: (channel: string, values: unknown[]) => void): void {
    this.ownPages.set(page, listener);
  }

  message(sender: BrowserWindow, { channel, to }: MessageHead, valuesText: string): void {
    if (to !== undefined) {
      // Messages to closed windows are dropped.
      const receiver = this.windows.get(to);
      if (!receiver) return;
      if (this.policy.mayMessage(sender, receiver)) receiver.link.send(sender.contentId, channel, valuesText);
      else console.warn(`${sender.options.page} may not send "${channel}" to ${receiver.options.page}`);
      return;
    }
    try {
      const listener = this.ownPages.get(sender) ?? this.handlers.onMessage.bind(this.handlers, sender);
      listener(channel, unpack(valuesText, nodeBase64));
    } catch (error) {
      console.error(`Message "${channel}" failed:`, error);
    }
  }

  /** Answer to a page that waits; undefined for a token that is no living page's. */
  async call(token: string, body: string): Promise<string | undefined> {
    const sender = await this.senderOf(Buffer.from(token));
    if (!sender) return undefined;
    const end = body.indexOf('\n');
    const { channel, n = 0 }: MessageHead = JSON.parse(body.slice(0, end));
    sender.link.isWaiting = true;
    await sender.link.handledUntil(n);
    let value: unknown;
    try {
      value = await this.handlers.onRequest(sender, channel, unpack(body.slice(end + 1), nodeBase64));
    } catch (error) {
      console.error(`Request "${channel}" failed:`, error);
    }
    sender.link.isWaiting = false;
    return pack([value], nodeBase64);
  }

  /** Packed answers to requests without values, by their channel; the shell's own pages get none. */
  async answersFor(page: BrowserWindow, channels: readonly string[]): Promise<Record<string, string>> {
    if (this.ownPages.has(page)) return {};
    const answers = channels.map(async (channel) => {
      const value = await this.handlers.onRequest(page, channel, []);
      return [channel, pack([value], nodeBase64)] as const;
    });
    return Object.fromEntries(await Promise.all(answers));
  }

  private async senderOf(given: Buffer): Promise<BrowserWindow | undefined> {
    // Counted, not timed: time also passes while the machine sleeps.
    for (let check = 0; check < TOKEN_CHECKS; check++) {
      for (const window of this.windows.values()) {
        const { token } = window.link;
        if (token?.length === given.length && timingSafeEqual(token, given)) return window;
      }
      await wait(TOKEN_CHECK_MS);
    }
    return undefined;
  }
}
