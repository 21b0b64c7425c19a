/** Simulates how Amazon decides whether an account can list a product in new condition. */

import type { EligibilityState } from "#core/api/records/eligibility.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { DAY } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { getCalendar } from "#service/shop/days.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { Product } from "#service/world/world.ts";

interface VerdictDetails {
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
} satisfies Record<string, VerdictDetails>;
export type Verdict = keyof typeof VERDICTS;

/** The time when the sample data was created. Past and future events are placed around it. */
export const getOrigin = defineState("eligibility.origin", (workspace: Workspace) => ({
  at: workspace.clock.now(),
  hasPast: workspace.sample !== null && hasAmazon(workspace),
}));

/** Returns a random number from 0 to 1 that is always the same for the same workspace and subject. */
export const getSeededRandom = ({ id }: Workspace, subject: string) => hash(`${id} ${subject}`) / 2 ** 32;

/**
 * Whether the account already sold the product when the sample data was created. Later listings don't change what
 * Amazon allows.
 */
export const wasSelling = (workspace: Workspace, asin: string) =>
  getAccount(workspace)
    .getSkusByAsin(asin)
    .some(
      ({ offer }) =>
        offer !== null && offer.firstListed < getCalendar(workspace).getDayAt(getOrigin(workspace).at),
    );

export function getBrandVerdict(workspace: Workspace, brand: string): Verdict {
  const chance = getSeededRandom(workspace, `brand ${brand}`);
  if (chance < 0.025) return "closed";
  return chance < 0.1 ? "brand-gated" : "open";
}

export const isCategoryGated = (workspace: Workspace, subcategory: string) =>
  getSeededRandom(workspace, `category ${subcategory}`) < 0.05;

/** Returns the second approval that a product of a restricted brand needs, if any. */
export function getSecondApproval(workspace: Workspace, asin: string): "category" | "product" | null {
  if (isCategoryGated(workspace, workspace.world.findProduct(asin)!.subcategory)) return "category";
  return getSeededRandom(workspace, `second approval ${asin}`) < 0.3 ? "product" : null;
}

function getRestriction(workspace: Workspace, { brand, subcategory }: Product): Verdict {
  const verdict = getBrandVerdict(workspace, brand);
  return verdict === "open" && isCategoryGated(workspace, subcategory) ? "category-gated" : verdict;
}

export function getVerdict(workspace: Workspace, asin: string, at: number): Verdict {
  const product = workspace.world.findProduct(asin);
  if (!product) return "missing";
  // The forms show this product as an example. It's always eligible, so that users can try out an offer for it.
  if (asin === EXAMPLE_PRODUCT.asin && workspace.sample === "live") return "open";
  const chance = getSeededRandom(workspace, `product ${asin}`);
  if (chance < 0.008) return "silent";

  // Accounts that sold a product before it was restricted can continue to sell it.
  const usualVerdict = wasSelling(workspace, asin) ? "open" : getRestriction(workspace, product);
  // For a few products, the restrictions change at some point, which may be in the future.
  const hasChange = chance <= 0.05;
  const changesAt = getOrigin(workspace).at + (getSeededRandom(workspace, `turn ${asin}`) * 180 - 160) * DAY;
  if (!hasChange || at < changesAt) return usualVerdict;
  if (usualVerdict !== "open") return "open";
  return chance < 0.012 ? "closed" : "brand-gated";
}

export const getApprovalUrl = ({ marketplace }: Workspace, asin: string) =>
  `https://sellercentral.${marketplace.name.toLowerCase()}/hz/approvalrequest?asin=${asin}`;
