/** Simulates how Amazon decides whether an account can list a product in new condition. */

import type { EligibilityState } from "#core/api/records/eligibility.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf } from "#service/shop/days.ts";
import { EXAMPLE } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

interface Meaning {
  state: Exclude<EligibilityState, "not_checked">;
  code: string;
  reason: (product: Product | undefined) => string | null;
}

export const VERDICTS = {
  open: { state: "eligible", code: "", reason: () => null },
  "brand-gated": {
    state: "approval_required",
    code: "APPROVAL_REQUIRED",
    reason: (product) => `You need approval to list ${product?.brand} products.`,
  },
  "category-gated": {
    state: "approval_required",
    code: "APPROVAL_REQUIRED",
    reason: (product) => `You need approval to list in ${product?.subcategory}.`,
  },
  closed: {
    state: "not_eligible",
    code: "NOT_ELIGIBLE",
    reason: (product) => `Amazon isn't taking applications to sell ${product?.brand} products.`,
  },
  silent: { state: "unknown", code: "NO_ANSWER", reason: () => "Amazon gave no answer for this product." },
  missing: {
    state: "unknown",
    code: "ASIN_NOT_FOUND",
    reason: () => "Amazon has no product with this ASIN in your marketplace.",
  },
} satisfies Record<string, Meaning>;
export type Verdict = keyof typeof VERDICTS;

/** The time when the sample data was created. Past and future events are placed around it. */
export const originOf = stateOf("eligibility.origin", (workspace: Workspace) => ({
  at: workspace.clock.now(),
  hasPast: workspace.sample !== null && hasAmazon(workspace),
}));

/** Returns a random number from 0 to 1 that is always the same for the same workspace and subject. */
export const luck = ({ id }: Workspace, subject: string) => hash(`${id} ${subject}`) / 2 ** 32;

/**
 * Whether the account already sold the product when the sample data was created. Later listings don't change what
 * Amazon allows.
 */
export const wasSelling = (workspace: Workspace, asin: string) =>
  accountOf(workspace)
    .skusOf(asin)
    .some(
      ({ offer }) =>
        offer !== null && offer.firstListed < calendarOf(workspace).dayAt(originOf(workspace).at),
    );

export function brandVerdict(workspace: Workspace, brand: string): Verdict {
  const chance = luck(workspace, `brand ${brand}`);
  return chance < 0.025 ? "closed" : chance < 0.1 ? "brand-gated" : "open";
}

export const isCategoryGated = (workspace: Workspace, subcategory: string) =>
  luck(workspace, `category ${subcategory}`) < 0.05;

/** Returns the second approval that a product of a restricted brand needs, if any. */
export function secondApproval(workspace: Workspace, asin: string): "category" | "product" | null {
  if (isCategoryGated(workspace, workspace.world.product(asin)!.subcategory)) return "category";
  return luck(workspace, `second approval ${asin}`) < 0.3 ? "product" : null;
}

function gateOf(workspace: Workspace, { brand, subcategory }: Product): Verdict {
  const ofBrand = brandVerdict(workspace, brand);
  return ofBrand === "open" && isCategoryGated(workspace, subcategory) ? "category-gated" : ofBrand;
}

export function verdictOf(workspace: Workspace, asin: string, at: number): Verdict {
  const product = workspace.world.product(asin);
  if (!product) return "missing";
  // The forms show this product as an example. It's always eligible, so that users can try out an offer for it.
  if (asin === EXAMPLE.asin && workspace.sample === "live") return "open";
  const chance = luck(workspace, `product ${asin}`);
  if (chance < 0.008) return "silent";

  // Accounts that sold a product before it was restricted can continue to sell it.
  const usual = wasSelling(workspace, asin) ? "open" : gateOf(workspace, product);
  // For a few products, the restrictions change at some point, which may be in the future.
  const turnsAt = originOf(workspace).at + (luck(workspace, `turn ${asin}`) * 180 - 160) * DAY;
  if (chance > 0.05 || at < turnsAt) return usual;
  if (usual !== "open") return "open";
  return chance < 0.012 ? "closed" : "brand-gated";
}

export const approvalUrl = ({ marketplace }: Workspace, asin: string) =>
  `https://sellercentral.${marketplace.name.toLowerCase()}/hz/approvalrequest?asin=${asin}`;
