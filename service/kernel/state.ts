import type { Store } from "./store.ts";
import type { User, Workspace } from "./workspace.ts";

/** A workspace, or the service itself. */
interface Owner {
  id: string;
  store: Store;
}

const names = new Set<string>();

function claim(name: string): void {
  if (names.has(name)) throw new Error(`Two states are named "${name}".`);
  names.add(name);
}

/**
 * State that outlives a restart: made by `seed` when first asked for, then changed in place. It is plain data (also
 * Map, Set and typed arrays) and names products, sellers and other states' records by their ids.
 * `const notes = stateOf("research.notes", (_: Workspace): Note[] => [])`, then `notes(workspace).push(…)`.
 */
export function stateOf<Own extends Owner, State extends object>(
  name: string,
  seed: (owner: Own) => State,
): (owner: Own) => State {
  claim(name);
  return (owner) => owner.store.get(`${name} ${owner.id}`, () => seed(owner));
}

/** State of one member in one workspace; ask with the request's context. */
export function memberStateOf<State extends object>(
  name: string,
  seed: (workspace: Workspace, user: User) => State,
): (member: { workspace: Workspace; user: User }) => State {
  claim(name);
  return ({ workspace, user }) =>
    workspace.store.get(`${name} ${workspace.id} ${user.id}`, () => seed(workspace, user));
}

/** What follows from the seed and the kept state, such as an index: held in memory, made anew after a restart. */
export function derivedOf<Own extends object, Value extends object>(
  make: (owner: Own) => Value,
): (owner: Own) => Value {
  const values = new WeakMap<Own, Value>();
  return (owner) => {
    if (!values.has(owner)) values.set(owner, make(owner));
    return values.get(owner)!;
  };
}
