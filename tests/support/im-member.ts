import { createImClient, type ImClient, type ImEventName, type ImMessage } from '../../platform/im';

/** A member of a message group, in a page or in Node. */

/** Another cloud's SDK is loaded only where it is tested. */
const CLIENTS = {
  platform: async () => createImClient,
  tencent: async () => (await import('../../platform/im/tencent')).createTencentImClient,
};

export interface MemberAccount {
  cloud?: keyof typeof CLIENTS;
  server: string;
  appId: string;
  userId: string;
  userSig: string;
}

export interface ImMember {
  client: ImClient;
  /** Names of all events but messages; the state for those of the network. */
  events: string[];
  received: ImMessage[];
  texts(): string[];
  say(groupId: string, text: string): Promise<unknown>;
}

const WATCHED: ImEventName[] = ['SDK_READY', 'SDK_NOT_READY', 'KICKED_OUT', 'ERROR', 'NET_STATE_CHANGE'];

export async function clientOf({ cloud = 'platform', appId, server }: MemberAccount): Promise<ImClient> {
  const create = await CLIENTS[cloud]();
  return create({ SDKAppID: appId, server });
}

/** Logs in and waits until all groups are joined. */
export async function enterGroups(account: MemberAccount, ...groupIds: string[]): Promise<ImMember> {
  const client = await clientOf(account);
  const events: string[] = [];
  const received: ImMessage[] = [];
  for (const name of WATCHED) {
    client.on(name, ({ data }) => events.push(data && 'state' in data ? data.state : name));
  }
  client.on('MESSAGE_RECEIVED', ({ data }) => received.push(...data));
  const ready = new Promise<void>((resolve) => client.on('SDK_READY', () => resolve()));
  await client.login({ userID: account.userId, userSig: account.userSig });
  events.push('logged in');
  await ready;
  for (const groupID of groupIds) await client.joinGroup({ groupID, type: 'GRP_AVCHATROOM' });
  return {
    client,
    events,
    received,
    texts: () => received.flatMap((message) => (message.type === 'TIMTextElem' ? message.payload.text : [])),
    say: (to, text) =>
      client.sendMessage(client.createTextMessage({ to, conversationType: 'CONV_GROUP', payload: { text } })),
  };
}
