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
 * Defines state that survives a restart. `seed` creates it on first use, and callers change it in place. It must be
 * plain data (Map, Set and typed arrays are fine), and refer to products, sellers and other records by ID.
 * `const notes = stateOf("research.notes", (_: Workspace): Note[] => [])`, then `notes(workspace).push(…)`.
 */
export function stateOf<Own extends Owner, State extends object>(
  name: string,
  seed: (owner: Own) => State,
): (owner: Own) => State {
  claim(name);
  return (owner) => owner.store.get(`${name} ${owner.id}`, () => seed(owner));
}

/** Defines state that each member has in each workspace. Pass the request's context to get it. */
export function memberStateOf<State extends object>(
  name: string,
  seed: (workspace: Workspace, user: User) => State,
): (member: { workspace: Workspace; user: User }) => State {
  claim(name);
  return ({ workspace, user }) =>
    workspace.store.get(`${name} ${workspace.id} ${user.id}`, () => seed(workspace, user));
}

/** Caches something that can be calculated from other data, such as an index. The cache is rebuilt after a restart. */
export function derivedOf<Own extends object, Value extends object>(
  make: (owner: Own) => Value,
): (owner: Own) => Value {
  const values = new WeakMap<Own, Value>();
  return (owner) => {
    if (!values.has(owner)) values.set(owner, make(owner));
    return values.get(owner)!;
  };
}
