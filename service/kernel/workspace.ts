import type { DataMode } from "#core/api/records/account.ts";
import type { World } from "../world/world.ts";
import type { Clock } from "./clock.ts";

const ROLES = ["viewer", "analyst", "admin", "owner"] as const;
export type Role = (typeof ROLES)[number];

export interface User {
  id: string;
  email: string;
  name: string | null;
  /** Has just signed up. */
  isNew: boolean;
}

export interface Workspace {
  id: string;
  name: string;
  mode: DataMode;
  /** Role by user id. */
  members: Map<string, Role>;
  clock: Clock;
  world: World;
  /** What is still to happen here, in no order. */
  due: Due[];
}

interface Due {
  at: number;
  run(at: number): void;
}

export const atLeast = (role: Role, least: Role) => ROLES.indexOf(role) >= ROLES.indexOf(least);

/**
 * State that belongs to a workspace or a user: made by `seed` when first asked for, then kept and changed
 * in place. `const notes = stateOf((workspace: Workspace) => [])`, then `notes(workspace).push(…)`.
 */
export function stateOf<Owner extends object, State>(seed: (owner: Owner) => State): (owner: Owner) => State {
  const states = new WeakMap<Owner, { state: State }>();
  return (owner) => {
    let kept = states.get(owner);
    if (!kept) {
      kept = { state: seed(owner) };
      states.set(owner, kept);
    }
    return kept.state;
  };
}

/** State of one member in one workspace; ask with the request's context. */
export function memberStateOf<State>(
  seed: (workspace: Workspace, user: User) => State,
): (member: { workspace: Workspace; user: User }) => State {
  const members = stateOf((workspace: Workspace) => stateOf((user: User) => seed(workspace, user)));
  return ({ workspace, user }) => members(workspace)(user);
}

/** Lets something happen in a workspace when its clock has moved on by `ms`. */
export function after(workspace: Workspace, ms: number, run: (at: number) => void): void {
  workspace.due.push({ at: workspace.clock.now() + ms, run });
}

/** Runs what has fallen due, oldest first, including what that brings about. */
export function settle(workspace: Workspace): void {
  const now = workspace.clock.now();
  for (;;) {
    const next = workspace.due.filter(({ at }) => at <= now).sort((a, b) => a.at - b.at)[0];
    if (!next) return;
    workspace.due.splice(workspace.due.indexOf(next), 1);
    next.run(next.at);
  }
}
