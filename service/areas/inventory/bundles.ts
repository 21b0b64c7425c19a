import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Bundle, BundleInput, InventoryRow } from "#core/api/records/inventory.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, post, put } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { centsOf, money } from "#service/shop/money.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { skuName, wholeNumber } from "./settings.ts";

type StoredBundle = BundleInput & { id: string };

export const bundlesOf = stateOf("inventory.bundles", (workspace: Workspace): StoredBundle[] => {
  if (!workspace.sample) return [];
  const ordinary = accountOf(workspace).skus.filter(({ story, product }) => !story && product);
  const ranges = [...Map.groupBy(ordinary, ({ product }) => product?.brand).values()];
  return ranges
    .filter((range) => range.length >= 3)
    .slice(0, 9)
    .map(([first, second, third], place) => {
      const part = (sku: string, quantity: number) => ({ seller_sku: sku, quantity });
      const pair = [part(first!.sku, 1), part(second!.sku, 2)];
      const kinds: BundleInput[] = [
        {
          bundle_sku: `${first!.sku}-2PK`,
          title: `${first!.title}, two-pack`,
          components: [part(first!.sku, 2)],
        },
        { bundle_sku: `GIFT-SET-${place}`, title: `${first!.product?.brand} gift set`, components: pair },
        { bundle_sku: third!.sku, title: third!.title, components: pair },
      ];
      return { id: uuidOf(`bundle ${workspace.id} ${place}`), ...kinds[place % kinds.length]! };
    });
});

/** Returns the bundles with their cost and stock, based on the rows of their parts. */
export function bundleAnswers(workspace: Workspace, rows: readonly InventoryRow[]): Bundle[] {
  const bySku = new Map(rows.map((row) => [row.seller_sku, row]));
  return bundlesOf(workspace).map((bundle) => {
    const own = bySku.get(bundle.bundle_sku);
    const listed = own?.listing_status === "Active" || own?.listing_status === "Suppressed";
    let cost: number | null = 0;
    let buildable: number | null = Infinity;
    const components: Bundle["components"] = [];
    for (const part of bundle.components) {
      const { title = null, available = null, landed_unit_cost = null } = bySku.get(part.seller_sku) ?? {};
      cost =
        cost === null || landed_unit_cost === null ? null : cost + centsOf(landed_unit_cost) * part.quantity;
      buildable =
        buildable === null || available === null
          ? null
          : Math.min(buildable, Math.floor(available / part.quantity));
      components.push({ ...part, title, available });
    }
    return {
      ...bundle,
      listed,
      available_at_amazon: listed ? own.available : null,
      unit_cost: money(cost),
      buildable_units: buildable,
      components,
    };
  });
}

const bundleFields = z.object({
  bundle_sku: skuName,
  title: z.string().trim().max(500).nullable().default(null),
  components: z
    .array(z.object({ seller_sku: skuName, quantity: wholeNumber({ min: 1, max: 1000 }) }))
    .min(1, "Add at least one part SKU.")
    .max(50),
});

/** Validates a bundle. If a part is listed twice, its quantities are added up. */
function checkedBundle({ workspace, body, note }: Context, id: string): StoredBundle {
  const { bundle_sku, title, components } = body(bundleFields);
  const parts = Map.groupBy(components, ({ seller_sku }) => seller_sku);
  if (parts.has(bundle_sku)) refuse(422, "A bundle can't contain its own SKU.");
  if (bundlesOf(workspace).some((other) => other.bundle_sku === bundle_sku && other.id !== id))
    refuse(409, `There is already a bundle with the SKU “${bundle_sku}”.`);
  const merged = Array.from(parts, ([seller_sku, entries]) => ({
    seller_sku,
    quantity: sumOf(entries, ({ quantity }) => quantity),
  }));
  // The merged quantities have to be valid too, or the bundle couldn't be saved again.
  if (merged.some(({ quantity }) => quantity > 1000))
    refuse(422, "Each part needs a quantity from 1 to 1,000.");
  note({ target: bundle_sku });
  return { id, bundle_sku, title, components: merged };
}

const storedBundle = (workspace: Workspace, id: string) =>
  found(
    bundlesOf(workspace).find((bundle) => bundle.id === id),
    "This bundle no longer exists.",
  );

export const bundleRoutes = [
  post("/inventory/bundles", { right: "inventory.edit", audit: "bundle.create" }, (context) => {
    const bundle = checkedBundle(context, randomUUID());
    bundlesOf(context.workspace).push(bundle);
    return created(bundle);
  }),
  put("/inventory/bundles/:id", { right: "inventory.edit", audit: "bundle.update" }, (context) =>
    Object.assign(
      storedBundle(context.workspace, context.params.id),
      checkedBundle(context, context.params.id),
    ),
  ),
  del(
    "/inventory/bundles/:id",
    { right: "inventory.edit", audit: "bundle.delete" },
    ({ workspace, params, note }) => {
      const bundle = storedBundle(workspace, params.id);
      bundlesOf(workspace).splice(bundlesOf(workspace).indexOf(bundle), 1);
      note({ target: bundle.bundle_sku });
    },
  ),
];
