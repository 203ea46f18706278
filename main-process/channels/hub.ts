/*
 * Stands between the shell and the channel parts: a call is first checked against the rights of
 * the sender's page, then handed to the parts. A message goes to every part that has a handler for
 * it, while a request is answered by the first such part in the order of `factories`. Exceptions
 * are logged here, so handlers may throw to refuse a call.
 */
import type { ShellHandlers, ShellWindow } from '@platform/shell/contract';
import type { ChannelPartFactory } from '../channel-part';
import type { Client } from '../client';
import { pageOf } from '../windows/window-manager';
import { mayCall } from './rights';

type AnyHandler = (sender: ShellWindow, ...values: unknown[]) => unknown;

/**
 * Looks at own keys only, because the channel name comes from a page: a name such as `constructor`
 * would otherwise find an inherited function.
 */
const handlerOf = (table: object | undefined, channel: string): AnyHandler | undefined =>
  table && Object.hasOwn(table, channel) ? (table as Record<string, AnyHandler>)[channel] : undefined;

/** Checks permissions and dispatches each message to the handlers of its channel. */
export function createHub(client: Client, factories: ChannelPartFactory[]): ShellHandlers {
  const parts = factories.map((create) => create(client));

  function isAllowed(sender: ShellWindow, channel: string, values: unknown[]): boolean {
    const page = pageOf(sender);
    if (page && mayCall(page, channel, values)) return true;
    client.print('warn', `${page} may not call ${channel}`);
    return false;
  }

  return {
    onMessage(sender, channel, values) {
      if (!isAllowed(sender, channel, values)) return;
      for (const { messages } of parts) {
        // In a promise, so that an exception in one handler does not stop the others.
        const run = async () => handlerOf(messages, channel)?.(sender, ...values);
        run().catch((error) => client.print('error', `${channel}: ${error}`));
      }
    },

    onRequest(sender, channel, values) {
      if (!isAllowed(sender, channel, values)) return undefined;
      for (const { requests } of parts) {
        const handler = handlerOf(requests, channel);
        // A part without a handler passes the request on; one that has a handler ends the search,
        // even if it answers `undefined` or throws.
        if (!handler) continue;
        try {
          return handler(sender, ...values);
        } catch (error) {
          client.print('error', `${channel}: ${error}`);
          return undefined;
        }
      }
      return undefined;
    },
  };
}
