import { vi } from 'vitest';
import { createApp, type Plugin } from 'vue';
import { installFakeShell, type FakeShell, type FakeShellOptions } from './fake-shell';

/** Error response of the server: `throw refusal(5, 'Not yours')` in an answer. */
export const refusal = (code: number, msg = '') => ({ code, msg });
/** Network failure: `throw SILENCE` in an answer. */
export const SILENCE = new TypeError('Failed to fetch');

type Fields = Record<string, string>;
/**
 * Handlers that return the `data` of a response or a promise of it. The key is the part of the path behind
 * "big_class.", or else the whole path: "login", "/report/alive_information".
 */
export type Answers = Record<string, (fields: Fields) => unknown>;

export interface PageStage {
  shell: FakeShell;
  /** Fields of all requests of a command, oldest first. */
  asked(command: string): Fields[];
}

/** Fakes the shell and the server, to test a page's real services without its views. */
export function setPageStage(answers: Answers = {}, options?: FakeShellOptions): PageStage {
  const requests: { command: string; fields: Fields }[] = [];

  async function answer(address: string, init?: RequestInit): Promise<Response> {
    const { pathname, searchParams } = new URL(address);
    const command = pathname.replace(/^[^.]*\.big_class\./, '');
    const body = typeof init?.body === 'string' ? new URLSearchParams(init.body) : searchParams;
    const fields = Object.fromEntries(body);
    requests.push({ command, fields });
    try {
      const data = await answers[command]?.(fields);
      return Response.json({ code: 0, msg: '', data: data === undefined ? {} : data });
    } catch (error) {
      if (error instanceof Error) throw error;
      return Response.json(error);
    }
  }
  vi.stubGlobal('fetch', answer);

  return {
    shell: installFakeShell(options),
    asked: (command) => requests.filter((request) => request.command === command).map(({ fields }) => fields),
  };
}

/** Runs a composable in a mounted component; `leave` unmounts it. */
export function enterView<Result>(use: () => Result, ...plugins: Plugin[]): Result & { leave(): void } {
  let result: Result | undefined;
  const app = createApp({
    setup() {
      result = use();
      return () => null;
    },
  });
  for (const plugin of plugins) app.use(plugin);
  app.mount(document.createElement('div'));
  return { ...(result as Result), leave: () => app.unmount() };
}
