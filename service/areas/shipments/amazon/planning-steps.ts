/** The steps that turn a draft into shipments. */
import { z } from "zod";
import type { FeeLine, ItemPrep, PricedOption } from "#core/api/records/shipments.ts";
import { getPackedEntries } from "#features/shipments/box.ts";
import { findPrep } from "#service/areas/listings/listings.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { hash } from "#service/kernel/random.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { defineSwitch } from "#service/kernel/switches.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { getAccount } from "#service/shop/account.ts";
import { toWholeCents } from "#service/shop/money.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";
import type { Item, PlanContext } from "../plan.ts";
import { validatePlan } from "../validation.ts";
import {
  createPlanRandom,
  createShipments,
  isPast,
  offerPacking,
  offerPlacement,
  rejectExpired,
} from "./offers.ts";
import { defineStep } from "./step.ts";

/**
 * Decides what happens after a step that leads to new options: they are offered at once, marked as
 * pending, or left for the user to request.
 */
const getFollowUp = defineSwitch("shipments.follow-up", ["loaded", "pending", "skipped"]);

/** Adds Amazon's options for the plan's next step. */
export const offerNextOptions = (context: PlanContext) =>
  ["created", "packing"].includes(context.plan.stage) ? offerPacking(context) : offerPlacement(context);

/**
 * The stage must be set before the options are offered, because it decides which kind comes next.
 * With "loaded" the plan moves straight on, from "created" to "packing" or from "packed" to
 * "placement". Otherwise it stays in the given stage.
 */
function advancePlan(context: PlanContext, stage: "created" | "packed"): void {
  const followUp = getFollowUp(context.workspace);
  context.plan.stage = stage;
  context.plan.operation.follow_up_pending = followUp === "pending";
  if (followUp === "loaded") offerNextOptions(context);
}

/**
 * Clearing `creation` ends the creation in progress, and the plan then continues like any other
 * created plan.
 */
export function attachAmazonPlan(context: PlanContext, amazonPlanId: string): void {
  Object.assign(context.plan, { amazon_plan_id: amazonPlanId, creation: null });
  advancePlan(context, "created");
}

/**
 * Fees add up in whole cents over the packing and placement steps. For 100 units, the split
 * packing adds 400 - 150 and two shipments add 1900 - 200, so the plan ends up with 1950. Each
 * option must be added only once.
 */
function addOptionFees({ plan }: PlanContext, { fees = [], discounts = [] }: PricedOption): void {
  const sumLines = (lines: FeeLine[]) => sumBy(lines, ({ value }) => toWholeCents(value?.amount ?? 0));
  plan.option_fees = (plan.option_fees ?? 0) + sumLines(fees) - sumLines(discounts);
}

function requireValidPlan(context: PlanContext): void {
  const { errors } = validatePlan(context);
  // All errors are reported together, so the user can correct them in one go.
  if (errors.length > 0) rejectRequest(422, { code: "invalid_plan", reason: errors.join(" ") });
}

/**
 * An unknown option gets the same answer as an expired one, since a renewal replaces the IDs and
 * an old ID is then no longer found. An option without an expiration stays available.
 */
const requireAvailable = <Option extends PricedOption>(
  { now }: PlanContext,
  option: Option | undefined,
): Option => (option && !isPast(option.expiration, now) ? option : rejectExpired("this option"));

/** Most products only need a label. */
const SAMPLE_PREPS: (ItemPrep | null)[] = [
  null,
  { prepCategory: "UNKNOWN", prepTypes: [] },
  { prepCategory: "FRAGILE", prepTypes: ["ITEM_BUBBLEWRAP", "ITEM_LABELING"] },
  { prepCategory: "TEXTILE", prepTypes: ["ITEM_POLYBAGGING", "ITEM_LABELING"] },
  ...Array<ItemPrep>(5).fill({ prepCategory: "NONE", prepTypes: ["ITEM_LABELING"] }),
];

/**
 * A saved prep comes first, then the rule for hazardous products, and only then a sample. The
 * result is a copy in each case, so changing a plan's item can't alter the saved prep or the
 * samples.
 */
function getAmazonPrep(workspace: Workspace, sku: string): ItemPrep | null {
  const savedPrep = findPrep(workspace, sku);
  if (savedPrep) return { prepCategory: savedPrep.category, prepTypes: [...savedPrep.types] };
  if (getAccount(workspace).findSku(sku)?.product?.hazmat)
    return { prepCategory: "LIQUID", prepTypes: ["ITEM_CAP_SEALING"] };
  // The hash of the SKU picks one of nine samples, so a product gets the same answer every time.
  // Five of the nine are the label alone, and one is null, which stands for no answer.
  return structuredClone(SAMPLE_PREPS[hash(`prep ${sku}`) % SAMPLE_PREPS.length] ?? null);
}

/**
 * Accepts any body, because these steps take no input.
 */
const noFields = z.unknown();
const optionFields = z.object({ option_id: z.string() });

/**
 * A handler makes its checks first and returns a function that changes the plan and describes the
 * result. Checks belong before that `return`, so that a refused request leaves the plan as it was.
 */
export const PLANNING_STEPS = {
  create: defineStep({ operation: "createInboundPlan", stages: ["draft"] }, noFields, (context) => {
    requireValidPlan(context);
    return () => {
      // An ID that the plan already has is kept, and a new one is made only if there is none.
      attachAmazonPlan(
        context,
        context.plan.amazon_plan_id ?? `wf${createPlanRandom(context, "plan").uuid()}`,
      );
      return "Amazon created the plan";
    };
  }),

  "prep-details": defineStep(
    {
      operation: "listPrepDetails",
      stages: ["draft", "created", "packing", "packed", "placement", "transport", "confirmed", "shipped"],
      permission: "shipments.read",
    },
    noFields,
    ({ workspace, plan, now }) => {
      // Reading prep details is possible in every listed stage, also after shipping, but pointless
      // without products.
      if (plan.items.length === 0) rejectRequest(422, "Add a product first.");
      return () => {
        for (const item of plan.items) item.prep = getAmazonPrep(workspace, item.seller_sku);
        const getSkus = (items: readonly Item[]) => items.map((item) => item.seller_sku);
        // A product without an answer is missing, while one with the category "UNKNOWN" counts as
        // returned. Of five products with one of each, four are returned, one is missing and one
        // is unknown.
        const missing = getSkus(plan.items.filter(({ prep }) => !prep));
        plan.prep_coverage = {
          marketplace_id: plan.marketplace_id,
          observed_at: toIsoString(now),
          requested: plan.items.length,
          returned: plan.items.length - missing.length,
          missing,
          unknown_category: getSkus(plan.items.filter(({ prep }) => prep?.prepCategory === "UNKNOWN")),
          stale: false,
        };
        return `Prep requirements read for ${formatCount(plan.prep_coverage.returned, "product")}`;
      };
    },
  ),

  "packing-options": defineStep(
    { operation: "generatePackingOptions", stages: ["created"] },
    noFields,
    (context) => () => {
      offerPacking(context);
      return "Amazon sent its packing options";
    },
  ),

  packing: defineStep(
    { operation: "confirmPackingOption", stages: ["packing"] },
    optionFields,
    (context, { option_id }) => {
      const { plan } = context;
      const option = requireAvailable(
        context,
        plan.packing_options.find((it) => it.packingOptionId === option_id),
      );
      const { groups = [] } = option;
      requireValidPlan(context);
      // Returns the group object itself, so the set below can tell groups apart by identity.
      // Products that are in no group share `undefined`, which counts as a group of its own.
      const findGroup = (sku: string) => groups.find(({ items }) => items.some(({ msku }) => msku === sku));
      // A box may hold products of one group only. An empty box passes, because its set has no
      // entries.
      const mixedBoxIndex = plan.boxes.findIndex(
        (box) => new Set(getPackedEntries(box).map(([sku]) => findGroup(sku))).size > 1,
      );
      if (mixedBoxIndex >= 0)
        rejectRequest(
          422,
          `Box ${mixedBoxIndex + 1} holds products of two packing groups. Repack it, or choose another option.`,
        );
      return () => {
        // The fees come from the option found above, so clearing the list afterwards loses
        // nothing. Advancing comes last, as it may offer placements straight away.
        addOptionFees(context, option);
        plan.packing_options = [];
        advancePlan(context, "packed");
        return "Amazon has your boxes and their contents";
      };
    },
  ),

  "placement-options": defineStep(
    { operation: "generatePlacementOptions", stages: ["packed"] },
    noFields,
    (context) => () => {
      offerPlacement(context);
      return "Amazon sent its placement options";
    },
  ),

  placement: defineStep(
    { operation: "confirmPlacementOption", stages: ["placement"] },
    optionFields,
    (context, { option_id }) => {
      const offeredOption = context.plan.placement_options.find((it) => it.placementOptionId === option_id);
      const option = requireAvailable(context, offeredOption);
      // These IDs were fixed when the placement was offered, and their number decides how many
      // shipments are created.
      const { shipmentIds = [] } = option;
      return () => {
        // The placement fee joins the packing fee here, before any shipment is sent and charged
        // with the total.
        addOptionFees(context, option);
        createShipments(context, shipmentIds);
        return `Placement confirmed: ${formatCount(shipmentIds.length, "shipment")}`;
      };
    },
  ),
};
