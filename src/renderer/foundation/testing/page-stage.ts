import { vi } from 'vitest';
import { createApp, type Plugin } from 'vue';
import { installFakeShell, type FakeShell, type FakeShellOptions } from './fake-shell';

/** Thrown by an answer: `throw refusal(5, 'Not yours')`. */
export const refusal = (code: number, msg = '') => ({ code, msg });
/** Thrown by an answer: nobody is there. */
export const SILENCE = new TypeError('Failed to fetch');

type Fields = Record<string, string>;
/**
 * Gives the `data` of a command's answer, at once or later. Commands go by the part of their path behind
 * "big_class.", others by their whole path: "login", "/report/alive_information".
 */
export type Answers = Record<string, (fields: Fields) => unknown>;

export interface PageStage {
  shell: FakeShell;
  /** Fields of all requests of a command, oldest first. */
  asked(command: string): Fields[];
}

/** For a page's real services without its views: a shell and a server that the test speaks for. */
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
      return Response.json({ code: 0, msg: '', data: data ?? {} });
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

/** Runs a composable as a view would; `leave` takes the view away. */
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
