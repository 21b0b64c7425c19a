import { randomUUID } from "node:crypto";
import type { DataPlane } from "#core/api/records/common.ts";
import type { Notification } from "#core/api/records/notifications.ts";
import { iso } from "#service/kernel/clock.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Role, User, Workspace } from "#service/kernel/workspace.ts";
import { hasRole } from "#ui/roles.ts";

/**
 * A notification for a workspace. The path of its link must be lowercase, or the inbox won't open it. A new category
 * also needs its switches in `preferences.ts` and its tab in `inbox.ts`.
 */
export interface News extends Pick<Notification, "category" | "title" | "body" | "link" | "payload"> {
  plane: DataPlane;
  /** The ids of the recipients. Without it, all members get the notification. */
  to?: string[];
  severity?: Notification["severity"];
  /** If false, it never shows as a desktop pop-up, whatever the member's settings are. */
  desktop?: boolean;
}

type Notice = News & Pick<Notification, "id" | "created_at">;

const MOST_KEPT = 2000;

export const notices = stateOf("notifications.told", (_: Workspace): Notice[] => []);

export function notify(workspace: Workspace, news: News, at = workspace.clock.now()): void {
  const all = notices(workspace);
  if (all.push({ ...news, id: randomUUID(), created_at: iso(at) }) > MOST_KEPT) all.shift();
}

/** Notifies the other owners and admins, and the people in `about`, that someone has changed roles or members. */
export function tellOfAccess(
  workspace: Workspace,
  by: User,
  { about = [], ...news }: Pick<News, "title" | "body"> & { about?: string[] },
): void {
  const concerned = new Set([...membersFrom(workspace, "admin"), ...about]);
  concerned.delete(by.id);
  notify(workspace, {
    ...news,
    plane: "amazon",
    to: [...concerned],
    category: "security",
    link: "/settings/workspace",
  });
}

/** Removes notifications about something that no longer exists. */
export function takeBack(workspace: Workspace, isOfIt: (notice: Notice) => boolean): void {
  const all = notices(workspace);
  all.splice(0, all.length, ...all.filter((notice) => !isOfIt(notice)));
}

/** Returns the ids of the members with at least this role. */
const membersFrom = ({ members }: Workspace, least: Role) =>
  [...members].flatMap(([id, role]) => (hasRole(role, least) ? id : []));
