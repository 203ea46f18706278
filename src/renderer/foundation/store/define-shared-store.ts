import { defineStore, getActivePinia, type Pinia, type StateTree } from 'pinia';
import type { DeepReadonly } from 'vue';

type GetterTable<State> = Record<string, (state: State) => unknown>;
type CommitTable<State> = Record<string, (state: State, payload: any) => void>;
type ActionTable = Record<string, (...values: any[]) => unknown>;

type Payload<Commit> = Commit extends (state: any, ...values: infer Values) => void
  ? { [Index in keyof Values]: DeepReadonly<Values[Index]> }
  : never;

/** What a page sees of a module: everything to read, and `commit` as the one way to write. */
export type SharedStore<State, Getters, Commits, Actions> = DeepReadonly<State> & {
  readonly [Name in keyof Getters]: Getters[Name] extends (...values: any) => infer Value
    ? DeepReadonly<Value>
    : never;
} & Actions & {
    commit<Name extends keyof Commits>(name: Name, ...payload: Payload<Commits[Name]>): void;
  };

export interface SharedStoreDefinition<Path extends string, State, Getters, Commits, Actions> {
  (pinia?: Pinia): SharedStore<State, Getters, Commits, Actions>;
  readonly path: Path;
  readonly initialState: () => State;
}

/** A commit by its full name, as it travels between windows: "shareModules/usersModule/addUser". */
export type CommitListener = (commit: string, payload: unknown) => void;

export const ROOT_PATH = 'globalModule';

const listeners = new WeakMap<Pinia, Set<CommitListener>>();

/** Hears every commit of the window's modules, in their order. */
export function onCommit(pinia: Pinia, listener: CommitListener): () => void {
  const all = listeners.get(pinia) ?? new Set();
  listeners.set(pinia, all.add(listener));
  return () => void all.delete(listener);
}

/**
 * A module of the big class's store. Its state changes by commits alone, so that another window can repeat
 * them and hold the same state. Getters and actions reach other modules by their `use…` functions.
 */
export function defineSharedStore<
  const Path extends string,
  State extends StateTree,
  Getters extends GetterTable<State>,
  Commits extends CommitTable<State>,
  Actions extends ActionTable = Record<never, never>,
>(
  path: Path,
  options: { state: () => State; getters: Getters; commits: Commits; actions?: Actions },
): SharedStoreDefinition<Path, State, Getters, Commits, Actions> {
  const prefix = path === ROOT_PATH ? '' : `${path}/`;
  const useStore = defineStore(path, {
    state: options.state,
    getters: options.getters as GetterTable<StateTree>,
    actions: {
      ...options.actions,
      commit(name: string, payload?: unknown) {
        if (!Object.hasOwn(options.commits, name)) throw new Error(`${path} has no commit "${name}"`);
        // Told before it is done: commits that it causes in watchers come after it everywhere.
        listeners.get(getActivePinia()!)?.forEach((listener) => listener(prefix + name, payload));
        options.commits[name]!(this.$state as State, plainCopy(payload));
      },
    },
  });
  return Object.assign((pinia?: Pinia) => useStore(pinia) as any, { path, initialState: options.state });
}

/** The plain commit that puts its payload into one field: `commits: { setName: setter('name') }`. */
export const setter =
  <State, Field extends keyof State>(field: Field) =>
  (state: State, value: State[Field]): void => {
    state[field] = value;
  };

/** What another window gets of a payload. Records that are already in the store stay separate as well. */
function plainCopy(payload: unknown): unknown {
  return typeof payload === 'object' && payload !== null ? JSON.parse(JSON.stringify(payload)) : payload;
}
