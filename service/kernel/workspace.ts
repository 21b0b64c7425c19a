import type { DataMode, WorkspaceRole } from "#core/api/records/account.ts";
import type { World } from "../world/world.ts";
import type { Clock } from "./clock.ts";
import type { Store } from "./store.ts";

export type Role = WorkspaceRole;
export type SampleName = "live" | "quiet" | "europe" | "setup" | "bare" | "demo";

export interface User {
  id: string;
  email: string;
  name: string | null;
  /** Has just signed up. */
  isNew: boolean;
  /** The id of the workspace that they were last in, on any computer. */
  lastWorkspace?: string;
  /** The layout last chosen on any computer. */
  interface: { layout: string | null; changed_at: string | null };
}

export interface Marketplace {
  id: string;
  name: string;
  country: string;
  currency: string;
}

/** What is kept of a workspace itself. */
export interface WorkspaceRecord {
  id: string;
  name: string;
  /** Which of the seeded workspaces it is; null for one that somebody made. */
  sample: SampleName | null;
  /** "setup" while it has no Amazon account. */
  mode: DataMode;
  hasKeepa: boolean;
  marketplace: Marketplace;
  /** How long Amazon takes to post a day's money. */
  postingLagDays: number;
  /** Role by user id. */
  members: Map<string, Role>;
}

export interface Workspace extends WorkspaceRecord {
  clock: Clock;
  /** With the workspace's own offers among the others. */
  world: World;
  store: Store;
  switches: Map<string, string[]>;
  /** Everybody the service knows, by id: former members too. */
  users: ReadonlyMap<string, User>;
}
