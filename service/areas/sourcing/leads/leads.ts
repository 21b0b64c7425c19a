/** The workspace's leads, shared by all areas that read or add them. ASINs are stored in uppercase. */

import { randomUUID } from "node:crypto";
import { planeOf } from "#core/api/plane.ts";
import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadChanges, NewLead } from "#core/api/records/sourcing.ts";
import { runAnalysis } from "#service/areas/research/analysis.ts";
import { catalogProduct, packOf } from "#service/areas/research/catalog.ts";
import { keepCost } from "#service/areas/research/kept-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { Refusal, refuse } from "#service/kernel/refusal.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { earningsOf, leadEligibility, readerOf } from "./figures.ts";
import { BLANK_LEAD, type LeadRecord, typedPriceOf } from "./record.ts";
import { seedLeads } from "./seed.ts";

type Member = { workspace: Workspace; user: User };

/** The key of a lead. Each plane has at most one lead per product. */
const placeOf = ({ plane, asin }: Pick<LeadRecord, "plane" | "asin">) => `${plane} ${asin}`;

const leads = stateOf(
  "sourcing.leads",
  (workspace: Workspace) =>
    new Map(
      seedLeads(workspace)
        .reverse()
        .map((lead) => [placeOf(lead), lead]),
    ),
);

/** Returns the leads of one plane, or of both, newest first. */
export const leadsOf = (workspace: Workspace, plane?: DataPlane): LeadRecord[] =>
  [...leads(workspace).values()].filter((lead) => !plane || lead.plane === plane).reverse();

export const openLeads = (workspace: Workspace, plane?: DataPlane) =>
  leadsOf(workspace, plane).filter(({ status }) => status !== "rejected");

/** Finds a product's lead. Without a plane, prefers the Amazon research lead over the Keepa research lead. */
export const findLead = (workspace: Workspace, asin: string, plane?: DataPlane): LeadRecord | undefined =>
  plane
    ? leads(workspace).get(placeOf({ plane, asin }))
    : (findLead(workspace, asin, "amazon") ?? findLead(workspace, asin, "keepa"));

export const isLead = (workspace: Workspace, asin: string) => findLead(workspace, asin) !== undefined;

export const hasTag = ({ tags }: Pick<LeadRecord, "tags">, name: string) =>
  tags.some((tag) => tag.toLowerCase() === name.toLowerCase());

/** Merges tags, ignoring case. The first spelling wins. */
export const withTags = (tags: readonly string[], more: readonly string[]) =>
  [...tags, ...more].filter((name, i, all) => !hasTag({ tags: all.slice(0, i) }, name));

function keep(workspace: Workspace, lead: LeadRecord): LeadRecord {
  const kept = { ...lead, updatedAt: Math.max(workspace.clock.now(), lead.updatedAt + 1) };
  leads(workspace).set(placeOf(lead), kept);
  return kept;
}

export const removeLead = (workspace: Workspace, lead: LeadRecord) =>
  void leads(workspace).delete(placeOf(lead));

const inCents = (amount: string | number | null | undefined) =>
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
  const before = typedPriceOf(lead);
  const changed = { ...lead, sale_price: before, ...changes };
  const price = inCents(changed.sale_price);
  const cost = inCents(changed.acquisition_cost);
  if (lead.plane === "amazon" && cost !== null && cost !== lead.acquisition_cost)
    keepCost(workspace, lead.asin, cost);
  return keep(workspace, {
    ...changed,
    acquisition_cost: cost,
    sale_price: price,
    sale_price_is_override: price !== null,
    ...(price !== before && { pricedAt: price === null ? null : workspace.clock.now() }),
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
  const product = catalogProduct(workspace, asin);
  if (isAmazon) {
    if (!hasAmazon(workspace)) refuse(424, "Connect your Amazon seller account to see this lead's figures.");
    runAnalysis({ ...member, now }, product, { cost, sale_price: typedPriceOf(lead), fulfillment });
  }
  const eligibility = leadEligibility(workspace, lead);
  const analysed = keep(workspace, { ...lead, pricedAt: null, analysis: { at: now, eligibility } });
  return {
    lead: analysed,
    warnings: [
      ...(earningsOf(readerOf(member), analysed).price === null
        ? ["Nobody offers this product today. Enter a sale price to see the profit."]
        : []),
      ...(isAmazon && eligibility === "unknown"
        ? ["Amazon didn't say whether you can sell this product."]
        : []),
    ],
  };
}

/** Adds a lead to the plane of its `source`. If the product is already a lead there, that lead stays unchanged. */
export function addLead(
  member: Member,
  input: NewLead,
): { lead: LeadRecord; existing: boolean; warnings: string[] } {
  const { workspace } = member;
  const { asin, source = "manual", analyze = true } = input;
  const plane = planeOf(source);
  const held = findLead(workspace, asin, plane);
  if (held) return { lead: held, existing: true, warnings: [] };

  const product = workspace.world.product(asin);
  const price = inCents(input.sale_price);
  const now = workspace.clock.now();
  const lead = keep(workspace, {
    ...BLANK_LEAD,
    id: randomUUID(),
    plane,
    asin,
    title: input.title ?? product?.title ?? null,
    brand: input.brand ?? product?.brand ?? null,
    origin: source,
    status: input.status ?? "discovered",
    tags: withTags([], input.tags ?? []),
    // Leads that are saved from a list don't include a pack quantity, but their cost covers the whole pack.
    pack_quantity: Math.max(input.pack_quantity ?? 1, product ? packOf(product) : 1),
    acquisition_cost: inCents(input.acquisition_cost),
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
    if (!(error instanceof Refusal)) throw error;
    return { lead, existing: false, warnings: [error.message] };
  }
}
