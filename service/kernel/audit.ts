import { randomUUID } from "node:crypto";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { iso } from "./clock.ts";
import { stateOf } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

/** The type of record, in the singular, and the action: "lead.update". */
export type AuditAction = `${string}.${string}`;

export type AuditNote = Partial<Pick<AuditLogEntry, "target" | "details">>;

const MOST_EVENTS = 20_000;

/** All actions that routes can record. */
export const declaredActions = new Set<string>();

/** All audit events of a workspace, oldest first. */
export const auditEvents = stateOf("kernel.audit", (_: Workspace): AuditLogEntry[] => []);

/** Records an event. Only needed for changes that a route's own `audit` event doesn't cover. */
export function recordEvent(
  { workspace, user, now }: { workspace: Workspace; user: User; now: number },
  action: AuditAction,
  { target = null, details = null }: AuditNote = {},
): void {
  const events = auditEvents(workspace);
  events.push({ id: randomUUID(), created_at: iso(now), actor: user.email, action, target, details });
  if (events.length > MOST_EVENTS) events.shift();
}

const NAMING_FIELDS = ["name", "label", "sku", "asin", "email", "title"];

/**
 * Returns the target of a write whose handler doesn't name a target: the name in the response, or else the IDs in the
 * path.
 */
export function targetOf(answer: unknown, params: Record<string, string>): string | null {
  const fields: Record<string, unknown> = Object(answer);
  const name = NAMING_FIELDS.map((field) => fields[field]).find((it): it is string => typeof it === "string");
  const ids = Object.entries(params).flatMap(([param, id]) => (/code|token|secret/i.test(param) ? [] : id));
  return name || ids.join(" ") || null;
}
