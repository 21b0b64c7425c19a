/** The Google Sheets tabs that leads are sent to. For each tab, this only stores the ASINs of its rows. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SheetsSyncResult, SheetsTarget } from "#core/api/records/integrations.ts";
import { integration } from "#service/areas/integrations/connections.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { random, uuidOf } from "#service/kernel/random.ts";
import { found, refuse, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { leadsOf } from "./leads/leads.ts";

interface Target extends Omit<SheetsTarget, "mine"> {
  owner: string;
}

const urlOf = (spreadsheet: string) => `https://docs.google.com/spreadsheets/d/${spreadsheet}/edit`;
const spreadsheetFor = (id: string) =>
  random(id).text(44, "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnopqrstuvwxyz0123456789");
/** Identifies a tab. Two targets can point to the same one. */
const tabOf = ({ url, sheet_name }: Target) => `${url} ${sheet_name}`;

const sheets = stateOf("sourcing.sheets", (workspace: Workspace) => {
  const targets: Target[] = [];
  const rows = new Map<string, Set<string>>();
  const [owner] = [...workspace.members].find(([, role]) => role === "owner") ?? [];
  if (workspace.sample === "live" && owner) {
    const id = uuidOf(`${workspace.id} buy list`);
    const sentAt = workspace.clock.now() - 3 * DAY;
    const target: Target = {
      id,
      owner,
      name: "Buy list",
      sheet_name: "Leads",
      scope: "workspace",
      url: urlOf(spreadsheetFor(id)),
      last_synced_at: iso(sentAt),
    };
    const sent = leadsOf(workspace, "amazon").filter(
      (lead) => lead.status === "approved" && lead.discoveredAt < sentAt,
    );
    targets.push(target);
    rows.set(tabOf(target), new Set(sent.map(({ asin }) => asin)));
  }
  return { targets, rows };
});

function sheetsOf(workspace: Workspace) {
  if (integration(workspace, "google_sheets").status !== "connected")
    refuse(424, { capability: "google_sheets", reason: "Connect Google Sheets first." });
  return sheets(workspace);
}

const targetsOf = ({ workspace, user }: Context) =>
  sheetsOf(workspace).targets.filter(({ scope, owner }) => scope === "workspace" || owner === user.id);

/** Keeps the names of personal sheets out of the audit log, which colleagues can read. */
const noteOf = ({ scope, name }: Target) =>
  scope === "personal" ? { target: null, details: { scope } } : { target: name };

const targetAt = (member: Context & { params: { target: string } }): Target =>
  found(
    targetsOf(member).find(({ id }) => id === member.params.target),
    "This sheet was removed.",
  );

const answer = ({ owner, ...record }: Target, { user }: Context): SheetsTarget => ({
  ...record,
  mine: owner === user.id,
});

const naming = z.object({
  name: z.string().trim().min(1).max(120),
  scope: z.enum(["workspace", "personal"]),
});
const newTarget = naming.extend({
  mode: z.enum(["create", "existing"]),
  spreadsheet: z.string().trim().nullable().default(null),
  sheet_name: z.string().regex(/^[^'![\]*?/\\:]{1,100}$/, "A tab can't have this name."),
});

const linkedSpreadsheet = (link: string | null) =>
  link?.match(/(?<=\/spreadsheets\/d\/)[\w-]{20,100}|^[\w-]{20,100}$/)?.[0] ??
  refuseField("body", "spreadsheet", "This isn't a link to a spreadsheet.");

function sendLeads(member: Context, target: Target): SheetsSyncResult {
  if (!member.workspace.members.has(target.owner))
    refuse(409, "The person who added this sheet has left the workspace. Add another sheet to send leads.");
  const { lead_ids } = member.body(z.object({ lead_ids: z.array(z.string()).optional() }));
  const ids = lead_ids && new Set(lead_ids);
  const leads = leadsOf(member.workspace, "amazon").filter(({ id }) => !ids || ids.has(id));
  const sent = new Set(leads.map(({ asin }) => asin));
  member.note({ ...noteOf(target), details: { rows: sent.size } });
  const { rows } = sheetsOf(member.workspace);
  const before = rows.get(tabOf(target)) ?? new Set();
  const appended = [...sent].filter((asin) => !before.has(asin)).length;
  rows.set(tabOf(target), new Set([...before, ...sent]));
  target.last_synced_at = iso(member.now);
  return {
    updated: sent.size - appended,
    appended,
    collapsed: leads.length - sent.size,
    not_found: ids ? ids.size - leads.length : 0,
    url: target.url,
  };
}

const rule = (verb: string) => ({ right: "team.sheets", audit: `sheets_target.${verb}` }) as const;

export const sheetsRoutes = [
  get("/sheets/targets", "member", (member) => targetsOf(member).map((it) => answer(it, member))),
  post("/sheets/targets", rule("create"), (member) => {
    const { targets } = sheetsOf(member.workspace);
    const { mode, spreadsheet, ...named } = member.body(newTarget);
    const id = randomUUID();
    const url = urlOf(mode === "create" ? spreadsheetFor(id) : linkedSpreadsheet(spreadsheet));
    const target = { ...named, id, url, owner: member.user.id, last_synced_at: null };
    targets.push(target);
    member.note(noteOf(target));
    return created(answer(target, member));
  }),
  patch("/sheets/targets/:target", rule("update"), (member) => {
    const target = targetAt(member);
    const changes = member.body(naming.partial());
    if (changes.scope && target.owner !== member.user.id)
      refuse(403, "Only the person who added this sheet can change who can use it.");
    member.note(noteOf(target));
    return answer(Object.assign(target, changes), member);
  }),
  del("/sheets/targets/:target", rule("delete"), (member) => {
    const { targets } = sheetsOf(member.workspace);
    const target = targetAt(member);
    member.note(noteOf(target));
    targets.splice(targets.indexOf(target), 1);
  }),
  post("/sheets/targets/:target/sync-leads", rule("send"), (member) => sendLeads(member, targetAt(member))),
  post("/integrations/google_sheets/sync-leads", rule("send"), (member) => {
    return sendLeads(member, found(targetsOf(member)[0], "Add a sheet first."));
  }),
];
