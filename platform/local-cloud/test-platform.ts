/*
 * Starts a real platform server on a temporary folder and talks to it over HTTP, so a test goes
 * the same way as a page. `startTestPlatform` gives a guest, whose login yields further users, and
 * each user sends its own token. `mockMessenger` can be passed in as an extra module to see what
 * rooms are sent.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Envelope } from '@common/records';
import type { AreaFactory, RoomMessenger } from './contract';
import { startLocalCloud, type LocalCloud, type LocalCloudOptions } from './server';

/** Platform server for a test, and an HTTP client that encodes requests as the pages do. */

type Value = string | number | boolean | Value[] | { [name: string]: Value };

/**
 * Flattens nested values into bracketed names: {a: [1, {b: 2}]} gives "a[0]" = 1 and "a[1][b]" =
 * 2. An empty list or object leaves no entry at all.
 */
function* formEntries(value: Value, name: string): Generator<[string, string]> {
  if (typeof value !== 'object') return yield [name, String(value)];
  for (const [key, entry] of Object.entries(value)) {
    yield* formEntries(entry as Value, name ? `${name}[${key}]` : key);
  }
}

export const encodeForm = (fields: Value) => new URLSearchParams([...formEntries(fields, '')]);

/** Mock of the IM hub's messenger: records what the platform sends and simulates members who leave. */
export function mockMessenger() {
  const sent: { groupId: string; kind: string; data: any }[] = [];
  const listeners: Parameters<RoomMessenger['onGone']>[0][] = [];
  // Objects and lists are parsed so that tests can compare fields; other data stays text, so "12"
  // is not turned into a number.
  const record = (groupId: string, kind: string, data: string) =>
    sent.push({
      groupId,
      kind,
      data: data.startsWith('{') || data.startsWith('[') ? JSON.parse(data) : data,
    });
  const messenger: RoomMessenger = {
    notice: (_appId, groupId, field) => record(groupId, 'notice', field),
    custom: (_appId, groupId, message) => record(groupId, message.description, message.data),
    text: (_appId, groupId, text) => record(groupId, 'text', text),
    joined: (_appId, groupId, userId) => record(groupId, 'joined', userId),
    complete() {},
    onlineUsers: () => [],
    onGone: (listener) => listeners.push(listener),
  };
  // For `extraModules`: the server connects the messenger of every module that has one.
  const module: AreaFactory = () => ({ messenger });
  return {
    module,
    sent,
    // Empties `sent` as well, so each call tells only what came since the last; look at the data
    // before calling it.
    kinds: () => sent.splice(0).map(({ kind }) => kind),
    // Calls the listeners directly, in the order in which they were added.
    gone: (appId: string, groupId: string, userId: string, hasLeft = true) =>
      listeners.forEach((listener) => listener(appId, groupId, userId, hasLeft)),
  };
}

export interface TestUser {
  token: string;
  /** The whole envelope. */
  ask(path: string, fields?: Value, query?: Record<string, string>): Promise<Envelope<any>>;
  /** `data` of a success; a refusal fails the test. */
  get(path: string, fields?: Value, query?: Record<string, string>): Promise<any>;
}

export interface TestPlatform {
  /**
   * Another object after `restart`, so read it anew instead of keeping it.
   */
  cloud: LocalCloud;
  guest: TestUser;
  login(phone: string): Promise<TestUser>;
  /**
   * Sends a POST if there is a body, otherwise a GET.
   */
  hook(name: string, body?: object): Promise<any>;
  /** Ends the server and starts it again on the same data. */
  restart(): Promise<void>;
  /**
   * Deletes the data folder too, even one that was given in the options.
   */
  close(): Promise<void>;
}

export async function startTestPlatform(options: Partial<LocalCloudOptions> = {}): Promise<TestPlatform> {
  const dataFolder = options.dataFolder ?? (await mkdtemp(join(tmpdir(), 'platform-')));
  // The options come last and win over these defaults. `restart` calls this again with the same
  // folder, which is how data outlives the server.
  const start = () =>
    startLocalCloud({ port: 0, dataFolder, testMode: true, office: '', log: () => {}, ...options });

  // The methods read `platform.cloud` at each call, so users made before a restart reach the new
  // server with their old token.
  const platform = {
    cloud: await start(),
    guest: user(''),
    async login(phone: string) {
      const { token } = await platform.guest.get('open/qv.big_class.login', {
        phone,
        type: 1,
        phone_code: 123456,
      });
      return user(token);
    },
    async hook(name: string, body?: object) {
      const request = body && { method: 'POST', body: JSON.stringify(body) };
      return (await fetch(`${platform.cloud.origin}/local/test/${name}`, request)).json();
    },
    async restart() {
      await platform.cloud.close();
      platform.cloud = await start();
    },
    async close() {
      // The server has to end first, as it may still be writing into the folder.
      await platform.cloud.close();
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };

  function user(token: string): TestUser {
    const ask: TestUser['ask'] = async (path, fields = {}, query = {}) => {
      // `query` comes last, so a test can replace the language or the token. A user without a
      // token sends none.
      const common = new URLSearchParams({ language: 'zh', ...(token ? { token } : {}), ...query });
      const response = await fetch(`${platform.cloud.origin}/${path}?${common}`, {
        method: 'POST',
        body: encodeForm(fields),
      });
      return response.json();
    };
    return {
      token,
      ask,
      async get(path, fields, query) {
        const { code, msg, data } = await ask(path, fields, query);
        // Code 0 means success; the error names path, code and message, so a failed test shows
        // which request was refused.
        if (code !== 0) throw new Error(`${path}: ${code} ${msg}`);
        return data;
      },
    };
  }
  return platform;
}
