import type { EngineProblem } from '../errors';

const RETRY_MS = 3000;

/**
 * Why a camera or microphone that is wanted can't be opened: told once. It is tried again by itself, because another
 * program may have taken it for a moment only.
 */
export class DeviceFailure {
  /** What was tried: anything else is tried at once. */
  private tried: string | undefined;
  private told: number | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly onProblem: (problem: EngineProblem) => void,
    private readonly retry: () => void,
  ) {}

  isOf(attempt: string): boolean {
    return attempt === this.tried;
  }

  /** `isFinal`: without the user's help it would fail again, and could ask him for his permission each time. */
  add(attempt: string, problem: EngineProblem, isFinal: boolean): void {
    clearTimeout(this.timer);
    this.tried = attempt;
    if (!isFinal) {
      this.timer = setTimeout(() => {
        this.tried = undefined;
        this.retry();
      }, RETRY_MS);
    }
    if (problem.code === this.told) return;
    this.told = problem.code;
    this.onProblem(problem);
  }

  /** The device works, nobody wants it any more, or it is asked for anew. */
  end(): void {
    clearTimeout(this.timer);
    this.tried = undefined;
    this.told = undefined;
  }
}
