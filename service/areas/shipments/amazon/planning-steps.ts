/** The steps that turn a draft into shipments. */
import { z } from "zod";
import type { FeeLine, ItemPrep, PricedOption } from "#core/api/records/shipments.ts";
import { packedEntries } from "#features/shipments/box.ts";
import { prepOf } from "#service/areas/listings/listings.ts";
import { iso } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { switchOf } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { centsOf } from "#service/shop/money.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { countOf } from "#shared/format.ts";
import type { Scene } from "../plan.ts";
import { validate } from "../validation.ts";
import { diceOf, isOver, offerPacking, offerPlacement, place, refuseGone } from "./offers.ts";
import { step } from "./step.ts";

const followUp = switchOf("shipments.follow-up", ["loaded", "pending", "skipped"]);

/** Adds Amazon's options for the plan's next step. */
export const offerNext = (scene: Scene) =>
  ["created", "packing"].includes(scene.plan.stage) ? offerPacking(scene) : offerPlacement(scene);

function moveOn(scene: Scene, stage: "created" | "packed"): void {
  const position = followUp(scene.workspace);
  scene.plan.stage = stage;
  scene.plan.operation.follow_up_pending = position === "pending";
  if (position === "loaded") offerNext(scene);
}

export function attach(scene: Scene, amazonPlanId: string): void {
  Object.assign(scene.plan, { amazon_plan_id: amazonPlanId, creation: null });
  moveOn(scene, "created");
}

function charge({ plan }: Scene, { fees = [], discounts = [] }: PricedOption): void {
  const total = (lines: FeeLine[]) => sumOf(lines, ({ value }) => centsOf(value?.amount ?? 0));
  plan.option_fees = (plan.option_fees ?? 0) + total(fees) - total(discounts);
}

function demandValid(scene: Scene): void {
  const { errors } = validate(scene);
  if (errors.length > 0) refuse(422, { code: "invalid_plan", reason: errors.join(" ") });
}

const standing = <Option extends PricedOption>({ now }: Scene, option: Option | undefined): Option =>
  option && !isOver(option.expiration, now) ? option : refuseGone("this option");

const PREPS: (ItemPrep | null)[] = [
  null,
  { prepCategory: "UNKNOWN", prepTypes: [] },
  { prepCategory: "FRAGILE", prepTypes: ["ITEM_BUBBLEWRAP", "ITEM_LABELING"] },
  { prepCategory: "TEXTILE", prepTypes: ["ITEM_POLYBAGGING", "ITEM_LABELING"] },
  ...Array<ItemPrep>(5).fill({ prepCategory: "NONE", prepTypes: ["ITEM_LABELING"] }),
];

function prepAtAmazon(workspace: Workspace, sku: string): ItemPrep | null {
  const set = prepOf(workspace, sku);
  if (set) return { prepCategory: set.category, prepTypes: [...set.types] };
  if (accountOf(workspace).sku(sku)?.product?.hazmat)
    return { prepCategory: "LIQUID", prepTypes: ["ITEM_CAP_SEALING"] };
  return structuredClone(PREPS[hash(`prep ${sku}`) % PREPS.length] ?? null);
}

const nothing = z.unknown();
const choice = z.object({ option_id: z.string() });

export const PLANNING_STEPS = {
  create: step({ operation: "createInboundPlan", stages: ["draft"] }, nothing, (scene) => {
    demandValid(scene);
    return () => {
      attach(scene, scene.plan.amazon_plan_id ?? `wf${diceOf(scene, "plan").uuid()}`);
      return "Amazon created the plan";
    };
  }),

  "prep-details": step(
    {
      operation: "listPrepDetails",
      stages: ["draft", "created", "packing", "packed", "placement", "transport", "confirmed", "shipped"],
      right: "shipments.read",
    },
    nothing,
    ({ workspace, plan, now }) => {
      if (plan.items.length === 0) refuse(422, "Add a product first.");
      return () => {
        for (const item of plan.items) item.prep = prepAtAmazon(workspace, item.seller_sku);
        const skusWith = (category?: string) =>
          plan.items.filter(({ prep }) => prep?.prepCategory === category).map((item) => item.seller_sku);
        const missing = skusWith(undefined);
        plan.prep_coverage = {
          marketplace_id: plan.marketplace_id,
          observed_at: iso(now),
          requested: plan.items.length,
          returned: plan.items.length - missing.length,
          missing,
          unknown_category: skusWith("UNKNOWN"),
          stale: false,
        };
        return `Prep requirements read for ${countOf(plan.prep_coverage.returned, "product")}`;
      };
    },
  ),

  "packing-options": step(
    { operation: "generatePackingOptions", stages: ["created"] },
    nothing,
    (scene) => () => {
      offerPacking(scene);
      return "Amazon sent its packing options";
    },
  ),

  packing: step(
    { operation: "confirmPackingOption", stages: ["packing"] },
    choice,
    (scene, { option_id }) => {
      const { plan } = scene;
      const chosen = standing(
        scene,
        plan.packing_options.find((it) => it.packingOptionId === option_id),
      );
      const { groups = [] } = chosen;
      demandValid(scene);
      const groupOf = (sku: string) => groups.find(({ items }) => items.some(({ msku }) => msku === sku));
      const mixed = plan.boxes.findIndex(
        (box) => new Set(packedEntries(box).map(([sku]) => groupOf(sku))).size > 1,
      );
      if (mixed >= 0)
        refuse(
          422,
          `Box ${mixed + 1} holds products of two packing groups. Repack it, or choose another option.`,
        );
      return () => {
        charge(scene, chosen);
        plan.packing_options = [];
        moveOn(scene, "packed");
        return "Amazon has your boxes and their contents";
      };
    },
  ),

  "placement-options": step(
    { operation: "generatePlacementOptions", stages: ["packed"] },
    nothing,
    (scene) => () => {
      offerPlacement(scene);
      return "Amazon sent its placement options";
    },
  ),

  placement: step(
    { operation: "confirmPlacementOption", stages: ["placement"] },
    choice,
    (scene, { option_id }) => {
      const offered = scene.plan.placement_options.find((it) => it.placementOptionId === option_id);
      const chosen = standing(scene, offered);
      const { shipmentIds = [] } = chosen;
      return () => {
        charge(scene, chosen);
        place(scene, shipmentIds);
        return `Placement confirmed: ${countOf(shipmentIds.length, "shipment")}`;
      };
    },
  ),
};
