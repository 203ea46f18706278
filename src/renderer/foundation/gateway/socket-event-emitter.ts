/**
 * Keeps a list of listeners for each event name and calls them in the order they were added.
 * Adding goes through `addListener`, also for `on` and `once`, so the announcement and the warning
 * about too many apply to each way. A one-time listener is stored as a wrapper, and the emitter
 * remembers which function it stands for, so that it can be removed by the original.
 */
type Listener = (...values: never[]) => void;

const DEFAULT_MAXIMUM = 10;

/** Global as `quorvoSocket.EventEmitter`, so its member names must stay. */
export class SocketEventEmitter {
  private readonly lists = new Map<string, Listener[]>();
  private readonly warned = new Set<string>();
  private readonly originals = new WeakMap<Listener, Listener>();
  private maximum = DEFAULT_MAXIMUM;

  on(name: string, listener: Listener): this {
    return this.addListener(name, listener);
  }

  addListener(name: string, listener: Listener): this {
    requireFunction(listener, 'addListener only takes instances of Function');
    // Raised before the listener is stored, so a "newListener" listener isn't told of itself.
    this.emit('newListener', name, listener);
    const list = this.listeners(name);
    list.push(listener);
    if (this.maximum > 0 && list.length > this.maximum && !this.warned.has(name)) {
      this.warned.add(name);
      console.error(
        '(node) warning: possible EventEmitter memory leak detected. %d listeners added. Use emitter.setMaxListeners() to increase limit.',
        list.length,
      );
    }
    return this;
  }

  once(name: string, listener: Listener): this {
    requireFunction(listener, '.once only takes instances of Function');
    const wrapper: Listener = (...values) => {
      // Removed before the call, so an event of the same name raised by the listener doesn't run
      // it again.
      this.removeListener(name, wrapper);
      listener.apply(this, values);
    };
    this.originals.set(wrapper, listener);
    return this.addListener(name, wrapper);
  }

  removeListener(name: string, listener: Listener): this {
    requireFunction(listener, 'removeListener only takes instances of Function');
    const list = this.listeners(name);
    // Finds the first match only: a function that was added twice needs two removals.
    const index = list.findIndex((one) => one === listener || this.originals.get(one) === listener);
    if (index >= 0) list.splice(index, 1);
    return this;
  }

  removeAllListeners(name?: string): this {
    if (name === undefined) this.lists.clear();
    else this.lists.delete(name);
    return this;
  }

  /**
   * Returns the stored array itself, which adding and removing change in place; an unknown name
   * gets an empty one stored first.
   */
  listeners(name: string): Listener[] {
    const list = this.lists.get(name) ?? [];
    this.lists.set(name, list);
    return list;
  }

  /**
   * A count of 0 or less turns the warning off.
   */
  setMaxListeners(count: number): void {
    this.maximum = count;
  }

  emit(name: string, ...values: unknown[]): void {
    // Goes through a copy, as one-time listeners take themselves out of the list meanwhile, which
    // would make the loop skip the next one.
    for (const listener of [...(this.lists.get(name) ?? [])]) listener.apply(this, values as never[]);
  }
}

function requireFunction(listener: unknown, message: string): void {
  if (typeof listener !== 'function') throw new Error(message);
}
