import { randomUUID } from "node:crypto";
import { DEMO_ACCOUNT } from "#core/session/demo-account.ts";
import { createUuid } from "../kernel/random.ts";
import {
  addUser,
  findUserByEmail,
  getFirstUserId,
  getUserWorkspaces,
  openWorkspace,
  type Service,
  WORKSPACES,
} from "../kernel/service.ts";
import { defineState } from "../kernel/state.ts";
import type { User, Workspace } from "../kernel/workspace.ts";
import { acceptInvitations } from "./invitations.ts";

const getDeletedIds = defineState("identity.deleted", (_: Service) => new Set<string>());
/** How many private workspaces have been created for each user, by user ID. */
const getPrivateWorkspaceCounts = defineState(
  "identity.private-workspaces",
  (_: Service) => new Map<string, number>(),
);

export const isUserDeleted = (service: Service, userId: string) => getDeletedIds(service).has(userId);

export function createPrivateWorkspace(service: Service, user: User): Workspace {
  const workspaceNumber = (getPrivateWorkspaceCounts(service).get(user.id) ?? 0) + 1;
  getPrivateWorkspaceCounts(service).set(user.id, workspaceNumber);
  return openWorkspace(service, {
    id: createUuid(`workspace ${workspaceNumber} of ${user.id}`),
    name: user.name ? `${user.name}'s workspace` : "My workspace",
    mode: "setup",
    members: new Map([[user.id, "owner"]]),
  });
}

/**
 * Creates an account. Private data of a deleted account stays stored under its ID, so a new account with the same
 * address gets another ID.
 */
const createAccount = (service: Service, email: string, name: string | null) =>
  addUser(service, email, name, isUserDeleted(service, getFirstUserId(email)) ? randomUUID() : undefined);

/**
 * Returns the user with this address, and creates one if necessary. The user joins all workspaces that have invited
 * them, and gets a workspace of their own if they have none. Only the demo account joins the sample workspaces without
 * an invitation.
 */
export function findOrCreateUser(service: Service, email: string, name: string | null): User {
  const existingUser = findUserByEmail(service, email);
  const user = existingUser ?? createAccount(service, email, name);
  acceptInvitations(service, user);
  if (!existingUser && service.authMode === "dev" && user.email === DEMO_ACCOUNT.email)
    joinSampleWorkspaces(service, user);
  if (getUserWorkspaces(service, user).length === 0) {
    createPrivateWorkspace(service, user);
    user.isNew ||= !existingUser;
  }
  return user;
}

function joinSampleWorkspaces({ workspaces }: Service, user: User): void {
  for (const { id, isSolo } of Object.values(WORKSPACES)) {
    const members = workspaces.get(id)?.members;
    if (!isSolo && !members?.has(user.id)) members?.set(user.id, "owner");
  }
}

/** Deletes the account with its state and tokens. Its address can sign up again. */
export function deleteUser(service: Service, { id }: User): void {
  getDeletedIds(service).add(id);
  service.users.delete(id);
  service.store.deleteStateOf(id);
}
