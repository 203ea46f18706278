import type { MessagesToPages } from '@common/channels';

/**
 * Page → page: channel → values. An area adds the rows of its own windows beside its bridges:
 * `declare module '@foundation/bridge/page-messages' { interface MessagesBetweenPages {…} }`.
 */
export interface MessagesBetweenPages {
  uploadFile: [uploadKey: string];
  publicClassOver: [{ alive_id: string; app_id: string }];
  sendImgUrlToImgViewer: [address: string];
}

/** Everything that a page can receive. */
export type ReceivedMessages = MessagesToPages & MessagesBetweenPages;
export type ReceivedChannel = keyof ReceivedMessages;

/** A method type, whose parameters are bivariant: a handler may name the one form of a payload that it gets. */
export type MessageHandler<Values extends unknown[]> = { handle(...values: Values): void }['handle'];
