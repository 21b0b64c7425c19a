import { z } from "zod";
import { planeOf } from "#core/api/plane.ts";
import type { KeepaLeadsSaved } from "#core/api/records/keepa.ts";
import type { LeadCreated } from "#core/api/records/sourcing.ts";
import { need } from "#service/kernel/access.ts";
import { amount, asin, flag } from "#service/kernel/fields.ts";
import { found, refuseField } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { LEAD_STATUSES } from "#ui/product/lead-status.ts";
import { describedFilters } from "./described.ts";
import { leadAnswer, readerOf } from "./figures.ts";
import { addLead, analyseLead, changeLead, hasTag, isLead, leadsOf, removeLead, withTags } from "./leads.ts";
import { leadFile, leadPage } from "./list.ts";

const text = (most: number) => z.string().trim().max(most).nullable();
const money = amount.refine((it) => Number(it) <= 100_000, "Enter an amount up to 100,000").nullable();
const status = z.enum(LEAD_STATUSES);
const tagName = z.string().trim().min(1).max(60);

const leadFields = z
  .object({
    title: text(1000),
    brand: text(200),
    status,
    tags: z.array(tagName).transform((names) => withTags([], names)),
    supplier_name: text(200),
    supplier_url: z
      .string()
      .trim()
      .regex(/^https?:\/\/\S+$/i, "Enter a full web address")
      .nullable(),
    supplier_sku: text(120),
    pack_quantity: z.number().int().min(1).max(1000),
    acquisition_cost: money,
    sale_price: money,
    notes: text(5000),
  })
  .partial();
const newLead = leadFields.extend({
  asin,
  fulfillment: z.enum(["FBA", "FBM"]).nullish(),
  source: z.string().optional(),
  analyze: z.boolean().optional(),
});
const keepaRows = z.object({
  rows: z
    .array(z.looseObject({ asin: z.string() }))
    .max(10_000)
    .optional(),
  tag: tagName.optional(),
});
const bulk = z.object({
  ids: z.array(z.string()).min(1).max(500),
  status: status.optional(),
  add_tags: z.array(tagName).default([]),
  remove_tags: z.array(tagName).default([]),
  delete: flag,
});

type OfLead = Context & { params: { lead: string } };

function leadAt({ workspace, plane, params, note }: OfLead) {
  const lead = found(
    leadsOf(workspace, plane).find(({ id }) => id === params.lead),
    "This lead was deleted.",
  );
  note({ target: lead.asin });
  return lead;
}

function addOne(member: Context): LeadCreated | Response {
  const { source = member.plane === "keepa" ? "keepa_research" : "manual", ...input } = member.body(newLead);
  if (planeOf(source) !== member.plane)
    refuseField("body", "source", "This source belongs to the other leads list.");
  const { lead, ...outcome } = addLead(member, { ...input, source });
  member.note({ target: lead.asin, details: outcome.existing ? { existing: true } : null });
  const answer = { ...leadAnswer(readerOf(member), lead), ...outcome };
  return outcome.existing ? answer : created(answer);
}

/** Adds a lead for each row. Skips products that are already leads, including those in Amazon research. */
function addRows(member: Context, rows: { asin: string }[], tag?: string): KeepaLeadsSaved {
  const rejected = rows.filter((row) => !member.world.product(row.asin));
  let added = 0;
  for (const row of rows) {
    if (rejected.includes(row) || isLead(member.workspace, row.asin)) continue;
    addLead(member, { asin: row.asin, source: "keepa_research", tags: tag ? [tag] : [] });
    added++;
  }
  member.note({ target: "Keepa research", details: { added } });
  return {
    added,
    skipped: rows.length - rejected.length - added,
    rejected: rejected.map((row) => ({ asin: row.asin, reason: "Unknown product" })),
  };
}

const UPDATE = { right: "work", audit: "lead.update" } as const;

function changedLead(member: OfLead) {
  const fields = member.body(leadFields);
  const lead = leadAt(member);
  member.note({ details: { fields: Object.keys(fields) } });
  return changeLead(member.workspace, lead, fields);
}

export const leadRoutes = [
  get("[/keepa]/leads", "member", leadPage),
  get("[/keepa]/leads/export.csv", { right: "member", audit: "lead.export" }, leadFile),
  get("[/keepa]/leads/:lead", "member", (member) => leadAnswer(readerOf(member), leadAt(member))),
  /** On the Keepa plane, this also accepts the rows of a product list. */
  post("[/keepa]/leads", { right: "work", audit: "lead.create" }, (member) => {
    const { rows, tag } = member.body(keepaRows);
    return rows && member.plane === "keepa" ? addRows(member, rows, tag) : addOne(member);
  }),
  patch("[/keepa]/leads/:lead/fields", UPDATE, (member) => leadAnswer(readerOf(member), changedLead(member))),
  patch("[/keepa]/leads/:lead", UPDATE, (member) => {
    const { workspace, plane } = member;
    const analyses = plane === "amazon" && member.query(z.object({ reanalyze: flag })).reanalyze;
    if (analyses) need(workspace, "amazon");
    const changed = changedLead(member);
    const { lead, warnings } = analyses ? analyseLead(member, changed) : { lead: changed, warnings: [] };
    return { ...leadAnswer(readerOf(member), lead), warnings };
  }),
  del("[/keepa]/leads/:lead", { right: "work", audit: "lead.delete" }, (member) => {
    removeLead(member.workspace, leadAt(member));
  }),
  post(
    "[/keepa]/leads/bulk",
    { right: "work", audit: "lead.bulk_update" },
    ({ workspace, plane, body, note }) => {
      const command = body(bulk);
      const ids = new Set(command.ids);
      const leads = leadsOf(workspace, plane).filter(({ id }) => ids.has(id));
      for (const lead of leads) {
        if (command.delete) {
          removeLead(workspace, lead);
          continue;
        }
        const tags = withTags(lead.tags, command.add_tags).filter(
          (tag) => !hasTag({ tags: command.remove_tags }, tag),
        );
        changeLead(workspace, lead, { status: command.status ?? lead.status, tags });
      }
      note({ target: "Leads", details: { leads: leads.length, deleted: command.delete } });
      return { updated: leads.length, requested: ids.size };
    },
  ),
  post("/ai/nl-search", { right: "ai.filter_by_rules", audit: false }, ({ workspace, body }) => {
    const { text } = body(z.object({ text: z.string().trim().min(2).max(500), target: z.literal("leads") }));
    return describedFilters(text, [...new Set(leadsOf(workspace).flatMap(({ tags }) => tags))]);
  }),
];
