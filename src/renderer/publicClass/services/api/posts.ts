import type { LiveRecord } from '@common/records';
import { HttpClient } from '@foundation/http';
import { LocalStore } from '@foundation/settings';
import { ownUserId } from '../../store';

/** How a request of the live room finds its server, and who it says that it comes from. */

const LiveHttp = new HttpClient('liveStream');
const InteractiveHttp = new HttpClient('interactive');
const AliveClientHttp = new HttpClient('aliveClient');
export const PublicClassHttp = new HttpClient('publicClass');

export type Fields = Record<string, unknown>;

const stored = (key: 'user_name' | 'avatar' | 'randomId' | 'bUserId' | 'unionId') =>
  String(LocalStore.getData(key)[key] ?? '');

/** The live of this window. */
export function ownLive(): { alive_id: string; app_id: string } {
  const { alive_id, app_id } = LocalStore.getRecord<LiveRecord>('publicClass') ?? {};
  return { alive_id: alive_id ?? '', app_id: app_id ?? '' };
}

export const me = () => ({ user_id: ownUserId() });
export const ownFace = () => ({
  from_user_name: stored('user_name'),
  from_user_avatar: stored('avatar'),
});
/** Tells this window from another client of the same teacher. */
export const thisClient = () => ({ request_union_id: stored('randomId') });
/** The account, for settings that belong to no live. */
export const account = () => ({ b_user_id: stored('bUserId'), universal_union_id: stored('unionId') });

/** A command of the live server about this live. */
export const postToLive = <Answer = unknown>(command: string, fields: Fields = {}) =>
  LiveHttp.post<Answer>(`_live_client_sever/_live_client/${command}`, { ...ownLive(), ...fields });

export const postPlainly = <Answer = unknown>(command: string, fields: Fields) =>
  LiveHttp.post<Answer>(`_live_client_sever/_live_client/${command}`, fields);

export const getFromLive = <Answer = unknown>(path: string, fields: Fields) =>
  LiveHttp.get<Answer>(path, fields);

/** A command of the shop's server; most carry their fields in a record of their own. */
export const postToShop = <Answer = unknown>(command: string, fields: Fields = {}) =>
  PublicClassHttp.post<Answer>(`_alive/client/${command}`, fields);

export const shopRecord = (buz_data: Fields) => ({ app_id: ownLive().app_id, ...me(), buz_data });

export const postThumbs = <Answer = unknown>(command: string, fields: Fields) =>
  InteractiveHttp.post<Answer>(`_thumbs/${command}`, fields);
export const getThumbs = <Answer = unknown>(command: string, fields: Fields) =>
  InteractiveHttp.get<Answer>(`_thumbs/${command}`, fields);

export const postSignIn = <Answer = unknown>(command: string, buz_data: Fields) =>
  AliveClientHttp.post<Answer>(`_signin/${command}`, { buz_data });
