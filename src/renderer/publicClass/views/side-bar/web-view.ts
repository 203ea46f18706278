import { LocalStore } from '@foundation/settings';
import type { RoomInfo } from '../../records';

/** Requests of a platform's page to the window around it, by `postMessage({ qvWebView, id, args })`. */
interface WebViewActions {
  close(): void;
  setTitle(title: string): void;
  setSize(size: Partial<WebViewSize>): void;
  openExternal(address: string): void;
  baseInfo(): Partial<RoomInfo>;
}

interface WebViewSize {
  width: string;
  height: string;
}

export const USUAL_SIZE: Readonly<WebViewSize> = { width: '640px', height: '484px' };
const LENGTH = /^\d+(\.\d+)?(px|vw|vh|em|rem)$/;

const isWeb = ({ protocol }: URL) => protocol === 'https:' || protocol === 'http:';

/** Undefined for anything but a web page. */
export function webAddress(address: unknown): URL | undefined {
  const url = typeof address === 'string' ? URL.parse(address) : null;
  return url && isWeb(url) ? url : undefined;
}

/** The lengths among the given values; everything else is left out. */
export function sizeOf(given: unknown): Partial<WebViewSize> {
  if (typeof given !== 'object' || given === null || Array.isArray(given)) return {};
  const isLength = ([name, value]: [string, unknown]) =>
    Object.hasOwn(USUAL_SIZE, name) && typeof value === 'string' && LENGTH.test(value);
  return Object.fromEntries(Object.entries(given).filter(isLength));
}

/** Answers a framed page. It is asked only for pages of the configured origin. */
export function createWebViewAnswers(actions: WebViewActions): (name: unknown, args: unknown[]) => unknown {
  let clientParams: object | undefined;

  const answers: Record<string, (given: unknown) => unknown> = {
    close: () => actions.close(),
    setTitle: (title = '') => actions.setTitle(String(title)),
    setWindowStyle: (style) => actions.setSize(sizeOf(style)),
    openExternal(address) {
      const url = webAddress(address);
      if (url) actions.openExternal(url.href);
    },
    getBaseInfo: () => ({ ...actions.baseInfo() }),
    getClientParams() {
      clientParams ??= readClientParams();
      return clientParams;
    },
  };
  return (name, [given]) =>
    typeof name === 'string' && Object.hasOwn(answers, name) ? answers[name]!(given) : undefined;
}

function readClientParams(): object {
  const { unionId, user_is_bindPhone, ...others } = LocalStore.getData(
    'unionId',
    'user_is_bindPhone',
    'token',
    'role',
    'sv',
    'sw',
    'dn',
    'real_user_id',
    'language',
  );
  return { union_id: unionId, is_bind_phone: user_is_bindPhone, ...others };
}
