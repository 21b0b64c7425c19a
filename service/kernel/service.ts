import type { DataMode } from "#core/api/records/account.ts";
import { createWorld, type World } from "../world/world.ts";
import { type Clock, createClock } from "./clock.ts";
import { createFaults } from "./faults.ts";
import { uuidOf } from "./random.ts";
import type { Role, User, Workspace } from "./workspace.ts";

export type AuthMode = "dev" | "oidc";

export interface ServiceOptions {
  seed?: string;
  /** A moment to stand at; without it the service follows the system's clock. */
  clock?: number | string;
  authMode?: AuthMode;
}

/** Everything one running service knows. */
export interface Service {
  authMode: AuthMode;
  signupEnabled: boolean;
  requireMfa: boolean;
  /** How long an access token of the identity provider lasts. */
  accessSeconds: number;
  policy: {
    minimum_version: string | null;
    force_security_update: boolean;
    scope: "everyone" | "pilot" | "none";
  };
  clock: Clock;
  world: World;
  users: Map<string, User>;
  workspaces: Map<string, Workspace>;
  faults: ReturnType<typeof createFaults>;
}

/** The people who are always there, one for each role in every seeded workspace. */
export const PEOPLE: Record<Role, { email: string; name: string }> = {
  owner: { email: "owner@zanquill.example", name: "Nora Lindqvist" },
  admin: { email: "admin@zanquill.example", name: "Mateo Alvarez" },
  analyst: { email: "analyst@zanquill.example", name: "Priya Raman" },
  viewer: { email: "viewer@zanquill.example", name: "Tom Becker" },
};

/** The workspaces that are always there; their ids never change. */
export const WORKSPACES = {
  live: { id: uuidOf("workspace live"), name: "Harbor & Lane" },
  setup: { id: uuidOf("workspace setup"), name: "Northfield Goods" },
  demo: { id: uuidOf("workspace demo"), name: "Demo Workspace" },
} as const;

export function createService(options: ServiceOptions): Service {
  const clock = createClock(options.clock);
  const service: Service = {
    authMode: options.authMode ?? "dev",
    signupEnabled: true,
    requireMfa: false,
    accessSeconds: 300,
    policy: { minimum_version: null, force_security_update: false, scope: "none" },
    clock,
    world: createWorld(options.seed ?? "zanquill", clock),
    users: new Map(),
    workspaces: new Map(),
    faults: createFaults(),
  };
  for (const [mode, { id, name }] of Object.entries(WORKSPACES)) {
    openWorkspace(service, id, name, mode as DataMode);
  }
  for (const [role, { email, name }] of Object.entries(PEOPLE)) {
    const { id } = addUser(service, email, name);
    for (const workspace of service.workspaces.values()) workspace.members.set(id, role as Role);
  }
  return service;
}

export function openWorkspace(service: Service, id: string, name: string, mode: DataMode): Workspace {
  const { clock, world } = service;
  const workspace: Workspace = { id, name, mode, members: new Map(), clock, world, due: [] };
  service.workspaces.set(id, workspace);
  return workspace;
}

const userId = (email: string) => uuidOf(`user ${email.trim().toLowerCase()}`);

export const userByEmail = (service: Service, email: string) => service.users.get(userId(email));

/** The user with this address; a new one without any workspace when there is none yet. */
export function addUser(service: Service, email: string, name: string | null): User {
  const id = userId(email);
  const user = service.users.get(id) ?? { id, email: email.trim(), name: name?.trim() || null, isNew: false };
  service.users.set(id, user);
  return user;
}

export const workspacesOf = (service: Service, user: User) =>
  [...service.workspaces.values()].filter(({ members }) => members.has(user.id));
