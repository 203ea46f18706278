/** One handler a key code for the whole window; a later one takes the place of an earlier one. */
export class KeyCodeMap {
  private readonly handlers = new Map<number, (event: KeyboardEvent) => void>();

  constructor() {
    window.addEventListener('keydown', (event) => this.handlers.get(event.keyCode)?.(event));
  }

  addCodeMap(keyCode: number, handler: (event: KeyboardEvent) => void): void {
    this.handlers.set(keyCode, handler);
  }
}
