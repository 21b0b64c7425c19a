import type { PlanIssue, PlanValidation } from "#core/api/records/shipments.ts";
import { marketplaceName } from "#features/listings/amazon-names.ts";
import {
  boxesFromServer,
  formatBoxNumbers,
  getPackedEntries,
  type ShipmentBox,
  unitsBySku,
} from "#features/shipments/box.ts";
import { checkBox, isError } from "#features/shipments/box-checks.ts";
import { countPlannedUnits } from "#features/shipments/plan-stages.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay, getCalendar } from "#service/shop/days.ts";
import { isListed, type ListedSku, type Sku } from "#service/shop/sku.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { capitalize, toNumberOrNull } from "#shared/format.ts";
import { getLocks, getPoundsPerUnit, type Item, isCancellable, type PlanContext } from "./plan.ts";

export const MAX_PARCELS = 200;
/** If more products than this aren't packed as planned, a single message names them. */
const MAX_NAMED_PRODUCTS = 3;

/** Returns a list such as "1, 2, 3 and 9 more". */
const formatShortList = (values: readonly (string | number | null | undefined)[], limit: number) =>
  values.slice(0, limit).join(", ") + (values.length > limit ? ` and ${values.length - limit} more` : "");

export const isShippable = (sku: Sku): sku is ListedSku => isListed(sku) && sku.channel === "FBA";

export function validatePlan(context: PlanContext): PlanValidation {
  const { plan } = context;
  const boxes = boxesFromServer(plan.boxes);
  const generalIssues = [...findPlanIssues(context), ...findLightBoxes(context, boxes)];
  const boxIssues = boxes.flatMap((box, index) =>
    checkBox(box).map((problem): PlanIssue => ({ ...problem, box: index + 1 })),
  );
  const boxErrors = [...Map.groupBy(boxIssues.filter(isError), ({ message }) => message)].map(
    ([message, equalIssues]) =>
      `${equalIssues.length === 1 ? "Box" : "Boxes"} ${formatShortList(
        equalIssues.map(({ box }) => box),
        8,
      )}: ${message}.`,
  );
  return {
    errors: [...generalIssues.filter(isError).map(({ message }) => message), ...boxErrors],
    planned_units: countPlannedUnits(plan.items),
    issues: [...generalIssues, ...boxIssues],
  };
}

/** Returns the reason that Amazon would refuse a product, or undefined if it wouldn't. */
function findRejection(
  { workspace, plan: { marketplace_id }, now }: PlanContext,
  { seller_sku, expiration }: Item,
): [code: string, message: string] | undefined {
  const sku = getAccount(workspace).findSku(seller_sku);
  if (!sku || !isShippable(sku))
    return [
      "not_listed",
      `${seller_sku} is no longer one of your FBA listings. Remove it, or list it again.`,
    ];
  if (marketplace_id !== workspace.marketplace.id && marketplace_id !== sku.marketplace.id)
    return [
      "other_marketplace",
      `This plan is for ${marketplaceName(marketplace_id)}, where you don't offer ${seller_sku}. Change the marketplace in the shipment settings, then make a new plan.`,
    ];
  if (expiration && expiration < formatDay(getCalendar(workspace).getDayAt(now)))
    return ["expired", `${seller_sku} expired on ${expiration}.`];
}

/** Finds boxes that are much lighter than the products in them. Often, the default weight hasn't been changed. */
function findLightBoxes({ workspace, plan }: PlanContext, boxes: readonly ShipmentBox[]): PlanIssue[] {
  if (!getLocks(plan).editable_boxes) return [];
  const account = getAccount(workspace);
  const getWeight = (sku: string) => account.findSku(sku)?.product?.weight ?? 0;
  const boxNumbers = boxes.flatMap((box, index) => {
    const productPounds = sumBy(getPackedEntries(box), ([sku, units]) => units * getWeight(sku));
    const enteredPounds = (toNumberOrNull(box.weight) ?? 0) * getPoundsPerUnit(box.weight_unit);
    return enteredPounds > 0 && productPounds > enteredPounds * 1.1 ? index + 1 : [];
  });
  if (boxNumbers.length === 0) return [];
  const message = `${capitalize(formatBoxNumbers(boxNumbers))}: the products alone weigh more than the weight entered. Check it.`;
  return [{ code: "box_light", severity: "warning", message, sku: null, box: null }];
}

function findPlanIssues(context: PlanContext): PlanIssue[] {
  const { items, boxes, ship_from, shipping_mode } = context.plan;
  const issues: PlanIssue[] = [];
  const addIssue = (
    severity: PlanIssue["severity"],
    code: string,
    message: string,
    sku: string | null = null,
  ) => issues.push({ code, severity, message, sku, box: null });
  const packedBySku = unitsBySku(boxes);
  const { editable_items } = getLocks(context.plan);

  if (items.length === 0) addIssue("error", "no_items", "Add at least one product.");
  if (!ship_from) addIssue("error", "no_address", "Add a ship-from address.");
  if (items.length > 0 && boxes.length === 0)
    addIssue("error", "no_boxes", "Pack your products into at least one box.");
  if (boxes.length > MAX_PARCELS && shipping_mode !== "LTL")
    addIssue(
      "warning",
      "too_many_parcels",
      `More than ${MAX_PARCELS} boxes to one warehouse have to ship as freight.`,
    );

  const unmatchedItems =
    boxes.length === 0 ? [] : items.filter((item) => packedBySku.get(item.seller_sku) !== item.quantity);
  if (unmatchedItems.length > MAX_NAMED_PRODUCTS) {
    const skus = formatShortList(
      unmatchedItems.map(({ seller_sku }) => seller_sku),
      MAX_NAMED_PRODUCTS,
    );
    addIssue("error", "not_packed", `${unmatchedItems.length} products aren't packed as planned: ${skus}.`);
  } else {
    for (const { seller_sku: sku, quantity } of unmatchedItems)
      addIssue(
        "error",
        "not_packed",
        `${sku}: ${packedBySku.get(sku) ?? 0} packed, ${quantity} planned.`,
        sku,
      );
  }
  if (unmatchedItems.length > 0 && !editable_items && isCancellable(context.plan))
    addIssue(
      "error",
      "quantities_locked",
      "Amazon already has the planned quantities. To correct one, cancel this plan, clone it and change the copy.",
    );

  for (const item of items) {
    const { seller_sku: sku } = item;
    const rejection = editable_items && findRejection(context, item);
    if (rejection) addIssue("error", ...rejection, sku);
  }
  for (const { seller_sku: sku, quantity, units_per_box, boxes: cases } of items) {
    if (units_per_box && cases && units_per_box * cases !== quantity)
      addIssue(
        "warning",
        "case_pack",
        `${sku}: its cases hold ${units_per_box * cases} units, but ${quantity} are planned.`,
        sku,
      );
  }
  return issues;
}
