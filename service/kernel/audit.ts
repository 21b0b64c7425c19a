import { randomUUID } from "node:crypto";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { iso } from "./clock.ts";
import { stateOf } from "./state.ts";
import type { User, Workspace } from "./workspace.ts";

/** Such as "lead.update": the thing, in the singular, and what was done to it. */
export type AuditAction = `${string}.${string}`;

export type AuditNote = Partial<Pick<AuditLogEntry, "target" | "details">>;

const MOST_EVENTS = 20_000;

/** The actions that the routes have declared. */
export const declaredActions = new Set<string>();

/** What was done in a workspace, the oldest first. */
export const auditEvents = stateOf("kernel.audit", (_: Workspace): AuditLogEntry[] => []);

/** A route's event is recorded for it; this is for what happens without one. */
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

/** What a write was about when its handler doesn't say: the name in its answer, else the ids in its path. */
export function targetOf(answer: unknown, params: Record<string, string>): string | null {
  const fields: Record<string, unknown> = Object(answer);
  const name = NAMING_FIELDS.map((field) => fields[field]).find((it): it is string => typeof it === "string");
  const ids = Object.entries(params).flatMap(([param, id]) => (/code|token|secret/i.test(param) ? [] : id));
  return name || ids.join(" ") || null;
}
