/** The workspace's leads, for every area that finds, lists or adds them. ASINs are in capitals. */

import { randomUUID } from "node:crypto";
import { planeOf } from "#core/api/plane.ts";
import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadChanges, NewLead } from "#core/api/records/sourcing.ts";
import { eligibilityOf, statusOf } from "#service/areas/eligibility/eligibility.ts";
import { salePriceOf } from "#service/areas/research/pricing.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { User, Workspace } from "#service/kernel/workspace.ts";
import { settingsOf } from "../criteria.ts";
import { BLANK_LEAD, type LeadRecord } from "./record.ts";
import { seedLeads } from "./seed.ts";

type Member = { workspace: Workspace; user: User };

/** A product is a lead at most once on each plane. */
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

/** Those of one plane or of both, the newest first. */
export const leadsOf = (workspace: Workspace, plane?: DataPlane): LeadRecord[] =>
  [...leads(workspace).values()].filter((lead) => !plane || lead.plane === plane).reverse();

/** Without a plane, the one of Amazon research before that of Keepa research. */
export const findLead = (workspace: Workspace, asin: string, plane?: DataPlane): LeadRecord | undefined =>
  plane
    ? leads(workspace).get(placeOf({ plane, asin }))
    : (findLead(workspace, asin, "amazon") ?? findLead(workspace, asin, "keepa"));

export const isLead = (workspace: Workspace, asin: string) => findLead(workspace, asin) !== undefined;

export const hasTag = ({ tags }: Pick<LeadRecord, "tags">, name: string) =>
  tags.some((tag) => tag.toLowerCase() === name.toLowerCase());

/** Each name once, as it was first spelled. */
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

/** The figures follow a new cost at once. A new price has other fees, so it clears them. */
export function changeLead(
  workspace: Workspace,
  lead: LeadRecord,
  changes: Omit<LeadChanges, "status" | "tags"> & Partial<Pick<LeadRecord, "status" | "tags">>,
): LeadRecord {
  const changed = { ...lead, ...changes };
  const price = inCents(changed.sale_price);
  return keep(workspace, {
    ...changed,
    acquisition_cost: inCents(changed.acquisition_cost),
    ...(price === lead.sale_price
      ? { sale_price: price }
      : { sale_price: price, sale_price_is_override: price !== null, figures_stale: true }),
  });
}

/** Works the figures out with today's market and the member's criteria. Only the amazon plane asks Amazon. */
export function analyseLead(member: Member, lead: LeadRecord): { lead: LeadRecord; warnings: string[] } {
  const { workspace } = member;
  const product = workspace.world.product(lead.asin);
  const isAmazon = lead.plane === "amazon";
  if (!product)
    return { lead, warnings: [`Amazon's catalog has no product ${lead.asin}, so the lead has no figures.`] };
  if (isAmazon && !hasAmazon(workspace))
    return { lead, warnings: ["Connect your Amazon seller account to see this lead's figures."] };

  const [at, criteria] = [workspace.clock.now(), settingsOf(member)];
  const price = lead.sale_price_is_override
    ? lead.sale_price
    : salePriceOf(workspace.world, product, criteria, at).price;
  const eligibility = isAmazon
    ? statusOf(eligibilityOf(workspace).check(lead.asin, "Lead analysis", { fresh: true }))
    : "unknown";
  const analysis = { at, criteria, eligibility };
  return {
    lead: keep(workspace, { ...lead, sale_price: price, figures_stale: false, analysis }),
    warnings: [
      ...(price === null ? ["Nobody offers this product today. Enter a sale price to see the profit."] : []),
      ...(isAmazon && eligibility === "unknown"
        ? ["Amazon didn't say whether you can sell this product."]
        : []),
    ],
  };
}

/** Its `source` decides the plane. A product that is a lead there already stays as it is. */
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
    pack_quantity: input.pack_quantity ?? 1,
    acquisition_cost: inCents(input.acquisition_cost),
    sale_price: price,
    sale_price_is_override: price !== null,
    notes: input.notes ?? null,
    discoveredAt: workspace.clock.now(),
    updatedAt: 0,
  });
  // Keepa's data comes with the product, so such a lead has its figures without asking.
  return {
    existing: false,
    ...(analyze || plane === "keepa" ? analyseLead(member, lead) : { lead, warnings: [] }),
  };
}
