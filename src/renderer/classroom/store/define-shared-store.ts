import { defineStore, type Pinia, type StateTree } from 'pinia';
import type { DeepReadonly } from 'vue';

type GetterTable<State> = Record<string, (state: State) => unknown>;
type CommitTable<State> = Record<string, (state: State, payload: never) => void>;
type ActionTable = Record<string, (...values: never[]) => unknown>;

type Payload<Commit> = Commit extends (state: never, ...values: infer Values) => void
  ? { [Index in keyof Values]: DeepReadonly<Values[Index]> }
  : never;

/** A module as pages see it: everything to read, and `commit` as the one way to write. */
type SharedStore<State, Getters, Commits, Actions> = DeepReadonly<State> & {
  readonly [Name in keyof Getters]: Getters[Name] extends (...values: never[]) => infer Value
    ? DeepReadonly<Value>
    : never;
} & Actions & {
    commit<Name extends keyof Commits>(name: Name, ...payload: Payload<Commits[Name]>): void;
  };

interface SharedStoreDefinition<Path extends string, State, Getters, Commits, Actions> {
  (pinia?: Pinia): SharedStore<State, Getters, Commits, Actions>;
  readonly path: Path;
  readonly initialState: () => State;
}

export const ROOT_PATH = 'globalModule';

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
  const useStore = defineStore(path, {
    state: options.state,
    getters: options.getters as GetterTable<StateTree>,
    actions: {
      ...options.actions,
      /** `isCopy`: nobody else holds the payload. */
      commit(name: string, payload?: unknown, isCopy = false) {
        if (!Object.hasOwn(options.commits, name)) throw new Error(`${path} has no commit "${name}"`);
        options.commits[name]!(this.$state as State, (isCopy ? payload : plainCopy(payload)) as never);
      },
    },
  });
  return Object.assign((pinia?: Pinia) => useStore(pinia) as never, { path, initialState: options.state });
}

/** The plain commit that puts its payload into one field: `commits: { setName: setter('name') }`. */
export const setter =
  <State, Field extends keyof State>(field: Field) =>
  (state: State, value: State[Field]): void => {
    state[field] = value;
  };

/** Copies a payload as the way to another window does. Records that are already in the store stay separate as well. */
function plainCopy(payload: unknown): unknown {
  return typeof payload === 'object' && payload !== null ? JSON.parse(JSON.stringify(payload)) : payload;
}
