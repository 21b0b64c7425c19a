import { z } from "zod";
import type { ListPage } from "#core/api/records/common.ts";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { auditLogCsv } from "#features/settings/audit-log.ts";
import { type AuditAction, type AuditNote, auditEvents, declaredActions } from "#service/kernel/audit.ts";
import { DAY, dayOf, HOUR, iso, isoDate, MINUTE } from "#service/kernel/clock.ts";
import { moment } from "#service/kernel/fields.ts";
import { csv } from "#service/kernel/files.ts";
import { offsetPage, offsetQuery } from "#service/kernel/lists.ts";
import { type Random, random } from "#service/kernel/random.ts";
import { get } from "#service/kernel/route.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Role, Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { hasRole } from "#ui/roles.ts";

type Deed = [action: AuditAction, least: Role, note: (dice: Random, product: Product) => AuditNote];

const costOf = (dice: Random, { basePrice }: Product) => (basePrice * dice.between(0.3, 0.55)).toFixed(2);

/** Sample events of an ordinary day. The first two don't need an Amazon account. */
const DEEDS: Deed[] = [
  [
    "lead.create",
    "analyst",
    (dice, it) => ({ target: it.asin, details: { acquisition_cost: costOf(dice, it) } }),
  ],
  ["lead.export", "viewer", (dice) => ({ details: { rows: dice.int(12, 480) } })],
  [
    "lead.update",
    "analyst",
    (dice, { asin }) => ({
      target: asin,
      details: { fields: dice.sample(["stage", "notes", "tags", "acquisition_cost"], dice.int(1, 2)) },
    }),
  ],
  [
    "finance.sync",
    "analyst",
    (dice) => ({ target: "Amazon Seller Account", details: { days: dice.pick([7, 30, 90]) } }),
  ],
  ["saved_item.create", "analyst", () => ({ details: { shared: false } })],
  ["integration.check", "admin", () => ({ target: "Amazon Seller Account" })],
];

/** Sample events from the 60 days before the first recorded one, oldest first. */
const past = stateOf("settings.audit-past", (workspace: Workspace): AuditLogEntry[] => {
  if (!workspace.sample) return [];
  const dice = random(`${workspace.id} audit`);
  const [first] = auditEvents(workspace);
  const today = dayOf(first ? Date.parse(first.created_at) : workspace.clock.now()) * DAY;
  // Use the original members and connection, because the current ones may be newer than these events.
  const { isSolo, mode } = WORKSPACES[workspace.sample];
  const people = isSolo ? [PEOPLE.owner] : Object.values(PEOPLE);
  const hadAmazon = mode !== "setup";
  const events: AuditLogEntry[] = [];
  const add = (
    at: number,
    actor: string,
    action: AuditAction,
    { target = null, details = null }: AuditNote,
  ) => events.push({ id: dice.uuid(), created_at: iso(at), actor, action, target, details });

  const start = today - 60 * DAY;
  if (hadAmazon) add(start, people[0]!.email, "integration.connect", { target: "Amazon Seller Account" });
  for (let day = start; day < today; day += DAY) {
    for (const { email, role } of people.filter(() => dice.chance(hadAmazon ? 0.45 : 0.05))) {
      let at = day + dice.int(13 * HOUR, 20 * HOUR);
      add(at, email, "auth.sign_in", {});
      const own = DEEDS.slice(0, hadAmazon ? undefined : 2).filter(([, least]) => hasRole(role, least));
      for (const [action, , note] of dice.sample(own, dice.int(0, own.length))) {
        at += dice.int(MINUTE, 35 * MINUTE);
        add(at, email, action, note(dice, dice.pick(workspace.world.products)));
      }
    }
  }
  return events.sort((a, b) => a.created_at.localeCompare(b.created_at));
});

const eventsOf = (workspace: Workspace) => [...past(workspace), ...auditEvents(workspace)].reverse();

const filter = z.object({
  action: z.string().optional(),
  since: moment.optional(),
  until: moment.optional(),
});

/** An action that ends with a dot matches its whole category. */
const matching = (
  workspace: Workspace,
  { action, since = -Infinity, until = Infinity }: z.output<typeof filter>,
) =>
  eventsOf(workspace).filter((event) => {
    const at = Date.parse(event.created_at);
    const isMeant =
      !action || (action.endsWith(".") ? event.action.startsWith(action) : event.action === action);
    return isMeant && at >= since && at <= until;
  });

export const auditRoutes = [
  get(
    "/audit-logs",
    "team.audit_log",
    ({ workspace, query }): ListPage<AuditLogEntry> =>
      offsetPage(matching(workspace, query(filter)), query(offsetQuery)),
  ),
  get("/audit-logs/actions", "team.audit_log", ({ workspace }) =>
    [...new Set([...declaredActions, ...eventsOf(workspace).map(({ action }) => action)])].sort(),
  ),
  get(
    "/audit-logs/export.csv",
    { right: "team.audit_log", audit: "audit_log.export" },
    ({ workspace, query, now, note }) => {
      const events = matching(workspace, query(filter));
      note({ details: { rows: events.length } });
      const [header, ...rows] = auditLogCsv(events);
      return csv(`zanquill-audit-log-${isoDate(now)}.csv`, header, rows);
    },
  ),
];
