/*
 * Carries messages between page code and main. `say` posts a JSON head with a running number, a
 * line break and the packed values; `sendSync` and `ask` send the same form over HTTP, with the
 * token as a header. `receive` takes what main sends and hands it to the channel's listeners.
 * Answers given in advance can spare early synchronous requests, as long as nothing has made them
 * outdated.
 */
import type { ShellListener, ShellPageApi } from '@common/shell-page';
import type { MessageHead, PageReport } from '../wire';
import { pack, unpack, type Base64 } from '../packing';

/** Native Base64 methods of newer browsers, a hundred times as fast. */
interface NewBytes {
  toBase64?(): string;
}
interface NewBytesConstructor {
  fromBase64?(text: string): Uint8Array;
}

const base64: Base64 = {
  encode(bytes) {
    const own = (bytes as NewBytes).toBase64?.();
    if (own !== undefined) return own;
    let text = '';
    // In chunks: the number of arguments of one call is limited.
    for (let start = 0; start < bytes.length; start += 0x8000) {
      // 100,000 bytes take four calls: three of 32,768 and one of 1,696. Each byte becomes one
      // character from 0 to 255, the range that `btoa` accepts.
      text += String.fromCharCode(...bytes.subarray(start, start + 0x8000));
    }
    return btoa(text);
  },
  decode(text) {
    const own = (Uint8Array as NewBytesConstructor).fromBase64?.(text);
    if (own) return own;
    const binary = atob(text);
    const bytes = new Uint8Array(binary.length);
    for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
    return bytes;
  },
};

const CALL_PATH = '/shell/call';
const TOKEN_HEADER = 'X-Shell-Token';

type Messages = Pick<ShellPageApi, 'send' | 'sendSync' | 'ask' | 'sendTo' | 'on' | 'once' | 'off'>;

interface PageMessages extends Messages {
  report(report: PageReport): void;
  /** Answers to requests that this page will begin with, by their channel. */
  takeAnswers(answers: Record<string, string>): void;
  receive(senderId: number, channel: string, valuesText: string): void;
}

export function createMessages(post: (text: string) => void, token: string): PageMessages {
  const listeners = new Map<string, { listener: ShellListener; once: boolean }[]>();
  // Only `say` raises it; requests just quote it. After two sends a request carries `n` = 2, which
  // shows how many messages preceded it by the other route.
  let lastNumber = 0;
  /** These answers hold until the page has said something itself, or can be told of changes. */
  let answers: Record<string, string> | undefined = {};
  addEventListener('DOMContentLoaded', () => (answers = undefined));

  function say(head: MessageHead, values: unknown[]): void {
    // Serialise first: an error here must not consume a message number.
    const text = pack(values, base64);
    // JSON escapes line breaks within the head, so the first one in the text always ends it.
    post(`${JSON.stringify({ ...head, n: ++lastNumber })}\n${text}`);
    answers = undefined;
  }

  function add(channel: string, listener: ShellListener, once: boolean): void {
    const list = listeners.get(channel) ?? [];
    // Makes a new array, as `remove` does, so a loop in `receive` keeps going over the list it
    // began with.
    listeners.set(channel, [...list, { listener, once }]);
  }

  function remove(channel: string, listener: ShellListener): void {
    const list = listeners.get(channel) ?? [];
    const index = list.findIndex((entry) => entry.listener === listener);
    // Takes away one entry at a time: a listener added twice needs two calls.
    if (index !== -1) listeners.set(channel, list.toSpliced(index, 1));
  }

  /** Of a request that main answers. */
  const bodyOf = (channel: string, values: unknown[]) =>
    `${JSON.stringify({ channel, n: lastNumber })}\n${pack(values, base64)}`;

  return {
    send: (channel, ...values) => say({ channel }, values),
    sendTo: (contentId, channel, ...values) => say({ channel, to: contentId }, values),
    takeAnswers(given) {
      // Once dropped, the answers do not come back: later ones are ignored.
      if (answers) answers = given;
    },
    sendSync(channel, ...values) {
      // The answers are keyed by channel alone, so a request with values must go to main.
      const known = values.length === 0 ? answers?.[channel] : undefined;
      if (known !== undefined) return unpack(known, base64)[0];
      const request = new XMLHttpRequest();
      // `false` makes the request synchronous: the page stands still until main answers.
      request.open('POST', CALL_PATH, false);
      request.setRequestHeader(TOKEN_HEADER, token);
      request.send(bodyOf(channel, values));
      if (request.status !== 200) throw new Error(`${channel}: ${request.status} ${request.statusText}`);
      return unpack(request.responseText, base64)[0];
    },
    async ask(channel, ...values) {
      const headers = { [TOKEN_HEADER]: token };
      const answer = await fetch(CALL_PATH, { method: 'POST', headers, body: bodyOf(channel, values) });
      if (!answer.ok) throw new Error(`${channel}: ${answer.status} ${answer.statusText}`);
      return unpack(await answer.text(), base64)[0];
    },
    on: (channel, listener) => add(channel, listener, false),
    once: (channel, listener) => add(channel, listener, true),
    off: remove,

    report: (report) => post(JSON.stringify({ report })),
    receive(senderId, channel, valuesText) {
      const list = listeners.get(channel);
      if (!list?.length) return;
      for (const { listener, once } of list) {
        // Removed before the call, so that a message arriving while the listener runs does not
        // call it again.
        if (once) remove(channel, listener);
        try {
          // A deep copy for each listener, so that none sees another's changes.
          listener({ senderId }, ...(unpack(valuesText, base64) as never[]));
        } catch (error) {
          // Reported instead of thrown, so the remaining listeners still get the message.
          reportError(error);
        }
      }
    },
  };
}
