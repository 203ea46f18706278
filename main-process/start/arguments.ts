import { resolve } from 'node:path';

interface StartArguments {
  dataFolder?: string;
  /** Origin of the platform to use, or `OPERATOR`; without it one runs inside the client. */
  platform?: string;
  headless: boolean;
  debugPort?: number;
  chromium?: string;
  /** More switches for the browser. */
  switches?: string[];
  /** The last argument when it is no option. */
  deepLink?: string;
}

/** Screen shares start without the browser's picker and show a drawn screen; so do camera and microphone. */
const TEST_SCREEN = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];

const LINK = /^[a-z][a-z\d+.-]*:\/\//i;

/** The operator's servers, in the environment that `config.json` names. */
export const OPERATOR = 'operator';

function platformOrigin(value: string): string {
  if (value === OPERATOR) return value;
  if (!/^https?:\/\//.test(value) || !URL.canParse(value)) {
    throw new Error(
      `--platform=${value} is no address; write --platform=http://127.0.0.1:PORT or --platform=${OPERATOR}`,
    );
  }
  return new URL(value).origin;
}

function port(value: string): number {
  const number = Number(value);
  if (!/^\d+$/.test(value) || number > 65535) throw new Error(`--debug-port=${value} is no port`);
  return number;
}

/** Throws with a message that says what to type differently. */
export function readArguments(given: string[]): StartArguments {
  const result: StartArguments = { headless: false };
  for (const [index, argument] of given.entries()) {
    const [, name = '', value = ''] = /^--([a-z-]+)(?:=(.*))?$/s.exec(argument) ?? [];
    if (argument === '--headless') result.headless = true;
    else if (argument === '--test-screen') result.switches = TEST_SCREEN;
    else if (name === 'data-dir' && value) result.dataFolder = resolve(value);
    else if (name === 'platform') result.platform = platformOrigin(value);
    else if (name === 'debug-port') result.debugPort = port(value);
    else if (name === 'chromium' && value) result.chromium = resolve(value);
    else if (index === given.length - 1 && LINK.test(argument)) result.deepLink = argument;
    else {
      throw new Error(
        `${argument} is not understood. Possible: --data-dir=DIR --platform=ADDRESS --headless --test-screen --debug-port=PORT --chromium=PATH [LINK]`,
      );
    }
  }
  return result;
}
