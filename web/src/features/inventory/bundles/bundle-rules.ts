/*
 * Holds the rules for bundles apart from the interface. `toBundleValues` turns a saved bundle into
 * form text, `validateBundleForm` judges that text, and `toBundleInput` turns it back into data
 * for the service. Checking and sending both use `getFilledParts`, so they agree on which rows
 * count. `toBundleInput` doesn't check quantities itself, so validation has to pass first.
 */
import type { Bundle, BundleInput, InventoryRow } from "#core/api/records/inventory.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";

/** The values as typed. */
export interface BundleValues {
  bundle_sku: string;
  title: string;
  parts: { seller_sku: string; quantity: string }[];
}

interface StockedPart {
  seller_sku: string;
  quantity: number;
  available: number | null;
}

export const CONTAINS_ITSELF_ERROR = "A bundle can't contain its own SKU.";

/** Returns the part that limits how many bundles can be built, or null if any part's stock is unknown. */
export function limitingPart(parts: readonly StockedPart[]) {
  let scarcest: { seller_sku: string; available: number; buildable: number } | null = null;
  for (const { seller_sku, quantity, available } of parts) {
    // One unknown stock makes the whole answer unknown, since that part could be the scarcest. A
    // quantity of 0 or NaN also ends here, before it is used as a divisor.
    if (available === null || !quantity) return null;
    // With 25 available and 10 per bundle, 2.5 is rounded down to 2. Negative stock counts as 0.
    const buildable = Math.floor(Math.max(available, 0) / quantity);
    // The strict comparison keeps the first part on a tie.
    if (!scarcest || buildable < scarcest.buildable) scarcest = { seller_sku, available, buildable };
  }
  return scarcest;
}

/**
 * A row without a SKU is dropped even if it has a quantity, so an untouched row doesn't block the
 * form.
 */
const getFilledParts = ({ parts }: BundleValues) =>
  parts
    .map(({ seller_sku, quantity }) => ({ seller_sku: seller_sku.trim(), quantity: quantity.trim() }))
    .filter(({ seller_sku }) => seller_sku);

/**
 * The pattern rejects text that `Number` would accept, such as "1e3", "1.5" or an empty string.
 * The range then rules out "0" and "1001".
 */
const isValidQuantity = (text: string) => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= 1000;

interface BundleFormCheck {
  /** Why the form can't be submitted, or null if it can. */
  problem: string | null;
  containsItself: boolean;
  hasUnknownParts: boolean;
  partCount: number;
  scarcestPart: ReturnType<typeof limitingPart>;
}

export function validateBundleForm(values: BundleValues, rows: readonly InventoryRow[]): BundleFormCheck {
  const bundleSku = values.bundle_sku.trim();
  const filledParts = getFilledParts(values);
  // Rows with the same SKU draw on the same stock, so their quantities are added up. With 11
  // available, rows of 2 and 3 need 5 per bundle and allow 2 bundles; taken separately they would
  // suggest 3.
  const mergedParts = Array.from(
    Map.groupBy(filledParts, (part) => part.seller_sku),
    ([seller_sku, entries]) => {
      // The match is exact, including case. `isKnown` separates a SKU that isn't in the inventory
      // from one whose stock is unknown, as both have a null `available`.
      const row = rows.find((it) => it.seller_sku === seller_sku);
      const quantity = sumBy(entries, (entry) => Number(entry.quantity));
      return { seller_sku, quantity, available: row?.available ?? null, isKnown: row !== undefined };
    },
  );
  const containsItself = filledParts.some(({ seller_sku }) => seller_sku === bundleSku);
  const hasQuantities = filledParts.every(({ quantity }) => isValidQuantity(quantity));

  // Reports one problem at a time, in the order of the form: the SKU, then the parts, then their
  // quantities.
  function findProblem(): string | null {
    if (!bundleSku) return "Enter the bundle SKU to create the bundle.";
    if (filledParts.length === 0) return "Add at least one part SKU.";
    if (containsItself) return CONTAINS_ITSELF_ERROR;
    return hasQuantities ? null : "Each part needs a quantity from 1 to 1,000.";
  }

  return {
    problem: findProblem(),
    containsItself,
    hasUnknownParts: mergedParts.some(({ isKnown }) => !isKnown),
    partCount: filledParts.length,
    scarcestPart: hasQuantities ? limitingPart(mergedParts) : null,
  };
}

export const toBundleValues = ({ bundle_sku, title, components }: Bundle): BundleValues => ({
  bundle_sku,
  title: title ?? "",
  parts: components.map(({ seller_sku, quantity }) => ({ seller_sku, quantity: String(quantity) })),
});

export const toBundleInput = (values: BundleValues): BundleInput => ({
  bundle_sku: values.bundle_sku.trim(),
  title: blankToNull(values.title),
  components: getFilledParts(values).map(({ seller_sku, quantity }) => ({
    seller_sku,
    quantity: Number(quantity),
  })),
});
