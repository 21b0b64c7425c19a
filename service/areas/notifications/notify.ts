import { randomUUID } from "node:crypto";
import type { DataPlane } from "#core/api/records/common.ts";
import type { Notification } from "#core/api/records/notifications.ts";
import { hasRole } from "#core/session/roles.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Role, User, Workspace } from "#service/kernel/workspace.ts";

/**
 * A notification for a workspace. The path of its link must be lowercase, or the inbox won't open it. A new category
 * also needs its switches in `preferences.ts` and its tab in `inbox.ts`.
 */
export interface NotificationInput
  extends Pick<Notification, "category" | "title" | "body" | "link" | "payload"> {
  plane: DataPlane;
  /** The ids of the recipients. Without it, all members get the notification. */
  to?: string[];
  severity?: Notification["severity"];
  /** If false, it never shows as a desktop pop-up, whatever the member's settings are. */
  desktop?: boolean;
}

type StoredNotification = NotificationInput & Pick<Notification, "id" | "created_at">;

const MAX_NOTIFICATIONS = 2000;

export const getStoredNotifications = defineState(
  "notifications.told",
  (_: Workspace): StoredNotification[] => [],
);

export function notify(
  workspace: Workspace,
  notification: NotificationInput,
  now = workspace.clock.now(),
): void {
  const notifications = getStoredNotifications(workspace);
  notifications.push({ ...notification, id: randomUUID(), created_at: toIsoString(now) });
  if (notifications.length > MAX_NOTIFICATIONS) notifications.shift();
}

/** Notifies the other owners and admins, and the people in `affectedIds`, that someone has changed roles or members. */
export function notifyAboutAccess(
  workspace: Workspace,
  author: User,
  { affectedIds = [], ...texts }: Pick<NotificationInput, "title" | "body"> & { affectedIds?: string[] },
): void {
  const recipientIds = new Set([...getMembersWithRole(workspace, "admin"), ...affectedIds]);
  recipientIds.delete(author.id);
  notify(workspace, {
    ...texts,
    plane: "amazon",
    to: [...recipientIds],
    category: "security",
    link: "/settings/workspace",
  });
}

/** Removes notifications about something that no longer exists. */
export function deleteNotifications(
  workspace: Workspace,
  shouldDelete: (notification: StoredNotification) => boolean,
): void {
  const notifications = getStoredNotifications(workspace);
  notifications.splice(
    0,
    notifications.length,
    ...notifications.filter((notification) => !shouldDelete(notification)),
  );
}

/** Returns the ids of the members with at least this role. */
const getMembersWithRole = ({ members }: Workspace, minRole: Role) =>
  [...members].flatMap(([id, role]) => (hasRole(role, minRole) ? id : []));
