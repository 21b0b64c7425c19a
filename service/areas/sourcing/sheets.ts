/** The Google Sheets tabs that leads are sent to. For each tab, this only stores the ASINs of its rows. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import { requireIntegration } from "#service/areas/integrations/connections.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { createRandom, createUuid } from "#service/kernel/random.ts";
import { rejectField, rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getLeads } from "./leads/leads.ts";

/**
 * The stored form keeps the owner's user ID. The response's "mine" depends on who asks, so
 * toTargetResponse works it out for each request.
 */
interface Target extends Omit<SheetsTarget, "mine"> {
  owner: string;
}

const getSpreadsheetUrl = (spreadsheet: string) =>
  `https://docs.google.com/spreadsheets/d/${spreadsheet}/edit`;
/**
 * Draws on the target's ID for 44 letters and digits, which is a form that parseSpreadsheetId also
 * accepts.
 */
const createSpreadsheetId = (id: string) =>
  createRandom(id).text(44, "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz0123456789");
/** Identifies a tab. Two targets can point to the same one. */
const getTabKey = ({ url, sheet_name }: Target) => `${url} ${sheet_name}`;

/**
 * Holds the targets in the order they were added, and the ASINs of each tab under its tab key.
 * Because rows belong to the tab and not to the target, two targets for the same tab share one
 * set.
 */
const getSheetsState = defineState("sourcing.sheets", (workspace: Workspace) => {
  const targets: Target[] = [];
  const rows = new Map<string, Set<string>>();
  const owner = [...workspace.members.keys()].find((userId) => workspace.members.get(userId) === "owner");
  if (workspace.sample === "live" && owner) {
    const id = createUuid(`${workspace.id} buy list`);
    const sentAt = workspace.clock.now() - 3 * DAY;
    const target: Target = {
      id,
      owner,
      name: "Buy list",
      sheet_name: "Leads",
      scope: "workspace",
      url: getSpreadsheetUrl(createSpreadsheetId(id)),
      last_synced_at: toIsoString(sentAt),
    };
    // Takes only approved leads found before the sample send three days ago, so the rows agree
    // with last_synced_at. Leads approved since then count as appended in the next send.
    const sentLeads = getLeads(workspace, "amazon").filter(
      (lead) => lead.status === "approved" && lead.discoveredAt < sentAt,
    );
    targets.push(target);
    rows.set(getTabKey(target), new Set(sentLeads.map(({ asin }) => asin)));
  }
  return { targets, rows };
});

/**
 * Every route here reaches the state through this check, so a workspace without a connected Google
 * account gets a 424 even when it only lists its targets.
 */
function requireSheets(workspace: Workspace) {
  if (requireIntegration(workspace, "google_sheets").status !== "connected")
    rejectRequest(424, { capability: "google_sheets", reason: "Connect Google Sheets first." });
  return getSheetsState(workspace);
}

/**
 * Returns a filtered copy with the stored target objects in it. Changing a target through it
 * lasts, but adding or removing one has to happen on the array from requireSheets.
 */
const getTargets = ({ workspace, user }: Context) =>
  requireSheets(workspace).targets.filter(({ scope, owner }) => scope === "workspace" || owner === user.id);

/** Keeps the names of personal sheets out of the audit log, which colleagues can read. */
const getAuditDetails = ({ scope, name }: Target) =>
  scope === "personal" ? { target: null, details: { scope } } : { target: name };

/**
 * A colleague's personal sheet gets the same refusal as a deleted one, so the answer doesn't
 * reveal that it exists.
 */
const requireTarget = (context: Context & { params: { target: string } }): Target =>
  requireFound(
    getTargets(context).find(({ id }) => id === context.params.target),
    "This sheet was removed.",
  );

const toTargetResponse = ({ owner, ...record }: Target, { user }: Context): SheetsTarget => ({
  ...record,
  mine: owner === user.id,
});

const targetFields = z.object({
  name: z.string().trim().min(1).max(120),
  scope: z.enum(["workspace", "personal"]),
});
/**
 * The pattern refuses an empty tab name, one over 100 characters, and any of ' ! [ ] * ? / \ and
 * the colon. "Q4: leads" fails because of its colon.
 */
const newTarget = targetFields.extend({
  mode: z.enum(["create", "existing"]),
  spreadsheet: z.string().trim().nullable().default(null),
  sheet_name: z.string().regex(/^[^'![\]*?/\\:]{1,100}$/, "A tab can't have this name."),
});

/**
 * Takes either a link, from which it reads the part after /spreadsheets/d/ up to the next slash,
 * or a bare ID. The URL is then rebuilt from the ID alone, so links that differ only in their
 * ending lead to the same tab key.
 */
const parseSpreadsheetId = (link: string | null) =>
  link?.match(/(?<=\/spreadsheets\/d\/)[\w-]{20,100}|^[\w-]{20,100}$/)?.[0] ??
  rejectField("body", "spreadsheet", "This isn't a link to a spreadsheet.");

/**
 * Compares the chosen leads with the ASINs already in the tab. For example, 12 requested IDs that
 * match 10 leads with 8 different ASINs, 3 of them in the tab, give 5 appended, 3 updated, 2
 * collapsed and 2 not found.
 */
function sendLeads(context: Context, target: Target): SheetsSyncResult {
  if (!context.workspace.members.has(target.owner))
    rejectRequest(
      409,
      "The person who added this sheet has left the workspace. Add another sheet to send leads.",
    );
  const { lead_ids } = context.parseBody(z.object({ lead_ids: z.array(z.string()).optional() }));
  // Without lead_ids, all Amazon leads are sent. An empty list is different: it becomes an empty
  // set, which is still truthy, so nothing is sent.
  const ids = lead_ids && new Set(lead_ids);
  const leads = getLeads(context.workspace, "amazon").filter(({ id }) => !ids || ids.has(id));
  const sentAsins = new Set(leads.map(({ asin }) => asin));
  // The row count replaces the details from getAuditDetails, but the null target of a personal
  // sheet stays, so its name is still left out.
  context.addAuditDetails({ ...getAuditDetails(target), details: { rows: sentAsins.size } });
  const { rows } = requireSheets(context.workspace);
  const existingAsins = rows.get(getTabKey(target)) ?? new Set();
  const appended = [...sentAsins].filter((asin) => !existingAsins.has(asin)).length;
  // Stores the union, so sending a few leads never drops the rows of earlier sends.
  rows.set(getTabKey(target), new Set([...existingAsins, ...sentAsins]));
  target.last_synced_at = toIsoString(context.now);
  return {
    updated: sentAsins.size - appended,
    appended,
    collapsed: leads.length - sentAsins.size,
    not_found: ids ? ids.size - leads.length : 0,
    url: target.url,
  };
}

const getRouteOptions = (action: string) =>
  ({ permission: "team.sheets", audit: `sheets_target.${action}` }) as const;

export const sheetsRoutes = [
  get("/sheets/targets", "member", (member) => getTargets(member).map((it) => toTargetResponse(it, member))),
  post("/sheets/targets", getRouteOptions("create"), (member) => {
    const { targets } = requireSheets(member.workspace);
    const { mode, spreadsheet, ...fields } = member.parseBody(newTarget);
    const id = randomUUID();
    const url = getSpreadsheetUrl(
      mode === "create" ? createSpreadsheetId(id) : parseSpreadsheetId(spreadsheet),
    );
    // The link has been parsed by now, so a refused link leaves no target behind.
    const target = { ...fields, id, url, owner: member.user.id, last_synced_at: null };
    targets.push(target);
    member.addAuditDetails(getAuditDetails(target));
    return respondCreated(toTargetResponse(target, member));
  }),
  patch("/sheets/targets/:target", getRouteOptions("update"), (member) => {
    const target = requireTarget(member);
    const changes = member.parseBody(targetFields.partial());
    // Refuses any scope from someone else, even the current one. Colleagues who can see the sheet
    // can still rename it.
    if (changes.scope && target.owner !== member.user.id)
      rejectRequest(403, "Only the person who added this sheet can change who can use it.");
    // Must come before the changes are applied: the log gets the old name, and a sheet that was
    // personal until now stays unnamed.
    member.addAuditDetails(getAuditDetails(target));
    return toTargetResponse(Object.assign(target, changes), member);
  }),
  del("/sheets/targets/:target", getRouteOptions("delete"), (member) => {
    const { targets } = requireSheets(member.workspace);
    const target = requireTarget(member);
    member.addAuditDetails(getAuditDetails(target));
    // Only the target goes. The tab's ASINs stay in the rows, so a target added later for the same
    // tab counts them as updated.
    targets.splice(targets.indexOf(target), 1);
  }),
  post("/sheets/targets/:target/sync-leads", getRouteOptions("send"), (member) =>
    sendLeads(member, requireTarget(member)),
  ),
  post("/integrations/google_sheets/sync-leads", getRouteOptions("send"), (member) => {
    // This route names no target, so it uses the earliest added one that the member can see.
    return sendLeads(member, requireFound(getTargets(member)[0], "Add a sheet first."));
  }),
];
