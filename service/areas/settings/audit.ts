/*
 * Serves a workspace's audit log as pages, as a list of action names and as a CSV file. The log
 * joins made-up past events, which only sample workspaces have, to the recorded ones. Both lists
 * run from oldest to newest, and the samples end before the day of the first recorded event, so
 * joining and reversing them gives newest first without another sort. The page and the CSV file
 * share one filter, so the same query selects the same events in both.
 */
import { z } from "zod";
import type { ListPage } from "#core/api/records/common.ts";
import type { AuditLogEntry } from "#core/api/records/settings.ts";
import { hasRole } from "#core/session/roles.ts";
import { auditLogCsv } from "#features/settings/audit-log.ts";
import {
  type AuditAction,
  type AuditDetails,
  declaredActions,
  getAuditEvents,
} from "#service/kernel/audit.ts";
import { DAY, HOUR, MINUTE, toIsoDate, toIsoString, toUtcDay } from "#service/kernel/clock.ts";
import { timestamp } from "#service/kernel/fields.ts";
import { createCsvResponse } from "#service/kernel/files.ts";
import { getOffsetPage, offsetQuery } from "#service/kernel/lists.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import { get } from "#service/kernel/route.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Role, Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";

/**
 * A kind of event that sample sessions can contain. It is used only for people whose role reaches
 * `minRole`, and is left out of workspaces that had no Amazon connection unless
 * `worksWithoutAmazon` is set.
 */
interface EventTemplate {
  action: AuditAction;
  minRole: Role;
  worksWithoutAmazon?: true;
  createDetails: (rng: Random, product: Product) => AuditDetails;
}

/**
 * Between 30% and 55% of the base price, as text with two decimals: a price of 20 gives "6.00" to
 * "11.00".
 */
const createSampleCost = (rng: Random, { basePrice }: Product) =>
  (basePrice * rng.between(0.3, 0.55)).toFixed(2);

/** Sample events of an ordinary day. */
const EVENT_TEMPLATES: EventTemplate[] = [
  {
    action: "lead.create",
    minRole: "analyst",
    worksWithoutAmazon: true,
    createDetails: (rng, product) => ({
      target: product.asin,
      details: { acquisition_cost: createSampleCost(rng, product) },
    }),
  },
  {
    action: "lead.export",
    minRole: "viewer",
    worksWithoutAmazon: true,
    createDetails: (rng) => ({ details: { rows: rng.int(12, 480) } }),
  },
  {
    action: "lead.update",
    minRole: "analyst",
    createDetails: (rng, { asin }) => ({
      target: asin,
      details: { fields: rng.sample(["stage", "notes", "tags", "acquisition_cost"], rng.int(1, 2)) },
    }),
  },
  {
    action: "finance.sync",
    minRole: "analyst",
    createDetails: (rng) => ({
      target: "Amazon Seller Account",
      details: { days: rng.pick([7, 30, 90]) },
    }),
  },
  {
    action: "saved_item.create",
    minRole: "analyst",
    // Has no target, just as real events don't name what people save only for themselves.
    createDetails: () => ({ details: { shared: false } }),
  },
  {
    action: "integration.check",
    minRole: "admin",
    createDetails: () => ({ target: "Amazon Seller Account" }),
  },
];

/** Sample events from the 60 days before the first recorded one, oldest first. */
const getSampleEvents = defineState("settings.audit-past", (workspace: Workspace): AuditLogEntry[] => {
  if (!workspace.sample) return [];
  // Seeded with the workspace's ID, so the events don't vary at random. Every draw moves the
  // generator on, so adding or reordering draws changes all the events after it.
  const rng = createRandom(`${workspace.id} audit`);
  const [firstEvent] = getAuditEvents(workspace);
  // Midnight UTC of the first recorded event's day, or of the current day if nothing is recorded
  // yet. Samples stay before it.
  const today = toUtcDay(firstEvent ? Date.parse(firstEvent.created_at) : workspace.clock.now()) * DAY;
  // Use the original members and connection, because the current ones may be newer than these events.
  const { isSolo, mode } = WORKSPACES[workspace.sample];
  const people = isSolo ? [PEOPLE.owner] : Object.values(PEOPLE);
  const hadAmazon = mode !== "setup";
  const templates = EVENT_TEMPLATES.filter(({ worksWithoutAmazon }) => hadAmazon || worksWithoutAmazon);
  const events: AuditLogEntry[] = [];
  const addEvent = (
    time: number,
    actor: string,
    action: AuditAction,
    { target = null, details = null }: AuditDetails,
  ) => events.push({ id: rng.uuid(), created_at: toIsoString(time), actor, action, target, details });

  /** Adds a sign-in, and what the person did after it. */
  function addSession(day: number, { email, role }: (typeof people)[number]): void {
    // Sessions must end before midnight, or the last one could overlap the recorded events. The
    // latest start is 20:00, and six events at most 35 minutes apart end by 23:30. A seventh
    // template would allow 00:05.
    let time = day + rng.int(13 * HOUR, 20 * HOUR);
    addEvent(time, email, "auth.sign_in", {});
    const allowedTemplates = templates.filter(({ minRole }) => hasRole(role, minRole));
    // Zero leaves a session with just the sign-in.
    const eventCount = rng.int(0, allowedTemplates.length);
    for (const { action, createDetails } of rng.sample(allowedTemplates, eventCount)) {
      time += rng.int(MINUTE, 35 * MINUTE);
      addEvent(time, email, action, createDetails(rng, rng.pick(workspace.world.products)));
    }
  }

  const start = today - 60 * DAY;
  // Comes at midnight of the first day, before any session can start, so the connection precedes
  // the events that need it.
  if (hadAmazon)
    addEvent(start, PEOPLE.owner.email, "integration.connect", { target: "Amazon Seller Account" });
  for (let day = start; day < today; day += DAY) {
    // Over 60 days, each person signs in on about 27 days with Amazon, or 3 without.
    const activePeople = people.filter(() => rng.chance(hadAmazon ? 0.45 : 0.05));
    for (const person of activePeople) addSession(day, person);
  }
  // Sessions of different people overlap within a day, so the events aren't in order yet. ISO
  // times in one format sort correctly as text.
  return events.sort((a, b) => a.created_at.localeCompare(b.created_at));
});

/**
 * Spreading into a new array keeps `reverse` from changing the stored lists.
 */
const getAllEvents = (workspace: Workspace) =>
  [...getSampleEvents(workspace), ...getAuditEvents(workspace)].reverse();

const filterSchema = z.object({
  action: z.string().optional(),
  since: timestamp.optional(),
  until: timestamp.optional(),
});

/** An action that ends with a dot matches its whole category. */
const findMatchingEvents = (
  workspace: Workspace,
  { action, since = -Infinity, until = Infinity }: z.output<typeof filterSchema>,
) =>
  getAllEvents(workspace).filter((event) => {
    const time = Date.parse(event.created_at);
    // A missing or empty action matches everything. `lead.` matches `lead.create` but not
    // `lead_tag.create`, because the dot is part of the prefix, and `lead` matches only an action
    // with exactly that name.
    const matchesAction =
      !action || (action.endsWith(".") ? event.action.startsWith(action) : event.action === action);
    // Both ends are included, so an event at exactly `since` or `until` is kept.
    return matchesAction && time >= since && time <= until;
  });

/**
 * All three routes need the same permission. The list of actions combines the declared ones with
 * those found in the log, so it includes actions that haven't occurred yet, and no name twice.
 */
export const auditRoutes = [
  get(
    "/audit-logs",
    "team.audit_log",
    ({ workspace, parseQuery }): ListPage<AuditLogEntry> =>
      getOffsetPage(findMatchingEvents(workspace, parseQuery(filterSchema)), parseQuery(offsetQuery)),
  ),
  get("/audit-logs/actions", "team.audit_log", ({ workspace }) =>
    [...new Set([...declaredActions, ...getAllEvents(workspace).map(({ action }) => action)])].sort(),
  ),
  get(
    "/audit-logs/export.csv",
    { permission: "team.audit_log", audit: "audit_log.export" },
    ({ workspace, parseQuery, now, addAuditDetails }) => {
      const events = findMatchingEvents(workspace, parseQuery(filterSchema));
      // Stores the number of exported events with the record of this export, not the filter that
      // was used.
      addAuditDetails({ details: { rows: events.length } });
      const [header, ...rows] = auditLogCsv(events);
      return createCsvResponse(`zanquill-audit-log-${toIsoDate(now)}.csv`, header, rows);
    },
  ),
];
