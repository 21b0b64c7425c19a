import { randomUUID } from "node:crypto";
import { DEMO_ACCOUNT } from "#core/session/demo-account.ts";
import { uuidOf } from "../kernel/random.ts";
import {
  addUser,
  firstIdOf,
  openWorkspace,
  type Service,
  userByEmail,
  WORKSPACES,
  workspacesOf,
} from "../kernel/service.ts";
import { stateOf } from "../kernel/state.ts";
import type { User, Workspace } from "../kernel/workspace.ts";
import { acceptInvitations } from "./invitations.ts";

const deletedIds = stateOf("identity.deleted", (_: Service) => new Set<string>());
/** How many private workspaces have been created for each user, by user ID. */
const privateWorkspaces = stateOf("identity.private-workspaces", (_: Service) => new Map<string, number>());

export const isDeleted = (service: Service, userId: string) => deletedIds(service).has(userId);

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
 * Creates an account. Private data of a deleted account stays stored under its ID, so a new account with the same
 * address gets another ID.
 */
const signUp = (service: Service, email: string, name: string | null) =>
  addUser(service, email, name, isDeleted(service, firstIdOf(email)) ? randomUUID() : undefined);

/**
 * Returns the user with this address, and creates one if necessary. The user joins all workspaces that have invited
 * them, and gets a workspace of their own if they have none. Only the demo account joins the sample workspaces without
 * an invitation.
 */
export function admit(service: Service, email: string, name: string | null): User {
  const known = userByEmail(service, email);
  const user = known ?? signUp(service, email, name);
  acceptInvitations(service, user);
  if (!known && service.authMode === "dev" && user.email === DEMO_ACCOUNT.email) joinSamples(service, user);
  if (workspacesOf(service, user).length === 0) {
    openPrivateWorkspace(service, user);
    user.isNew ||= !known;
  }
  return user;
}

function joinSamples({ workspaces }: Service, user: User): void {
  for (const { id, isSolo } of Object.values(WORKSPACES)) {
    const members = workspaces.get(id)?.members;
    if (!isSolo && !members?.has(user.id)) members?.set(user.id, "owner");
  }
}

/** Deletes the account with its state and tokens. Its address can sign up again. */
export function forgetUser(service: Service, { id }: User): void {
  deletedIds(service).add(id);
  service.users.delete(id);
  service.store.forget(id);
}
