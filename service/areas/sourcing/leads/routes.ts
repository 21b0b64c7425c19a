/*
 * Handles requests about leads: paging and exporting the list, reading, adding, changing and
 * deleting leads, bulk changes, and turning a description into filters. A body is parsed against
 * the schemas below, the lead is looked up within the request's own plane, and the work itself
 * goes to the functions in leads.ts. Changes return a new record, so a handler must build its
 * response from the returned lead and not from the one it looked up.
 */
import { z } from "zod";
import { planeOf } from "#core/api/plane.ts";
import type { KeepaLeadsSaved } from "#core/api/records/keepa.ts";
import type { LeadCreated } from "#core/api/records/sourcing.ts";
import { LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { assertRequirements } from "#service/kernel/access.ts";
import { amount, asin, flag } from "#service/kernel/fields.ts";
import { rejectField, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { getFigureContext, toLeadResponse } from "./figures.ts";
import {
  addLead,
  analyseLead,
  changeLead,
  getLeads,
  hasTag,
  isLead,
  mergeTags,
  removeDuplicateTags,
  removeLead,
} from "./leads.ts";
import { createLeadFile, getLeadPage } from "./list.ts";
import { parseDescription } from "./parse-description.ts";

/**
 * Trims before it measures, so outer spaces don't count towards the limit. Null is accepted and
 * differs from leaving the field out.
 */
const createTextSchema = (maxLength: number) => z.string().trim().max(maxLength).nullable();
const moneySchema = amount.refine((it) => Number(it) <= 100_000, "Enter an amount up to 100,000").nullable();
const status = z.enum(LEAD_STATUSES);
const tagName = z.string().trim().min(1).max(60);

/**
 * Because of partial(), a body can hold just the fields to change. A missing field stays missing
 * and gets no default.
 */
const leadFields = z
  .object({
    title: createTextSchema(1000),
    brand: createTextSchema(200),
    status,
    tags: z.array(tagName).transform(removeDuplicateTags),
    supplier_name: createTextSchema(200),
    supplier_url: z
      .string()
      .trim()
      .regex(/^https?:\/\/\S+$/i, "Enter a full web address")
      .nullable(),
    supplier_sku: createTextSchema(120),
    pack_quantity: z.number().int().min(1).max(1000),
    acquisition_cost: moneySchema,
    sale_price: moneySchema,
    notes: createTextSchema(5000),
  })
  .partial();
/**
 * The source is any string here. addSingleLead checks that it belongs to the plane.
 */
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
const bulkUpdate = z.object({
  ids: z.array(z.string()).min(1).max(500),
  status: status.optional(),
  add_tags: z.array(tagName).default([]),
  remove_tags: z.array(tagName).default([]),
  delete: flag,
});

type LeadContext = Context & { params: { lead: string } };

/**
 * The search covers one plane, so the id of a lead on the other plane is refused like a deleted
 * one.
 */
function requireLead({ workspace, plane, params, addAuditDetails }: LeadContext) {
  const lead = requireFound(
    getLeads(workspace, plane).find(({ id }) => id === params.lead),
    "This lead was deleted.",
  );
  addAuditDetails({ target: lead.asin });
  return lead;
}

function addSingleLead(context: Context): LeadCreated | Response {
  const { source = context.plane === "keepa" ? "keepa_research" : "manual", ...input } =
    context.parseBody(newLead);
  // Checked before addLead, so a refused source adds nothing.
  if (planeOf(source) !== context.plane)
    rejectField("body", "source", "This source belongs to the other leads list.");
  const { lead, ...outcome } = addLead(context, { ...input, source });
  context.addAuditDetails({ target: lead.asin, details: outcome.existing ? { existing: true } : null });
  const response = { ...toLeadResponse(getFigureContext(context), lead), ...outcome };
  // A product that is already a lead gets a normal response with the existing lead, not a created
  // one.
  return outcome.existing ? response : respondCreated(response);
}

/** Adds a lead for each row. Skips products that are already leads, including those in Amazon research. */
function addProductRows(context: Context, rows: { asin: string }[], tag?: string): KeepaLeadsSaved {
  const rejected = rows.filter((row) => !context.world.findProduct(row.asin));
  let added = 0;
  for (const row of rows) {
    // Checking isLead inside the loop also catches an ASIN that occurs twice in the rows: the
    // first adds the lead, the second counts as skipped.
    if (rejected.includes(row) || isLead(context.workspace, row.asin)) continue;
    addLead(context, { asin: row.asin, source: "keepa_research", tags: tag ? [tag] : [] });
    added++;
  }
  context.addAuditDetails({ target: "Keepa research", details: { added } });
  // With 10 rows, 2 of them unknown and 5 added, skipped is 10 - 2 - 5 = 3.
  return {
    added,
    skipped: rows.length - rejected.length - added,
    rejected: rejected.map((row) => ({ asin: row.asin, reason: "Unknown product" })),
  };
}

const UPDATE_OPTIONS = { permission: "work", audit: "lead.update" } as const;

function updateLead(member: LeadContext) {
  const fields = member.parseBody(leadFields);
  const lead = requireLead(member);
  // Logs the names of the changed fields, not their values.
  member.addAuditDetails({ details: { fields: Object.keys(fields) } });
  return changeLead(member.workspace, lead, fields);
}

export const leadRoutes = [
  get("[/keepa]/leads", "member", getLeadPage),
  get("[/keepa]/leads/export.csv", { permission: "member", audit: "lead.export" }, createLeadFile),
  get("[/keepa]/leads/:lead", "member", (member) =>
    toLeadResponse(getFigureContext(member), requireLead(member)),
  ),
  /** On the Keepa plane, this also accepts the rows of a product list. */
  post("[/keepa]/leads", { permission: "work", audit: "lead.create" }, (member) => {
    // A body for a single lead also passes this schema, since rows is optional and zod drops
    // unknown keys. addSingleLead then parses the same body again with its own schema. An empty
    // rows array still counts as a list and adds nothing.
    const { rows, tag } = member.parseBody(keepaRows);
    return rows && member.plane === "keepa" ? addProductRows(member, rows, tag) : addSingleLead(member);
  }),
  patch("[/keepa]/leads/:lead/fields", UPDATE_OPTIONS, (member) =>
    toLeadResponse(getFigureContext(member), updateLead(member)),
  ),
  patch("[/keepa]/leads/:lead", UPDATE_OPTIONS, (member) => {
    const { workspace, plane } = member;
    const shouldAnalyze = plane === "amazon" && member.parseQuery(z.object({ reanalyze: flag })).reanalyze;
    // Comes before the update, so that a workspace that can't analyze doesn't end up with changed
    // fields but no analysis.
    if (shouldAnalyze) assertRequirements(workspace, "amazon");
    const updatedLead = updateLead(member);
    const { lead, warnings } = shouldAnalyze
      ? analyseLead(member, updatedLead)
      : { lead: updatedLead, warnings: [] };
    return { ...toLeadResponse(getFigureContext(member), lead), warnings };
  }),
  del("[/keepa]/leads/:lead", { permission: "work", audit: "lead.delete" }, (member) => {
    removeLead(member.workspace, requireLead(member));
  }),
  post(
    "[/keepa]/leads/bulk",
    { permission: "work", audit: "lead.bulk_update" },
    ({ workspace, plane, parseBody, addAuditDetails }) => {
      const input = parseBody(bulkUpdate);
      // The set drops repeated ids. For ids a, a and b, where b was deleted, the response is
      // updated 1, requested 2.
      const ids = new Set(input.ids);
      const leads = getLeads(workspace, plane).filter(({ id }) => ids.has(id));
      for (const lead of leads) {
        if (input.delete) {
          removeLead(workspace, lead);
          continue;
        }
        // Removal comes after merging, so a tag in both lists ends up removed.
        const tags = mergeTags(lead.tags, input.add_tags).filter(
          (tag) => !hasTag({ tags: input.remove_tags }, tag),
        );
        changeLead(workspace, lead, { status: input.status ?? lead.status, tags });
      }
      addAuditDetails({ target: "Leads", details: { leads: leads.length, deleted: input.delete } });
      return { updated: leads.length, requested: ids.size };
    },
  ),
  post("/ai/nl-search", { permission: "ai.filter_by_rules", audit: false }, ({ workspace, parseBody }) => {
    const { text } = parseBody(
      z.object({ text: z.string().trim().min(2).max(500), target: z.literal("leads") }),
    );
    return parseDescription(text, [...new Set(getLeads(workspace).flatMap(({ tags }) => tags))]);
  }),
];
