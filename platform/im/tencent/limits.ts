import { noNetwork, SignallingError } from '../../signalling/requests';

/** Connection failed, no answer in time, no network. */
const NO_NETWORK = [2800, 2801, 2805];

/** The SDK's errors hold the whole message with its files, which belongs in no report. */
export function failureOf({ code, message }: { code: number; message: string }): SignallingError {
  return NO_NETWORK.includes(code) ? noNetwork() : new SignallingError(code, message);
}

/** Rejects as without a network when the answer takes longer. */
export async function within<Answer>(limitMs: number, answer: Promise<Answer>): Promise<Answer> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(noNetwork('No answer in time')), limitMs);
  });
  return Promise.race([answer, limit]).finally(() => clearTimeout(timer));
}
