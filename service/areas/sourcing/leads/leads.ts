/** The workspace's leads, shared by all areas that read or add them. ASINs are stored in uppercase. */

import { randomUUID } from "node:crypto";
import { planeOf } from "#core/api/plane.ts";
import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadChanges, NewLead } from "#core/api/records/sourcing.ts";
import { runAnalysis } from "#service/areas/research/analysis.ts";
import { getPackSize, requireProduct } from "#service/areas/research/catalog.ts";
import { saveAnalysisCost } from "#service/areas/research/saved-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { HttpError, rejectRequest } from "#service/kernel/refusal.ts";
import { defineState } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { getEarnings, getFigureContext, getLeadEligibility } from "./figures.ts";
import { BLANK_LEAD, getEnteredPrice, type LeadRecord } from "./record.ts";
import { seedLeads } from "./seed.ts";

type Member = { workspace: Workspace; user: User };

/** The key of a lead. Each plane has at most one lead per product. */
const getLeadKey = ({ plane, asin }: Pick<LeadRecord, "plane" | "asin">) => `${plane} ${asin}`;

const getLeadMap = defineState(
  "sourcing.leads",
  (workspace: Workspace) =>
    new Map(
      seedLeads(workspace)
        .reverse()
        .map((lead) => [getLeadKey(lead), lead]),
    ),
);

/** Returns the leads of one plane, or of both, newest first. */
export const getLeads = (workspace: Workspace, plane?: DataPlane): LeadRecord[] =>
  [...getLeadMap(workspace).values()].filter((lead) => !plane || lead.plane === plane).reverse();

export const getOpenLeads = (workspace: Workspace, plane?: DataPlane) =>
  getLeads(workspace, plane).filter(({ status }) => status !== "rejected");

/** Finds a product's lead. Without a plane, prefers the Amazon research lead over the Keepa research lead. */
export const findLead = (workspace: Workspace, asin: string, plane?: DataPlane): LeadRecord | undefined =>
  plane
    ? getLeadMap(workspace).get(getLeadKey({ plane, asin }))
    : (findLead(workspace, asin, "amazon") ?? findLead(workspace, asin, "keepa"));

export const isLead = (workspace: Workspace, asin: string) => findLead(workspace, asin) !== undefined;

export const hasTag = ({ tags }: Pick<LeadRecord, "tags">, name: string) =>
  tags.some((tag) => tag.toLowerCase() === name.toLowerCase());

/** Removes duplicates, ignoring case. The first spelling wins. */
export const removeDuplicateTags = (tags: readonly string[]) =>
  tags.filter((name, i) => !hasTag({ tags: tags.slice(0, i) }, name));

export const mergeTags = (tags: readonly string[], addedTags: readonly string[]) =>
  removeDuplicateTags([...tags, ...addedTags]);

function storeLead(workspace: Workspace, lead: LeadRecord): LeadRecord {
  const storedLead = { ...lead, updatedAt: Math.max(workspace.clock.now(), lead.updatedAt + 1) };
  getLeadMap(workspace).set(getLeadKey(lead), storedLead);
  return storedLead;
}

export const removeLead = (workspace: Workspace, lead: LeadRecord) =>
  void getLeadMap(workspace).delete(getLeadKey(lead));

const formatAmount = (amount: string | number | null | undefined) =>
  amount === null || amount === undefined ? null : Number(amount).toFixed(2);

/**
 * Updates a lead. A new cost changes its figures immediately. A new price clears them, because its fees aren't known
 * yet.
 */
export function changeLead(
  workspace: Workspace,
  lead: LeadRecord,
  changes: Omit<LeadChanges, "status" | "tags"> & Partial<Pick<LeadRecord, "status" | "tags">>,
): LeadRecord {
  const previousPrice = getEnteredPrice(lead);
  const updatedLead = { ...lead, sale_price: previousPrice, ...changes };
  const price = formatAmount(updatedLead.sale_price);
  const cost = formatAmount(updatedLead.acquisition_cost);
  if (lead.plane === "amazon" && cost !== null && cost !== lead.acquisition_cost)
    saveAnalysisCost(workspace, lead.asin, cost);
  return storeLead(workspace, {
    ...updatedLead,
    acquisition_cost: cost,
    sale_price: price,
    sale_price_is_override: price !== null,
    ...(price !== previousPrice && { pricedAt: price === null ? null : workspace.clock.now() }),
  });
}

/**
 * Analyzes the lead's product again, which also updates the product's page. Asks Amazon only about leads from Amazon
 * research.
 */
export function analyseLead(member: Member, lead: LeadRecord): { lead: LeadRecord; warnings: string[] } {
  const { workspace } = member;
  const { plane, asin, acquisition_cost: cost, fulfillment } = lead;
  const now = workspace.clock.now();
  const isAmazon = plane === "amazon";
  const product = requireProduct(workspace, asin);
  if (isAmazon) {
    if (!hasAmazon(workspace))
      rejectRequest(424, "Connect your Amazon seller account to see this lead's figures.");
    runAnalysis({ ...member, now }, product, { cost, sale_price: getEnteredPrice(lead), fulfillment });
  }
  const eligibility = getLeadEligibility(workspace, lead);
  const analysedLead = storeLead(workspace, { ...lead, pricedAt: null, analysis: { at: now, eligibility } });
  const warnings: string[] = [];
  if (getEarnings(getFigureContext(member), analysedLead).price === null)
    warnings.push("Nobody offers this product today. Enter a sale price to see the profit.");
  if (isAmazon && eligibility === "unknown")
    warnings.push("Amazon didn't say whether you can sell this product.");
  return { lead: analysedLead, warnings };
}

/** Adds a lead to the plane of its `source`. If the product is already a lead there, that lead stays unchanged. */
export function addLead(
  member: Member,
  input: NewLead,
): { lead: LeadRecord; existing: boolean; warnings: string[] } {
  const { workspace } = member;
  const { asin, source = "manual", analyze = true } = input;
  const plane = planeOf(source);
  const existingLead = findLead(workspace, asin, plane);
  if (existingLead) return { lead: existingLead, existing: true, warnings: [] };

  const product = workspace.world.findProduct(asin);
  const price = formatAmount(input.sale_price);
  const now = workspace.clock.now();
  const lead = storeLead(workspace, {
    ...BLANK_LEAD,
    id: randomUUID(),
    plane,
    asin,
    title: input.title ?? product?.title ?? null,
    brand: input.brand ?? product?.brand ?? null,
    origin: source,
    status: input.status ?? "discovered",
    tags: removeDuplicateTags(input.tags ?? []),
    // Leads that are saved from a list don't include a pack quantity, but their cost covers the whole pack.
    pack_quantity: Math.max(input.pack_quantity ?? 1, product ? getPackSize(product) : 1),
    acquisition_cost: formatAmount(input.acquisition_cost),
    sale_price: price,
    sale_price_is_override: price !== null,
    pricedAt: price === null ? null : now,
    fulfillment: input.fulfillment ?? null,
    notes: input.notes ?? null,
    discoveredAt: now,
    updatedAt: 0,
  });
  // Keepa leads are always analyzed, because that doesn't need a request to Amazon.
  if (!analyze && plane === "amazon") return { lead, existing: false, warnings: [] };
  try {
    return { ...analyseLead(member, lead), existing: false };
  } catch (error) {
    if (!(error instanceof HttpError)) throw error;
    return { lead, existing: false, warnings: [error.message] };
  }
}
