import type { MainChannel, MessagesToMain, RequestChannel, RequestsToMain } from '@common/channels';
import type { ShellWindow } from '@platform/shell/contract';
import type { Client } from './client';

export type MessageHandlers = {
  [Channel in MainChannel]?: (
    sender: ShellWindow,
    ...values: MessagesToMain[Channel]
  ) => Promise<unknown> | void;
};

type RequestHandlers = {
  [Channel in RequestChannel]?: (
    sender: ShellWindow,
    ...values: RequestsToMain[Channel]['values']
  ) => RequestsToMain[Channel]['answer'];
};

/** Messages that one part of the main process handles for the pages. Several parts may listen to one. */
export interface ChannelPart {
  messages?: MessageHandlers;
  requests?: RequestHandlers;
}

export type ChannelPartFactory = (client: Client) => ChannelPart;
