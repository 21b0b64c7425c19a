/*
 * Assembles a service from its clock, world and store, and turns its workspaces back into records
 * that can be saved. `createService` takes `users` straight from the stored directory, so changes
 * to that map reach the saved state directly. Open workspaces live in a separate map, because they
 * also carry the service's shared objects; `serializeState` strips those and puts the records back
 * into the directory before the store serializes it.
 */
import { addOwnOffers } from "../shop/offers.ts";
import { createWorld, PRODUCT_COUNTS, type World } from "../world/world.ts";
import { type Clock, createClock, toUtcDay } from "./clock.ts";
import { createFaults } from "./faults.ts";
import { createUuid } from "./random.ts";
import { DEFAULT_TRAITS, PEOPLE, WORKSPACES } from "./samples.ts";
import { createStore, type SerializedState, type Store } from "./store.ts";
import type { Switches } from "./switches.ts";
import type { SampleName, User, Workspace, WorkspaceRecord } from "./workspace.ts";

export { PEOPLE, WORKSPACES };

/**
 * A state file's stamp includes the seed, so after a change here, files saved under the default
 * are set aside.
 */
export const DEFAULT_SEED = "zanquill";

export type AuthMode = "dev" | "oidc";

export interface ServiceOptions {
  seed?: string;
  /** The time to stop the clock at. By default, it follows the system clock. */
  clock?: number | string;
  authMode?: AuthMode;
  /** "small" by default. */
  size?: World["size"];
}

export interface Service {
  id: "service";
  authMode: AuthMode;
  signupEnabled: boolean;
  requireMfa: boolean;
  /** How long an access token lasts. */
  accessSeconds: number;
  policy: {
    minimum_version: string | null;
    force_security_update: boolean;
    scope: "everyone" | "pilot" | "none";
  };
  /** False while the state can't be written to disk. */
  canSave: boolean;
  clock: Clock;
  world: World;
  store: Store;
  switches: Switches;
  users: Map<string, User>;
  workspaces: Map<string, Workspace>;
  faults: ReturnType<typeof createFaults>;
}

/** All users and workspaces. */
const getDirectory = (store: Store) =>
  store.get("kernel.directory", () => ({
    users: new Map<string, User>(),
    workspaces: [] as WorkspaceRecord[],
  }));

/** Creates a service with fresh sample data, or with the state saved in `savedState`. */
export function createService(
  options: ServiceOptions,
  savedState?: SerializedState,
  clock = createClock(options.clock),
): Service {
  const store = createStore(savedState);
  const { users, workspaces } = getDirectory(store);
  // Stored on the first start, so a restart days later still hands `createWorld` the same first
  // day.
  const { firstDay } = store.get("kernel.world", () => ({ firstDay: toUtcDay(clock.now()) }));
  const service: Service = {
    id: "service",
    authMode: options.authMode ?? "dev",
    signupEnabled: true,
    requireMfa: false,
    accessSeconds: 300,
    policy: { minimum_version: null, force_security_update: false, scope: "none" },
    canSave: true,
    clock,
    world: createWorld(
      options.seed ?? DEFAULT_SEED,
      clock,
      PRODUCT_COUNTS[options.size ?? "small"],
      firstDay,
    ),
    store,
    switches: new Map(),
    users,
    workspaces: new Map(),
    faults: createFaults(),
  };
  // `savedState` decides, not the number of records: an empty saved directory opens no workspaces.
  // The samples need `service` to exist, since they add their users to it.
  for (const record of savedState ? workspaces : createSampleWorkspaces(service))
    openWorkspace(service, record);
  return service;
}

function createSampleWorkspaces(service: Service): WorkspaceRecord[] {
  const team = Object.values(PEOPLE).map(
    ({ email, name, role }) => [addUser(service, email, name).id, role] as const,
  );
  // Later spreads win: "quiet" keeps its own lag of 9 days but takes the US marketplace from the
  // defaults. `isSolo` is taken out, so it shapes `members` without being stored.
  return Object.entries(WORKSPACES).map(([sample, { isSolo, ...traits }]) => ({
    ...DEFAULT_TRAITS,
    ...traits,
    sample: sample as SampleName,
    members: new Map(team.filter(([, role]) => !isSolo || role === "owner")),
  }));
}

/** Updates the store's serialized state. Returns whether it changed. */
export function serializeState(service: Service, scope: "touched" | "all"): boolean {
  // `getDirectory` marks the directory as used, so it is compared even when `scope` is "touched".
  // The store must be stripped because it holds functions, which `serialize` rejects.
  getDirectory(service.store).workspaces = Array.from(
    service.workspaces.values(),
    ({ clock, world, store, switches, users, ...record }) => record,
  );
  return service.store.updateSerialized(scope);
}

export function openWorkspace(
  { clock, world, store, switches, users, workspaces }: Service,
  record: Pick<WorkspaceRecord, "id" | "name" | "mode"> & Partial<WorkspaceRecord>,
): Workspace {
  // The record overrides the defaults, and the service's objects override the record.
  const workspace = {
    ...DEFAULT_TRAITS,
    sample: null,
    members: new Map(),
    ...record,
    clock,
    world,
    store,
    switches,
    users,
  };
  // Comes after the literal because `addOwnOffers` needs the workspace itself.
  workspace.world = addOwnOffers(world, workspace);
  workspaces.set(workspace.id, workspace);
  return workspace;
}

/** Deletes a workspace and all its state. */
export function removeWorkspace({ workspaces, store }: Service, { id }: Workspace): void {
  // The stored directory lists the workspace until `serializeState` rebuilds it from this map.
  workspaces.delete(id);
  store.deleteStateOf(id);
}

const normalizeEmail = (email: string) => email.trim().toLowerCase();

/**
 * Normalizes both sides because `addUser` keeps the case of the address.
 */
export const findUserByEmail = ({ users }: Service, email: string) =>
  [...users.values()].find((user) => normalizeEmail(user.email) === normalizeEmail(email));

/** The ID of the first account with this email address. */
export const getFirstUserId = (email: string) => createUuid(`user ${normalizeEmail(email)}`);

/** Adds a user who isn't a member of any workspace yet. */
export function addUser(
  service: Service,
  email: string,
  name: string | null,
  id = getFirstUserId(email),
): User {
  const user: User = {
    id,
    email: email.trim(),
    name: name?.trim() || null,
    isNew: false,
    interface: { layout: null, changed_at: null },
  };
  // The default ID depends only on the address, so adding an address twice without an `id`
  // replaces the first user.
  service.users.set(id, user);
  return user;
}

export const getUserWorkspaces = (service: Service, user: User) =>
  [...service.workspaces.values()].filter(({ members }) => members.has(user.id));
