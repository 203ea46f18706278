const ANSWER_MS = 10_000;

/** Callers fetch credentials over HTTP and stay silent when they get none. */
export function askCredentials<Answer>(
  ask: (callback: (answer: Answer) => void) => void,
  refusal: Error,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(refusal), ANSWER_MS);
    ask((answer) => {
      clearTimeout(timer);
      resolve(answer);
    });
  });
}
