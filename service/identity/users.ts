import { DEMO_ACCOUNT } from "#core/session/demo-account.ts";
import { uuidOf } from "../kernel/random.ts";
import {
  addUser,
  openWorkspace,
  type Service,
  userByEmail,
  WORKSPACES,
  workspacesOf,
} from "../kernel/service.ts";
import { stateOf } from "../kernel/state.ts";
import type { User, Workspace } from "../kernel/workspace.ts";
import { acceptInvitations } from "./invitations.ts";

/** By user id: how many accounts of that address were deleted, and how many workspaces it was given. */
const deletions = stateOf("identity.deletions", (_: Service) => new Map<string, number>());
const privateWorkspaces = stateOf("identity.private-workspaces", (_: Service) => new Map<string, number>());

export const deletionsOf = (service: Service, userId: string) => deletions(service).get(userId) ?? 0;

export function openPrivateWorkspace(service: Service, user: User): Workspace {
  const number = (privateWorkspaces(service).get(user.id) ?? 0) + 1;
  privateWorkspaces(service).set(user.id, number);
  return openWorkspace(service, {
    id: uuidOf(`workspace ${number} of ${user.id}`),
    name: user.name ? `${user.name}'s workspace` : "My workspace",
    mode: "setup",
    members: new Map([[user.id, "owner"]]),
  });
}

/**
 * The user with this address, who joins where invited and is never without a workspace. Only the account of the demo
 * sign-in comes into the seeded workspaces uninvited.
 */
export function admit(service: Service, email: string, name: string | null): User {
  const isKnown = userByEmail(service, email) !== undefined;
  const user = addUser(service, email, name);
  acceptInvitations(service, user);
  if (!isKnown) {
    user.life = deletionsOf(service, user.id);
    if (service.authMode === "dev" && user.email === DEMO_ACCOUNT.email) joinSamples(service, user);
  }
  if (workspacesOf(service, user).length === 0) {
    openPrivateWorkspace(service, user);
    user.isNew ||= !isKnown;
  }
  return user;
}

function joinSamples({ workspaces }: Service, user: User): void {
  for (const { id, isSolo } of Object.values(WORKSPACES)) {
    const members = workspaces.get(id)?.members;
    if (!isSolo && !members?.has(user.id)) members?.set(user.id, "owner");
  }
}

/** Ends the account with its state and its tokens. The address may sign up anew. */
export function forgetUser(service: Service, { id }: User): void {
  deletions(service).set(id, deletionsOf(service, id) + 1);
  service.users.delete(id);
  service.store.forget(id);
}
