/*
 * Keeps each workspace's bundles, which are SKUs made up of other SKUs, and works out their cost
 * and how many can be built. What is stored is just SKUs, titles and quantities. Costs and stock
 * are calculated from the inventory rows that the caller passes in, so they are as current as
 * those rows. Creating and updating share one validation step, which compares the input with the
 * stored list before anything is changed.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Bundle, BundleInput, InventoryRow } from "#core/api/records/inventory.ts";
import { createUuid } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, post, put, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { type Cents, centsToAmount, toWholeCents } from "#service/shop/money.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { createWholeNumberSchema, skuSchema } from "./settings.ts";

type StoredBundle = BundleInput & { id: string };

/**
 * Sample workspaces start with generated bundles, others with none. The routes below change the
 * returned array in place, so callers that just want to read it mustn't modify it.
 */
export const getBundles = defineState("inventory.bundles", (workspace: Workspace): StoredBundle[] => {
  if (!workspace.sample) return [];
  const ordinarySkus = getAccount(workspace).skus.filter(({ story, product }) => !story && product);
  const skusByBrand = [...Map.groupBy(ordinarySkus, ({ product }) => product?.brand).values()];
  // Each bundle needs three SKUs of one brand, so smaller brands are skipped before the first
  // three are taken.
  return skusByBrand
    .filter((brandSkus) => brandSkus.length >= 3)
    .slice(0, 9)
    .map(([first, second, third], index) => {
      const createPart = (sku: string, quantity: number) => ({ seller_sku: sku, quantity });
      const mixedParts = [createPart(first!.name, 1), createPart(second!.name, 2)];
      // The index picks the variants in turn: bundles 0, 3 and 6 are two-packs. The last variant
      // uses the SKU of an existing product, so it can have an inventory row of its own.
      const variants: BundleInput[] = [
        {
          bundle_sku: `${first!.name}-2PK`,
          title: `${first!.title}, two-pack`,
          components: [createPart(first!.name, 2)],
        },
        {
          bundle_sku: `GIFT-SET-${index}`,
          title: `${first!.product?.brand} gift set`,
          components: mixedParts,
        },
        { bundle_sku: third!.name, title: third!.title, components: mixedParts },
      ];
      return { id: createUuid(`bundle ${workspace.id} ${index}`), ...variants[index % variants.length]! };
    });
});

/**
 * The row is undefined if the inventory has no row for the part's SKU.
 */
interface PartWithRow {
  quantity: number;
  row: InventoryRow | undefined;
}

/** Adds up what the parts cost. Null if a cost is unknown. */
function calculateCost(parts: readonly PartWithRow[]): Cents | null {
  let cost = 0;
  for (const { quantity, row } of parts) {
    if (!row || row.landed_unit_cost === null) return null;
    // Amounts are converted to cents before they are multiplied, so the sum is in whole cents. One
    // part at 4.10 and two at 2.25 give 410 + 450 = 860.
    cost += toWholeCents(row.landed_unit_cost) * quantity;
  }
  return cost;
}

/** Returns how many bundles the stock is enough for. Null if a part's stock is unknown. */
function countBuildableUnits(parts: readonly PartWithRow[]): number | null {
  // The scarcest part sets the limit: 7 in stock at 2 per bundle is enough for 3, even if another
  // part would do for 10. The schema requires at least one part, so Infinity isn't the result for
  // a saved bundle, and a quantity of at least 1, so this never divides by zero.
  let units = Infinity;
  for (const { quantity, row } of parts) {
    if (!row || row.available === null) return null;
    units = Math.min(units, Math.floor(row.available / quantity));
  }
  return units;
}

/** Returns the bundles with their cost and stock, based on the rows of their parts. */
export function getBundlesWithStock(workspace: Workspace, rows: readonly InventoryRow[]): Bundle[] {
  const rowBySku = new Map(rows.map((row) => [row.seller_sku, row]));
  return getBundles(workspace).map((bundle) => {
    const bundleRow = rowBySku.get(bundle.bundle_sku);
    // A suppressed listing still counts as listed. With any other status, or without a row, the
    // bundle's own stock is reported as null.
    const isListed = bundleRow?.listing_status === "Active" || bundleRow?.listing_status === "Suppressed";
    // The row is attached for the calculations and taken out again when the components are
    // returned.
    const parts = bundle.components.map((part) => ({ ...part, row: rowBySku.get(part.seller_sku) }));
    return {
      ...bundle,
      listed: isListed,
      available_at_amazon: isListed ? bundleRow.available : null,
      unit_cost: centsToAmount(calculateCost(parts)),
      buildable_units: countBuildableUnits(parts),
      components: parts.map(({ row, ...part }) => ({
        ...part,
        title: row?.title ?? null,
        available: row?.available ?? null,
      })),
    };
  });
}

const bundleSchema = z.object({
  bundle_sku: skuSchema,
  title: z.string().trim().max(500).nullable().default(null),
  components: z
    .array(z.object({ seller_sku: skuSchema, quantity: createWholeNumberSchema({ min: 1, max: 1000 }) }))
    .min(1, "Add at least one part SKU.")
    .max(50),
});

/** Validates a bundle. If a part is listed twice, its quantities are added up. */
function parseBundle({ workspace, parseBody, addAuditDetails }: Context, id: string): StoredBundle {
  const { bundle_sku, title, components } = parseBody(bundleSchema);
  const parts = Map.groupBy(components, ({ seller_sku }) => seller_sku);
  if (parts.has(bundle_sku)) rejectRequest(422, "A bundle can't contain its own SKU.");
  // The bundle's own ID is excluded, so an update can keep its SKU. A new bundle has a fresh ID,
  // so its SKU is compared with all stored ones.
  if (getBundles(workspace).some((other) => other.bundle_sku === bundle_sku && other.id !== id))
    rejectRequest(409, `There is already a bundle with the SKU “${bundle_sku}”.`);
  // Two entries of 600 for the same SKU each pass the schema, but become one part of 1,200, which
  // is refused below.
  const mergedParts = Array.from(parts, ([seller_sku, entries]) => ({
    seller_sku,
    quantity: sumBy(entries, ({ quantity }) => quantity),
  }));
  // The merged quantities have to be valid too, or the bundle couldn't be saved again.
  if (mergedParts.some(({ quantity }) => quantity > 1000))
    rejectRequest(422, "Each part needs a quantity from 1 to 1,000.");
  addAuditDetails({ target: bundle_sku });
  return { id, bundle_sku, title, components: mergedParts };
}

const requireBundle = (workspace: Workspace, id: string) =>
  requireFound(
    getBundles(workspace).find((bundle) => bundle.id === id),
    "This bundle no longer exists.",
  );

/**
 * An update looks up the bundle first, so an unknown ID is refused before the body is read. The
 * stored bundle is changed only after parsing succeeds, so a refused body leaves it as it was.
 * Object.assign changes it in place, which keeps its position in the list.
 */
export const bundleRoutes = [
  post("/inventory/bundles", { permission: "inventory.edit", audit: "bundle.create" }, (context) => {
    const bundle = parseBundle(context, randomUUID());
    getBundles(context.workspace).push(bundle);
    return respondCreated(bundle);
  }),
  put("/inventory/bundles/:id", { permission: "inventory.edit", audit: "bundle.update" }, (context) =>
    Object.assign(
      requireBundle(context.workspace, context.params.id),
      parseBundle(context, context.params.id),
    ),
  ),
  del(
    "/inventory/bundles/:id",
    { permission: "inventory.edit", audit: "bundle.delete" },
    ({ workspace, params, addAuditDetails }) => {
      const bundle = requireBundle(workspace, params.id);
      // The bundle was found in this same array, so indexOf finds it. A result of -1 would make
      // splice remove the last bundle instead.
      getBundles(workspace).splice(getBundles(workspace).indexOf(bundle), 1);
      addAuditDetails({ target: bundle.bundle_sku });
    },
  ),
];
