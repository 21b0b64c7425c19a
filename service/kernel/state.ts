import type { Store } from "./store.ts";
import type { User, Workspace } from "./workspace.ts";

/** A workspace, or the service itself. */
interface StateOwner {
  id: string;
  store: Store;
}

const stateNames = new Set<string>();

function registerName(name: string): void {
  if (stateNames.has(name)) throw new Error(`Two states are named "${name}".`);
  stateNames.add(name);
}

/**
 * Defines state that survives a restart. `seed` creates it on first use, and callers change it in place. It must be
 * plain data (Map, Set and typed arrays are fine), and refer to products, sellers and other records by ID.
 * `const getNotes = defineState("research.notes", (_: Workspace): Note[] => [])`, then `getNotes(workspace).push(…)`.
 */
export function defineState<Owner extends StateOwner, State extends object>(
  name: string,
  seed: (owner: Owner) => State,
): (owner: Owner) => State {
  registerName(name);
  return (owner) => owner.store.get(`${name} ${owner.id}`, () => seed(owner));
}

/** Defines state that each member has in each workspace. Pass the request's context to get it. */
export function defineMemberState<State extends object>(
  name: string,
  seed: (workspace: Workspace, user: User) => State,
): (member: { workspace: Workspace; user: User }) => State {
  registerName(name);
  return ({ workspace, user }) =>
    workspace.store.get(`${name} ${workspace.id} ${user.id}`, () => seed(workspace, user));
}

/** Caches something that can be calculated from other data, such as an index. The cache is rebuilt after a restart. */
export function defineCache<Owner extends object, Value extends object>(
  createValue: (owner: Owner) => Value,
): (owner: Owner) => Value {
  const values = new WeakMap<Owner, Value>();
  return (owner) => {
    if (!values.has(owner)) values.set(owner, createValue(owner));
    return values.get(owner)!;
  };
}
