/** Creates the plans that a workspace starts with. */
import type { WireBox } from "#core/api/records/shipments.ts";
import { HOUR, iso } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { isSeeded } from "#service/shop/seed.ts";
import type { Sku } from "#service/shop/sku.ts";
import { offerPacking, offerPlacement, place } from "./amazon/offers.ts";
import { newItem, newPlan, type Plan, record, type Scene, setBoxes } from "./plan.ts";
import { seededDefaults } from "./settings.ts";
import { isShippable } from "./validation.ts";

const CARTON_POUNDS = 2;
const MOST_POUNDS = 44;

/** Creates a box with these units, in a suitable size. */
export function carton(held: readonly { sku: Sku; units: number }[]): WireBox {
  const pounds = held.reduce(
    (sum, { sku, units }) => sum + units * (sku.product?.weight ?? 1),
    CARTON_POUNDS,
  );
  const [length, width, height] = pounds > 25 ? [22, 18, 14] : pounds > 10 ? [18, 14, 12] : [14, 10, 8];
  return {
    length,
    width,
    height,
    dimension_unit: "IN",
    weight: Math.round(pounds * 10) / 10,
    weight_unit: "LB",
    contents: Object.fromEntries(held.map(({ sku, units }) => [sku.sku, units])),
  };
}

export const unitsACarton = ({ product }: Sku) =>
  Math.max(1, Math.floor(MOST_POUNDS / (product?.weight ?? 1)));

/** Advances a seeded plan to `stage`, and adds Amazon's options for that stage. */
export function sendSeeded(scene: Scene, stage: string, shipments: number): void {
  const { plan, now } = scene;
  const dice = random(`${plan.id} sent`);
  const done = (operation: string, message: string) => {
    plan.operation = { ...plan.operation, status: "SUCCESS", name: operation };
    record(scene, message, { kind: "operation", source: `amazon:${operation}` });
  };
  Object.assign(plan, { stage, amazon_plan_id: `wf${dice.uuid()}`, amazon_observed_at: iso(now) });
  done("createInboundPlan", "Amazon created the plan");
  if (stage === "cancelled") done("cancelInboundPlan", "Amazon cancelled the plan");
  else if (stage === "packing") offerPacking(scene);
  else {
    done("confirmPackingOption", "Amazon has your boxes and their contents");
    if (stage === "placement") offerPlacement(scene);
    else {
      place(
        scene,
        Array.from({ length: shipments }, () => `sh${dice.uuid()}`),
      );
      done("confirmPlacementOption", "Placement confirmed");
    }
  }
}

/** `packed` is the number of products that are already in boxes. */
const SEEDS = [
  { name: "Weekend buys", stage: "draft", products: 4, packed: 2, hoursAgo: 1 },
  { name: "Best sellers top-up", stage: "draft", products: 3, packed: 3, hoursAgo: 3 },
  { name: "Wholesale order 1042", stage: "packing", products: 4, packed: 4, hoursAgo: 5 },
  { name: "Closeout lot", stage: "placement", products: 5, packed: 5, hoursAgo: 7 },
  { name: "Seasonal stock", stage: "transport", products: 4, packed: 4, hoursAgo: 9 },
  { name: "Wrong warehouse", stage: "cancelled", products: 2, packed: 2, hoursAgo: 60 },
];
const LARGE_SEED = { name: "Quarterly pallet", stage: "draft", products: 30, packed: 30, hoursAgo: 26 };

export function seedPlans(workspace: Workspace): Plan[] {
  const skus = accountOf(workspace).skus.filter(
    (sku) => isSeeded(sku) && isShippable(sku) && unitsACarton(sku) >= 12,
  );
  if (!workspace.sample || skus.length === 0) return [];
  const dice = random(`${workspace.id} shipments`);
  const defaults = seededDefaults(workspace);

  return [...SEEDS, ...(workspace.world.size === "large" ? [LARGE_SEED] : [])].map((seed) => {
    const now = workspace.clock.now() - seed.hoursAgo * HOUR;
    const plan = newPlan(workspace, defaults, { id: dice.uuid(), name: seed.name, now });
    const scene = { workspace, plan, now };
    const lines = dice.sample(skus, seed.products).map((sku) => ({
      sku,
      units: Math.min(dice.pick([6, 12, 24]), unitsACarton(sku)),
      cases: seed === LARGE_SEED ? dice.int(5, 8) : dice.int(1, 3),
    }));
    plan.items = lines.map(({ sku, units, cases }, index) => ({
      ...newItem(sku, units * cases, defaults, dice.uuid()),
      ...(index % 2 === 0 && { units_per_box: units, boxes: cases }),
    }));
    setBoxes(
      plan,
      lines.slice(0, seed.packed).flatMap((line) => Array.from({ length: line.cases }, () => carton([line]))),
    );
    record(scene, "Draft created");
    if (seed.stage !== "draft") sendSeeded(scene, seed.stage, 2);
    return plan;
  });
}
