import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal, type CloudArea, type CloudServices, type Fields, type RouteHandler } from '../contract';
import { allowOrigin, answerPreflight, failure, SERVER_FAULT, sendJson, success } from './answer';
import { BodyTooLarge, readBody, readFields } from './body';
import { createCloudRequest } from './request';
import type { TestDesk } from './test-hooks';

const TEST_HOOK_PREFIX = 'local/test/';

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

function notFound(path: string): Refusal {
  return new Refusal(404, { zh: `没有这个接口：${path}`, en: `No such address: ${path}` });
}

/** Finds who answers a request: test hooks, pages and files, then the commands. */
export function createDispatcher(parts: CloudArea[], services: CloudServices, desk?: TestDesk) {
  const { world, log } = services;
  const routes = new Map<string, RouteHandler>();
  for (const part of parts) {
    for (const [path, handler] of Object.entries(part.routes ?? {})) {
      if (routes.has(path)) throw new Error(`Two handlers for ${path}`);
      routes.set(path, handler);
    }
  }
  const rawHandlers = parts.flatMap((part) => part.raw ?? []);
  const testHooks = new Map(
    [desk, ...parts.map((part) => ({ hooks: part.testHooks }))].flatMap((owner) =>
      Object.entries(owner?.hooks ?? {}),
    ),
  );

  async function answerTestHook(request: IncomingMessage, response: ServerResponse, address: URL) {
    const hook = testHooks.get(address.pathname.slice(1 + TEST_HOOK_PREFIX.length));
    if (!desk || !hook) return sendJson(response, failure(notFound(address.pathname), 'en'), 404);
    try {
      const text = (await readBody(request)).toString('utf8');
      const result = await hook(request.method ?? 'GET', text ? JSON.parse(text) : undefined, address);
      world.changed();
      sendJson(response, result ?? {});
    } catch (error) {
      sendJson(response, { error: error instanceof Error ? error.message : String(error) }, 400);
    }
  }

  /** The envelope of a command; false when no command has this path. */
  async function answerCommand(request: IncomingMessage, response: ServerResponse, address: URL) {
    const started = Date.now();
    const path = address.pathname.slice(1);
    const prepared = desk?.take(path);
    const language = address.searchParams.get('language') === 'en' ? 'en' : 'zh';
    if (prepared?.delay) await wait(prepared.delay);

    let fields: Fields = {};
    let person = '';
    let envelope;
    try {
      const cloudRequest = createCloudRequest(request, address, await readFields(request), world);
      ({ fields } = cloudRequest);
      person = world.sessionOwner(cloudRequest.token);
      const handler = routes.get(path);
      if (prepared?.code !== undefined) {
        envelope = { code: prepared.code, msg: prepared.msg ?? '', data: prepared.data ?? {} };
      } else if (handler) {
        envelope = success(await handler(cloudRequest));
        world.changed();
      } else {
        log('warn', `Unknown address ${path}`);
        throw notFound(path);
      }
    } catch (error) {
      if (error instanceof BodyTooLarge) request.unpipe().resume();
      envelope = failure(error, language);
      if (envelope.code === SERVER_FAULT) {
        log('error', `${path}: ${error instanceof Error ? error.stack : error}`);
      }
    }
    sendJson(response, envelope);
    desk?.record({
      time: new Date(started).toISOString(),
      method: request.method ?? 'GET',
      path,
      fields,
      person,
      status: 200,
      answer: envelope,
      milliseconds: Date.now() - started,
    });
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = new URL(request.url ?? '/', services.origin());
    allowOrigin(request, response);
    if (request.method === 'OPTIONS') return answerPreflight(request, response);
    if (address.pathname.startsWith(`/${TEST_HOOK_PREFIX}`)) {
      return answerTestHook(request, response, address);
    }
    if (!routes.has(address.pathname.slice(1))) {
      for (const handler of rawHandlers) if (await handler(request, response, address)) return;
    }
    return answerCommand(request, response, address);
  }

  return (request: IncomingMessage, response: ServerResponse) => {
    answer(request, response).catch((error) => {
      log('error', `${request.method} ${request.url?.split('?')[0]}: ${error?.stack ?? error}`);
      if (response.headersSent) response.destroy();
      else sendJson(response, failure(error, 'en'), 500);
    });
  };
}
