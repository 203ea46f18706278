/*
 * Gives route handlers one view of query and body. The readers text, number, list and record never
 * throw for an absent or oddly shaped field but return an empty value or the fallback; only
 * unionid refuses.
 */
import type { IncomingMessage } from 'node:http';
import { Refusal, type CloudRequest, type FieldValue, type Fields } from '../contract';
import type { World } from '../world/world';
import { decodeFields } from './form';

/**
 * Needs no check for null, since the decoders of forms and JSON turn null into empty text.
 */
export const isRecord = (value: FieldValue | undefined): value is Fields =>
  typeof value === 'object' && !Array.isArray(value);

/** Builds the request object that route handlers get. */
export function createCloudRequest(
  request: IncomingMessage,
  address: URL,
  body: Fields,
  world: World,
): CloudRequest {
  const query = Object.fromEntries(address.searchParams);
  // The body wins where both have a name; query keeps the address's own values.
  const fields: Fields = { ...decodeFields(address.searchParams), ...body };
  const text = (name: string) => {
    const value = fields[name];
    return typeof value === 'string' ? value : '';
  };
  const token = text('token') || (query.token ?? '');

  return {
    path: address.pathname.slice(1),
    method: request.method ?? 'GET',
    query,
    fields,
    body,
    text,
    number(name, fallback = 0) {
      const value = text(name).trim();
      // Blank text must become NaN, because Number('') is 0 and would hide the fallback.
      const number = value ? Number(value) : NaN;
      return Number.isFinite(number) ? number : fallback;
    },
    list(name) {
      const value = fields[name];
      if (Array.isArray(value)) return value;
      // A single value counts as a list of one: "ids=5" gives ["5"].
      return value === undefined || value === '' ? [] : [value];
    },
    record(name) {
      const value = fields[name];
      return isRecord(value) ? value : {};
    },
    token,
    unionid() {
      const unionid = world.sessionOwner(token);
      // Anybody gets such a token by opening the page of a live; it is good for nothing else.
      const isGuest = world.data.people[unionid]?.is_guest;
      if (!unionid || isGuest)
        throw new Refusal(401, { zh: '登录已失效，请重新登录', en: 'Please log in again' });
      return unionid;
    },
    language: query.language === 'en' ? 'en' : 'zh',
  };
}
