/*
 * Takes each HTTP request to exactly one way of answering. After the check for local callers come
 * CORS headers, preflight and test hooks; then the raw handlers get paths that have no route, and
 * whatever they leave is handled as a command. A command reads its fields, finds the person, runs
 * its route handler and waits for the world to be saved before it reports success. Errors of
 * commands become envelopes in answerCommand, while errors from elsewhere end in the catch of the
 * returned function. The route tables are built once and shared by all requests.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { wait } from '@common/wait';
import type { Envelope } from '@common/records';
import { isDiskFull } from '../storage/disk-room';
import { Refusal, type CloudArea, type CloudServices, type Fields, type RouteHandler } from '../contract';
import { allowOrigin, answerPreflight, failure, NOT_STORED, SERVER_FAULT, sendJson, success } from './answer';
import { readBody, readFields, TOO_LARGE } from './body';
import { checkCommand, longestCommand } from './command-limits';
import { decodeFields } from './form';
import { comesFromOtherSite, isLocalRequest, loggedPath } from './local-request';
import { createCloudRequest } from './request';
import type { PreparedAnswer, TestHooks } from './test-hooks';

const TEST_HOOK_PREFIX = 'local/test/';

/** Paths that need no login. */
const OPEN_TO_ALL =
  /^((open|client|log|report|local|v1)\/|api\/qv\.scan|other\/qv\.big_class\.other\.(send_sms|get_verify)_code)/;

/**
 * Content types that mark a POST as an upload. On an unknown path such a request gets HTTP 404,
 * like a GET, while other POSTs get 200 with the refusal in the envelope.
 */
const FILE_BODY = /^(multipart\/|application\/octet-stream|image\/|video\/|audio\/)/;

function notFound(path: string): Refusal {
  return new Refusal(404, { zh: `没有这个接口：${path}`, en: `No such address: ${path}` });
}

const notStored = () =>
  new Refusal(NOT_STORED, { zh: '服务器无法保存数据', en: 'The server could not store this' });

/**
 * A path claimed by two modules stops the creation of the dispatcher, so the order of modules
 * never decides who answers.
 */
function collectRoutes(modules: CloudArea[]): Map<string, RouteHandler> {
  const routes = new Map<string, RouteHandler>();
  for (const module of modules) {
    for (const [path, handler] of Object.entries({ ...module.routes, ...module.reports })) {
      if (routes.has(path)) throw new Error(`Two handlers for ${path}`);
      routes.set(path, handler);
    }
  }
  return routes;
}

/** Routes requests: test hooks, then pages and files, then commands. */
export function createDispatcher(modules: CloudArea[], services: CloudServices, tests?: TestHooks) {
  const { world, log } = services;
  const routes = collectRoutes(modules);
  // Commands on these paths are answered without waiting for the save, so their success does not
  // promise that anything was stored.
  const reports = new Set(modules.flatMap((module) => Object.keys(module.reports ?? {})));
  const rawHandlers = modules.flatMap((module) => module.raw ?? []);
  // Later sources win, so a module's hook replaces a built-in one of the same name.
  const testHooks = Object.assign(
    {},
    tests?.hooks,
    ...modules.map((module) => module.testHooks),
  ) as NonNullable<CloudArea['testHooks']>;

  async function answerTestHook(request: IncomingMessage, response: ServerResponse, address: URL) {
    // The extra 1 skips the leading slash: "/local/test/reset" gives "reset".
    const name = address.pathname.slice(1 + TEST_HOOK_PREFIX.length);
    // Own names only, or a path ending in "constructor" would find an inherited function.
    const hook = Object.hasOwn(testHooks, name) ? testHooks[name] : undefined;
    // Modules' hooks are collected even without a TestHooks object; the check of tests keeps them
    // out of reach then.
    if (!tests || !hook) return sendJson(response, failure(notFound(address.pathname), 'en'), 404);
    try {
      const text = (await readBody(request)).toString('utf8');
      const result = await hook(request.method ?? 'GET', text ? JSON.parse(text) : undefined, address);
      await world.changed();
      sendJson(response, result ?? {});
    } catch (error) {
      sendJson(response, { error: error instanceof Error ? error.message : String(error) }, 400);
    }
  }

  async function answerCommand(
    request: IncomingMessage,
    address: URL,
    prepared: PreparedAnswer | undefined,
  ): Promise<{ envelope: Envelope; fields: Fields; person: string }> {
    const path = address.pathname.slice(1);
    // Declared outside the try, so that the journal still gets what was known when a command
    // failed.
    let fields: Fields = {};
    let person = '';
    try {
      if (comesFromOtherSite(request)) {
        throw new Refusal(403, { zh: '不能从其他网站发出请求', en: 'Other sites may not ask this' });
      }
      // The limit comes from the token in the address, because the body, which may hold a token
      // too, has not been read yet.
      const body = await readFields(request, longestCommand(services, address));
      const cloudRequest = createCloudRequest(request, address, body, world);
      ({ fields } = cloudRequest);
      person = world.sessionOwner(cloudRequest.token);
      // Comes after the fields are read, since the person may be known only from a token in the
      // body. It throws when the person has used up the allowance.
      await checkCommand(services, person);
      // A prepared answer with a code or data replaces the handler, even on paths that need a
      // login. One with only a delay falls through, so the real handler runs, just later.
      if (prepared && ('code' in prepared || 'data' in prepared)) {
        const { code = 0, msg = '', data = {} } = prepared;
        return { envelope: { code, msg, data }, fields, person };
      }
      const handler = routes.get(path);
      if (!handler) {
        log('warn', `Unknown address ${loggedPath(path)}`);
        throw notFound(path);
      }
      // Called only for its refusal: it throws 401 when nobody, or just a guest, is logged in.
      if (!OPEN_TO_ALL.test(path)) cloudRequest.unionid();
      const envelope = success(await handler(cloudRequest));
      // Save before answering: a crash loses nothing that was confirmed.
      if (!reports.has(path) && !(await world.changed())) throw notStored();
      return { envelope, fields, person };
    } catch (error) {
      const language = address.searchParams.get('language') === 'en' ? 'en' : 'zh';
      // A full disk becomes a refusal with code 507, so it is not logged as a server fault below.
      const envelope = failure(isDiskFull(error) ? notStored() : error, language);
      if (envelope.code === SERVER_FAULT) {
        log('error', `${path}: ${error instanceof Error ? error.stack : error}`);
      }
      return { envelope, fields, person };
    }
  }

  /** Pages and files. For them a prepared code is the HTTP status, and its data the body. */
  async function answerRaw(
    request: IncomingMessage,
    response: ServerResponse,
    address: URL,
    prepared: PreparedAnswer | undefined,
  ): Promise<boolean> {
    // A prepared answer without a code, or with code 0, does not stop here: the raw handlers still
    // run.
    if (prepared?.code) {
      sendJson(response, prepared.data ?? { message: prepared.msg }, prepared.code);
      return true;
    }
    // Handlers are asked one after another in the order of the modules; the first to return true
    // has answered, and the rest are not asked.
    for (const handler of rawHandlers) if (await handler(request, response, address)) return true;
    return false;
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? '/', services.origin());
    const path = address.pathname.slice(1);
    // Stands before allowOrigin, so a page from elsewhere gets no CORS headers and its browser
    // keeps the answer from it.
    if (!isLocalRequest(request)) {
      return sendJson(response, { message: 'Only this machine may ask' }, 403);
    }
    allowOrigin(request, response);
    if (request.method === 'OPTIONS') return answerPreflight(request, response);
    if (path.startsWith(TEST_HOOK_PREFIX)) return answerTestHook(request, response, address);

    const started = Date.now();
    // Taking counts the prepared answer down, so it happens once per request and the result is
    // handed to both paths below.
    const prepared = tests?.take(path);
    if (prepared?.delay) await wait(prepared.delay);
    const isRaw = !routes.has(path) && (await answerRaw(request, response, address, prepared));
    const result = isRaw ? undefined : await answerCommand(request, address, prepared);
    // Commands always answer 200; requests for files must fail when there is no such place.
    const isCommand = request.method === 'POST' && !FILE_BODY.test(request.headers['content-type'] ?? '');
    const isMissingFile = !isCommand && !routes.has(path) && !prepared;
    const usual = result?.envelope.code === NOT_STORED ? NOT_STORED : 200;
    // With no such route, a GET gets HTTP 404, while a POST of JSON gets 200 with code 404 inside.
    // Code 507 is also the HTTP status, so that clients notice that nothing is certain to be
    // stored.
    if (result) sendJson(response, result.envelope, isMissingFile ? 404 : usual);
    // Raw answers have no envelope, so their entry shows the query fields and no person. Test
    // hooks have returned earlier and leave no entry.
    tests?.record({
      time: new Date(started).toISOString(),
      method: request.method ?? 'GET',
      path,
      fields: result?.fields ?? decodeFields(address.searchParams),
      person: result?.person ?? '',
      status: response.statusCode,
      answer: result?.envelope,
      milliseconds: Date.now() - started,
    });
  }

  return (request: IncomingMessage, response: ServerResponse) => {
    answer(request, response).catch((error) => {
      const reason = isDiskFull(error) ? notStored() : error;
      // Only 413 and 507 keep their own status here; any other error, including other refusals,
      // gives 500.
      const status = [TOO_LARGE, NOT_STORED].find((code) => code === reason?.code) ?? 500;
      const place = `${request.method} ${loggedPath(request.url)}`;
      if (status !== TOO_LARGE) log('error', `${place}: ${error?.stack ?? error}`);
      // Browsers read the answer once they have sent everything.
      request.resume();
      // Once headers are out the status can no longer change; cutting the connection shows the
      // client that the body is incomplete.
      if (response.headersSent) response.destroy();
      else sendJson(response, failure(reason, 'en'), status);
    });
  };
}
