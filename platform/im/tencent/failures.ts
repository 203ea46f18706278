import { noNetwork, SignallingError } from '../../signalling/requests';
import { IM_ERROR_CODES } from '../wire';

/** Connection failed, no answer in time, no network. */
const NO_NETWORK = [2800, 2801, 2805];

export const notReady = () =>
  new SignallingError(IM_ERROR_CODES.notLoggedIn, 'Only possible from SDK_READY on');

/**
 * The SDK's own errors hold the whole message with its files, which belongs in no report. Those without a
 * code say that it takes no such message.
 */
export const failureOf = (error: { code?: number; message: string }): SignallingError => {
  const { code = IM_ERROR_CODES.badMessage, message } = error;
  return NO_NETWORK.includes(code) ? noNetwork() : new SignallingError(code, message);
};

/** Rejects as without a network when the answer takes longer. */
export function within<Answer>(limitMs: number, answer: Promise<Answer>): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(noNetwork('No answer in time')), limitMs);
  });
  return Promise.race([answer, limit]).finally(() => clearTimeout(timer));
}
