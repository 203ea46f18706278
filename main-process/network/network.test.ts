/*
 * Tests the page's proxy and the report poster against a real local HTTP server. The configured
 * environment points to it, and `asked` records what arrives. The store holds values that are
 * easily lost or garbled: a token with an ampersand, a role of zero and an empty text.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Client } from '../client';
import { LocalConfigFile } from '../settings/local-config';
import { LocalStore } from '../settings/local-store';
import { askServer } from './http-proxy';
import { postReport } from './report-poster';

let server: Server;
let host: string;
let asked: { address?: string; type?: string; body: string }[];
let folder: string;
let client: Pick<Client, 'store' | 'config'>;

beforeEach(async () => {
  asked = [];
  server = createServer((request, response) => {
    let body = '';
    request.on('data', (chunk) => (body += chunk));
    request.on('end', () => {
      // Recorded before the reply is sent, so a test can read the entry as soon as its call
      // returns.
      asked.push({ address: request.url, type: request.headers['content-type'], body });
      response.end('{"code":0}');
    });
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  host = `127.0.0.1:${(server.address() as AddressInfo).port}`;

  folder = mkdtempSync(join(tmpdir(), 'velmora-'));
  const store = new LocalStore(folder, () => undefined);
  store.setData({ token: 'a&b', role: 0, real_user_id: 'u', virtualBgState: '' });
  client = { store, config: new LocalConfigFile('', () => undefined, `http://${host}`) };
});
afterEach(async () => {
  server.close();
  // The store was given this folder, so it is flushed before the folder is deleted.
  await client.store.flush();
  rmSync(folder, { recursive: true });
});

test('requests reach the own servers with encoded values', async () => {
  const params = { name: '钥匙 1', none: undefined };
  expect(await askServer(client, { method: 'GET', host, path: 'a/b.get', params })).toBe('{"code":0}');
  await askServer(client, { method: 'POST', host, path: 'a/b.set', params });
  // Zero counts as a value and is sent, while undefined disappears: from the GET by the proxy's
  // filter, from the POST by JSON.stringify.
  expect(asked).toEqual([
    { address: '/a/b.get?name=%E9%92%A5%E5%8C%99+1&token=a%26b&role=0', type: undefined, body: '' },
    { address: '/a/b.set?token=a%26b&role=0', type: 'application/json', body: '{"name":"钥匙 1"}' },
  ]);
});

// The second host is the right machine without its port; the whole host text has to match.
test.each(['foreign.example', '127.0.0.1'])('%s is not asked; the page hears of it', async (foreign) => {
  const answer = await askServer(client, { method: 'GET', host: foreign, path: '', params: {} });
  expect(JSON.parse(answer)).toMatchObject({ code: -11, msg: expect.stringContaining(foreign) });
});

test('a report carries the common fields, an empty text as two quotes', async () => {
  await postReport(client, 'bigClass', { 'params[reason]': 'killed', user_id: 'v', trace_id: null });
  expect(asked[0]).toMatchObject({ address: '/report/alive_information' });
  // The caller's user_id replaces the stored one but keeps its early place in the order; null and
  // fields that were not stored are left out.
  expect(asked[0]!.body.split('&')).toEqual([
    'user_id=v',
    'report_type=5',
    'referer=bigClass%2F1.10.15',
    'user_agent=""',
    'kpi_key=""',
    'virtualBgState=""',
    'client=11',
    'kpi_client=3',
    'params%5Breason%5D=killed',
  ]);
});
