/*
 * Creates the leads that a sample workspace starts with. seedLeads picks products, and
 * createSampleLead turns each into a record whose figures agree: it draws a target ROI, works back
 * to a cost from the market price and the fees, and picks the status with the help of the same
 * ROI. One random generator, seeded with the workspace id, is passed along, so adding, removing or
 * reordering a draw changes the values that come after it.
 */
import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadEligibility, LeadStatus } from "#core/api/records/sourcing.ts";
import { createEligibilityChecker, toEligibilityStatus } from "#service/areas/eligibility/eligibility.ts";
import { getAnalysisTime } from "#service/areas/research/saved-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getAmazonFees } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";
import { BLANK_LEAD, type LeadRecord } from "./record.ts";

/** Tag names and their colors. */
export const SAMPLE_TAGS = {
  Reorder: "teal",
  "Ask supplier": "amber",
  "Q4 candidate": "violet",
  "Too heavy": "slate",
};

const SUPPLIERS = [
  "Brightway Wholesale",
  "Cedar Outlet",
  "Kestrel Trading",
  "Lakeside Closeouts",
  "Marlow Direct",
];
const NOTES = [
  "Free freight from 48 units.",
  "Ask for an invoice that Amazon accepts.",
  "The price dips after each promotion; buy small first.",
  "The coupon ends on Friday.",
];

/** The number of sample leads, by the size of the world. The live workspace has more than the others. */
const LEAD_COUNTS = {
  large: { live: { amazon: 2140, keepa: 260 }, other: { amazon: 140, keepa: 30 } },
  small: { live: { amazon: 60, keepa: 12 }, other: { amazon: 12, keepa: 4 } },
};

function getLeadCounts(workspace: Workspace): Record<DataPlane, number> {
  const { world, sample, hasKeepa } = workspace;
  const { amazon, keepa } = LEAD_COUNTS[world.size][sample === "live" ? "live" : "other"];
  return { amazon: hasAmazon(workspace) ? amazon : 0, keepa: hasKeepa ? keepa : 0 };
}

/**
 * Only this many of the newest leads can still be waiting for a decision. The home page doesn't read more, so its
 * counts are complete.
 */
const MAX_WAITING_LEADS = 500;
const isWaiting = ({ status }: LeadRecord) => status === "approved" || status === "needs_approval";

/** Returns the sample leads, newest first. */
export function seedLeads(workspace: Workspace): LeadRecord[] {
  if (!workspace.sample) return [];
  const rng = createRandom(`${workspace.id} leads`);
  // The first part of the sample goes to Amazon: with counts 140 and 30, indexes 0 to 139 become
  // Amazon leads and 140 to 169 Keepa leads.
  const { amazon, keepa } = getLeadCounts(workspace);
  // Skip the first product, because examples and tests save it as a new lead.
  return rng
    .sample(workspace.world.products.slice(1), amazon + keepa)
    .map((product, i) => createSampleLead(workspace, rng, product, i < amazon ? "amazon" : "keepa"))
    .sort((a, b) => b.discoveredAt - a.discoveredAt)
    .map((lead, i) => (i >= MAX_WAITING_LEADS && isWaiting(lead) ? { ...lead, status: "rejected" } : lead));
}

function createSampleLead(workspace: Workspace, rng: Random, product: Product, plane: DataPlane): LeadRecord {
  const { asin, title, brand } = product;
  const now = workspace.clock.now();
  const isAmazon = plane === "amazon";
  // A product with SKUs in the account must look like one that was bought, so this also drives its
  // age, ROI, status and tags.
  const isStocked = isAmazon && getAccount(workspace).getSkusByAsin(asin).length > 0;
  // A lead can't be older than its product's listing, nor than 240 days.
  const maxAge = Math.min(240 * DAY, now - product.listedAt);
  const discoveredAt = Math.round(now - rng.between(isStocked ? 20 * DAY : HOUR, maxAge));
  // Drawn even if a saved analysis time replaces it, so the later draws don't shift when an
  // analysis exists.
  const randomTime = Math.round(rng.between(Math.max(discoveredAt, now - 45 * DAY), now - HOUR));
  const analysisTime = getAnalysisTime(workspace, asin) ?? randomTime;
  const { price } = workspace.world.getMarket(product, analysisTime);
  const eligibility = isAmazon
    ? toEligibilityStatus(createEligibilityChecker(workspace).getLiveResult(asin))
    : "unknown";
  const targetRoi = rng.between(-0.12, 0.85);
  // No price means no cost. With a price, stocked products always have a cost, and the others have
  // one in about 85% of cases on Amazon and 40% on Keepa.
  const hasCost = price !== null && (isStocked || rng.chance(isAmazon ? 0.85 : 0.4));
  const roi = isStocked ? Math.abs(targetRoi) : targetRoi;
  const cost = hasCost ? calculateCost(product, price, roi) : null;
  const supplier = cost === null ? null : rng.pick(SUPPLIERS);
  const sku = rng.text(6, "0123456789");
  // The blank values come first so that the later ones win. Without a supplier, the spread adds
  // nothing and the three supplier fields stay null. Repeated entries in a pick list raise the
  // odds: "selling" fills 3 of the 5 places for a stocked lead.
  return {
    ...BLANK_LEAD,
    id: rng.uuid(),
    plane,
    asin,
    title,
    brand,
    origin: isAmazon
      ? rng.pick(["amazon_research", "amazon_research", "supplier_scan", "manual"])
      : "keepa_research",
    status: isStocked
      ? rng.pick(["purchased", "sent_to_fba", "selling", "selling", "selling"])
      : pickStage(rng, eligibility, hasCost ? roi : null),
    tags: pickTags(rng, product, isStocked),
    ...(supplier && {
      supplier_name: supplier,
      supplier_url: `https://www.${supplier.toLowerCase().replace(" ", "-")}.example/item/${sku}`,
      supplier_sku: rng.chance(0.4) ? sku : null,
    }),
    acquisition_cost: cost,
    notes: rng.chance(0.2) ? rng.pick(NOTES) : null,
    analysis: { at: analysisTime, eligibility },
    discoveredAt,
    updatedAt: Math.max(discoveredAt, analysisTime),
  };
}

const PREP_COST = 0.5;
const SHIPPING_PER_POUND = 0.45;
const MIN_COST_SHARE = 0.12;

/** Returns the approximate cost that results in this ROI. */
function calculateCost(product: Product, price: number, roi: number): string {
  // Fees are in cents, the price is not. For a price of 30, fees of 1050 cents, a weight of 2 and
  // an ROI of 0.5: 30 - 10.50 - 0.50 - 0.90 = 18.10, and 18.10 / 1.5 gives "12.07".
  const { referral, fulfilment } = getAmazonFees(product, Math.round(price * 100));
  const remaining = price - (referral + fulfilment) / 100 - PREP_COST - SHIPPING_PER_POUND * product.weight;
  // The lower limit keeps the cost above zero when the fees use up the price. The resulting ROI is
  // then below the target.
  return Math.max(remaining / (1 + roi), price * MIN_COST_SHARE).toFixed(2);
}

const pickTags = (rng: Random, product: Product, isStocked: boolean): string[] =>
  Object.keys(SAMPLE_TAGS).filter((tag) => {
    if (tag === "Too heavy") return product.weight > 6;
    if (tag === "Reorder") return isStocked && rng.chance(0.4);
    return rng.chance(0.18);
  });

function pickStage(rng: Random, eligibility: LeadEligibility, roi: number | null): LeadStatus {
  if (roi === null) return "discovered";
  // Checked before the eligibility, so a lead with a poor ROI never waits for approval, even if it
  // is restricted.
  if (roi < 0.1) return rng.pick(["rejected", "rejected", "discovered"]);
  if (eligibility === "restricted")
    return rng.pick(["needs_approval", "needs_approval", "discovered", "rejected"]);
  // "approved" needs both an ROI above 0.3 and an eligible product, and is then one of three
  // choices.
  return rng.pick(
    roi > 0.3 && eligibility === "eligible"
      ? ["discovered", "researching", "approved"]
      : ["discovered", "researching"],
  );
}
