/** Creates the plans that a workspace starts with. */
import type { BoxData } from "#core/api/records/shipments.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { isSeeded } from "#service/shop/seed.ts";
import type { Sku } from "#service/shop/sku.ts";
import { createShipments, offerPacking, offerPlacement } from "./amazon/offers.ts";
import { createItem, createPlan, type Plan, type PlanContext, recordEvent, setBoxes } from "./plan.ts";
import { createDefaults } from "./settings.ts";
import { isShippable } from "./validation.ts";

/**
 * The weight of the empty carton, which is added to the weight of the products.
 */
const CARTON_POUNDS = 2;
/**
 * Limits the products alone. With the carton's own 2 pounds, a full one can weigh 46 pounds.
 */
const MAX_POUNDS = 44;

/**
 * Must stay sorted from heavy to light, because the first entry that the weight exceeds is used.
 * The last entry fits every carton, as the carton itself already weighs more than 0.
 */
const CARTON_SIZES = [
  { minPounds: 25, size: [22, 18, 14] },
  { minPounds: 10, size: [18, 14, 12] },
  { minPounds: 0, size: [14, 10, 8] },
] as const;

/** Creates a box with these units, in a suitable size. */
export function createCarton(contents: readonly { sku: Sku; units: number }[]): BoxData {
  // A product without a known weight counts as 1 pound per unit. For 12 units of 1.5 pounds, the
  // sum is 2 + 18 = 20 pounds, which selects the 18 × 14 × 12 size.
  const pounds = contents.reduce(
    (sum, { sku, units }) => sum + units * (sku.product?.weight ?? 1),
    CARTON_POUNDS,
  );
  const [length, width, height] = CARTON_SIZES.find(({ minPounds }) => pounds > minPounds)!.size;
  // The weight is rounded to one decimal. The contents are keyed by SKU name, so callers must list
  // each SKU once; a repeated one would keep just its last count.
  return {
    length,
    width,
    height,
    dimension_unit: "IN",
    weight: Math.round(pounds * 10) / 10,
    weight_unit: "LB",
    contents: Object.fromEntries(contents.map(({ sku, units }) => [sku.name, units])),
  };
}

/**
 * A product of 3 pounds gives 14 units, as 44 / 3 is rounded down. A product above 44 pounds still
 * gets 1, which keeps the division in `createCartons` from dividing by zero.
 */
export const getUnitsPerCarton = ({ product }: Sku) =>
  Math.max(1, Math.floor(MAX_POUNDS / (product?.weight ?? 1)));

/** Advances a seeded plan to `stage`, and adds Amazon's options for that stage. */
export function advanceSeededPlan(
  context: PlanContext,
  stage: string,
  { shipmentCount }: { shipmentCount: number },
): void {
  const { plan, now } = context;
  // The generator is seeded with the plan's id, so Amazon's ids for this plan don't depend on
  // other plans or on the time.
  const rng = createRandom(`${plan.id} sent`);
  // Marks an operation as successful and records its event together, so the plan's current
  // operation matches the latest event.
  const completeOperation = (operation: string, message: string) => {
    plan.operation = { ...plan.operation, status: "SUCCESS", name: operation };
    recordEvent(context, message, { kind: "operation", source: `amazon:${operation}` });
  };
  // The stage is set before the steps below, which then add the events and options that a plan at
  // this stage would have. `shipmentCount` matters just for stages after placement.
  Object.assign(plan, { stage, amazon_plan_id: `wf${rng.uuid()}`, amazon_observed_at: toIsoString(now) });
  completeOperation("createInboundPlan", "Amazon created the plan");
  if (stage === "cancelled") completeOperation("cancelInboundPlan", "Amazon cancelled the plan");
  else if (stage === "packing") offerPacking(context);
  else {
    // Beyond packing, the earlier confirmations are recorded first. A plan in "placement" then
    // gets its options, and any later stage gets shipments and a confirmed placement.
    completeOperation("confirmPackingOption", "Amazon has your boxes and their contents");
    if (stage === "placement") offerPlacement(context);
    else {
      createShipments(
        context,
        Array.from({ length: shipmentCount }, () => `sh${rng.uuid()}`),
      );
      completeOperation("confirmPlacementOption", "Placement confirmed");
    }
  }
}

/** `packed` is the number of products that are already in boxes. */
const SEED_PLANS = [
  { name: "Weekend buys", stage: "draft", products: 4, packed: 2, hoursAgo: 1 },
  { name: "Best sellers top-up", stage: "draft", products: 3, packed: 3, hoursAgo: 3 },
  { name: "Wholesale order 1042", stage: "packing", products: 4, packed: 4, hoursAgo: 5 },
  { name: "Closeout lot", stage: "placement", products: 5, packed: 5, hoursAgo: 7 },
  { name: "Seasonal stock", stage: "transport", products: 4, packed: 4, hoursAgo: 9 },
  { name: "Wrong warehouse", stage: "cancelled", products: 2, packed: 2, hoursAgo: 60 },
];
/**
 * Kept outside the list because just large worlds get it, and because `createSeedPlans` compares
 * against this object to choose bigger case counts: 5 to 8 for each product.
 */
const LARGE_SEED_PLAN = { name: "Quarterly pallet", stage: "draft", products: 30, packed: 30, hoursAgo: 26 };

/**
 * Products qualify if a carton holds at least 12 units, so picks of 6 and 12 fit. Workspaces
 * without a sample, or without such products, get no plans.
 */
export function createSeedPlans(workspace: Workspace): Plan[] {
  const skus = getAccount(workspace).skus.filter(
    (sku) => isSeeded(sku) && isShippable(sku) && getUnitsPerCarton(sku) >= 12,
  );
  if (!workspace.sample || skus.length === 0) return [];
  // All seeds draw from this one generator in turn. Adding or moving a seed, or adding a draw,
  // changes the ids and contents of the plans after it, so the large plan comes last.
  const rng = createRandom(`${workspace.id} shipments`);
  const defaults = createDefaults(workspace);

  return [...SEED_PLANS, ...(workspace.world.size === "large" ? [LARGE_SEED_PLAN] : [])].map((seed) => {
    const now = workspace.clock.now() - seed.hoursAgo * HOUR;
    const plan = createPlan(workspace, defaults, { id: rng.uuid(), name: seed.name, now });
    const context = { workspace, plan, now };
    // A pick of 24 is cut to what one carton holds: if that is 18, each case has 18 units. `units`
    // is per case, so the item's quantity is `units * cases`.
    const lines = rng.sample(skus, seed.products).map((sku) => ({
      sku,
      units: Math.min(rng.pick([6, 12, 24]), getUnitsPerCarton(sku)),
      cases: seed === LARGE_SEED_PLAN ? rng.int(5, 8) : rng.int(1, 3),
    }));
    // Every second item also states its case size and count; the others have just a total.
    plan.items = lines.map(({ sku, units, cases }, index) => ({
      ...createItem(sku, units * cases, defaults, rng.uuid()),
      ...(index % 2 === 0 && { units_per_box: units, boxes: cases }),
    }));
    // Just the first `packed` products are boxed, one carton per case. "Weekend buys" has 4
    // products and packs 2, which leaves two for the user to pack.
    setBoxes(
      plan,
      lines
        .slice(0, seed.packed)
        .flatMap((line) => Array.from({ length: line.cases }, () => createCarton([line]))),
    );
    recordEvent(context, "Draft created");
    // Items and boxes must be in place by now, because advancing records that Amazon has the boxes
    // and creates options for them.
    if (seed.stage !== "draft") advanceSeededPlan(context, seed.stage, { shipmentCount: 2 });
    return plan;
  });
}
