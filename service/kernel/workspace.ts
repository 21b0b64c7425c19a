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
  /** True until a new user has completed the initial setup of their settings. */
  isNew: boolean;
  /** The ID of the workspace they last used, on any computer. */
  lastWorkspace?: string;
  /** The layout they last chose, on any computer. */
  interface: { layout: string | null; changed_at: string | null };
}

export interface Marketplace {
  id: string;
  name: string;
  country: string;
  currency: string;
}

/** The stored part of a workspace. */
export interface WorkspaceRecord {
  id: string;
  name: string;
  /** Which sample workspace this is. Null if a user created it. */
  sample: SampleName | null;
  /** "setup" while no Amazon account is connected. */
  mode: DataMode;
  hasKeepa: boolean;
  marketplace: Marketplace;
  /** How many days Amazon takes to post a day's transactions. */
  postingLagDays: number;
  /** Roles by user ID. */
  members: Map<string, Role>;
}

export interface Workspace extends WorkspaceRecord {
  clock: Clock;
  /** Includes the workspace's own offers. */
  world: World;
  store: Store;
  switches: Map<string, string[]>;
  /** All users of the service by ID, including former members. */
  users: ReadonlyMap<string, User>;
}
