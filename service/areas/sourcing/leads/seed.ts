import type { DataPlane } from "#core/api/records/common.ts";
import type { LeadEligibility, LeadStatus } from "#core/api/records/sourcing.ts";
import { eligibilityOf, statusOf } from "#service/areas/eligibility/eligibility.ts";
import { analysedAt } from "#service/areas/research/kept-analyses.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { type Random, random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { feesOf } from "#service/world/fees.ts";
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

function countsOf(workspace: Workspace): Record<DataPlane, number> {
  const isMain = workspace.sample === "live";
  const [amazon, keepa] =
    workspace.world.size === "large" ? (isMain ? [2140, 260] : [140, 30]) : isMain ? [60, 12] : [12, 4];
  return { amazon: hasAmazon(workspace) ? amazon : 0, keepa: workspace.hasKeepa ? keepa : 0 };
}

/**
 * Only this many of the newest leads can still be waiting for a decision. The home page doesn't read more, so its
 * counts are complete.
 */
const STILL_WAITING = 500;
const isWaiting = ({ status }: LeadRecord) => status === "approved" || status === "needs_approval";

/** Returns the sample leads, newest first. */
export function seedLeads(workspace: Workspace): LeadRecord[] {
  if (!workspace.sample) return [];
  const dice = random(`${workspace.id} leads`);
  const { amazon, keepa } = countsOf(workspace);
  // Skip the first product, because examples and tests save it as a new lead.
  return dice
    .sample(workspace.world.products.slice(1), amazon + keepa)
    .map((product, i) => sampleLead(workspace, dice, product, i < amazon ? "amazon" : "keepa"))
    .sort((a, b) => b.discoveredAt - a.discoveredAt)
    .map((lead, i) => (i >= STILL_WAITING && isWaiting(lead) ? { ...lead, status: "rejected" } : lead));
}

function sampleLead(workspace: Workspace, dice: Random, product: Product, plane: DataPlane): LeadRecord {
  const { asin, title, brand } = product;
  const now = workspace.clock.now();
  const isAmazon = plane === "amazon";
  const isStocked = isAmazon && accountOf(workspace).skusOf(asin).length > 0;
  const longest = Math.min(240 * DAY, now - product.listedAt);
  const discoveredAt = Math.round(now - dice.between(isStocked ? 20 * DAY : HOUR, longest));
  const drawn = Math.round(dice.between(Math.max(discoveredAt, now - 45 * DAY), now - HOUR));
  const at = analysedAt(workspace, asin) ?? drawn;
  const { price } = workspace.world.market(product, at);
  const eligibility = isAmazon ? statusOf(eligibilityOf(workspace).atAmazon(asin)) : "unknown";
  const aim = dice.between(-0.12, 0.85);
  const cost =
    price !== null && (isStocked || dice.chance(isAmazon ? 0.85 : 0.4))
      ? costFor(product, price, isStocked ? Math.abs(aim) : aim)
      : null;
  const supplier = cost === null ? null : dice.pick(SUPPLIERS);
  const sku = dice.text(6, "0123456789");
  return {
    ...BLANK_LEAD,
    id: dice.uuid(),
    plane,
    asin,
    title,
    brand,
    origin: isAmazon
      ? dice.pick(["amazon_research", "amazon_research", "supplier_scan", "manual"])
      : "keepa_research",
    status: isStocked
      ? dice.pick(["purchased", "sent_to_fba", "selling", "selling", "selling"])
      : stageOf(dice, eligibility, cost === null ? null : aim),
    tags: Object.keys(SAMPLE_TAGS).filter((tag) =>
      tag === "Too heavy"
        ? product.weight > 6
        : tag === "Reorder"
          ? isStocked && dice.chance(0.4)
          : dice.chance(0.18),
    ),
    ...(supplier && {
      supplier_name: supplier,
      supplier_url: `https://www.${supplier.toLowerCase().replace(" ", "-")}.example/item/${sku}`,
      supplier_sku: dice.chance(0.4) ? sku : null,
    }),
    acquisition_cost: cost,
    notes: dice.chance(0.2) ? dice.pick(NOTES) : null,
    analysis: { at, eligibility },
    discoveredAt,
    updatedAt: Math.max(discoveredAt, at),
  };
}

/** Returns the approximate cost that results in this ROI. */
function costFor(product: Product, price: number, roi: number): string {
  const { referral, fulfilment } = feesOf(product, Math.round(price * 100));
  const left = price - (referral + fulfilment) / 100 - 0.5 - 0.45 * product.weight;
  return Math.max(left / (1 + roi), price * 0.12).toFixed(2);
}

function stageOf(dice: Random, eligibility: LeadEligibility, roi: number | null): LeadStatus {
  if (roi === null) return "discovered";
  if (roi < 0.1) return dice.pick(["rejected", "rejected", "discovered"]);
  if (eligibility === "restricted")
    return dice.pick(["needs_approval", "needs_approval", "discovered", "rejected"]);
  return dice.pick(
    roi > 0.3 && eligibility === "eligible"
      ? ["discovered", "researching", "approved"]
      : ["discovered", "researching"],
  );
}
