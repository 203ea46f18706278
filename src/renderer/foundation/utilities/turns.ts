/**
 * Runs tasks about the same thing one after another. Of those that wait only the latest is run; the others
 * give undefined. Tasks about different things don't wait for each other.
 */
export class Turns {
  private readonly latest = new Map<string, { end: Promise<unknown> }>();

  take<Result>(
    about: string,
    task: (isLatest: () => boolean) => Promise<Result>,
  ): Promise<Result | undefined> {
    const before = this.latest.get(about);
    const turn = { end: Promise.resolve<unknown>(undefined) };
    this.latest.set(about, turn);
    const isLatest = () => this.latest.get(about) === turn;
    const result = before ? before.end.then(() => (isLatest() ? task(isLatest) : undefined)) : task(isLatest);
    turn.end = result.then(
      () => {},
      () => {},
    );
    void turn.end.then(() => isLatest() && this.latest.delete(about));
    return result;
  }
}
