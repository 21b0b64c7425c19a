import { randomUUID } from "node:crypto";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { toIsoString } from "./clock.ts";
import { defineState } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

/** The type of record, in the singular, and the action: "lead.update". */
export type AuditAction = `${string}.${string}`;

export type AuditDetails = Partial<Pick<AuditLogEntry, "target" | "details">>;

const MAX_EVENTS = 20_000;

/** All actions that routes can record. */
export const declaredActions = new Set<string>();

/** All audit events of a workspace, oldest first. */
export const getAuditEvents = defineState("kernel.audit", (_: Workspace): AuditLogEntry[] => []);

/** Records an event. Only needed for changes that a route's own `audit` event doesn't cover. */
export function recordAuditEvent(
  { workspace, user, now }: { workspace: Workspace; user: User; now: number },
  action: AuditAction,
  { target = null, details = null }: AuditDetails = {},
): void {
  const events = getAuditEvents(workspace);
  events.push({ id: randomUUID(), created_at: toIsoString(now), actor: user.email, action, target, details });
  if (events.length > MAX_EVENTS) events.shift();
}

const NAME_FIELDS = ["name", "label", "sku", "asin", "email", "title"];

/**
 * Returns the target of a write whose handler doesn't name a target: the name in the response, or else the IDs in the
 * path.
 */
export function getAuditTarget(response: unknown, params: Record<string, string>): string | null {
  const fields: Record<string, unknown> = Object(response);
  const name = NAME_FIELDS.map((field) => fields[field]).find((it): it is string => typeof it === "string");
  const ids = Object.entries(params)
    .filter(([param]) => !/code|token|secret/i.test(param))
    .map(([, id]) => id);
  return name || ids.join(" ") || null;
}
