/*
 * Checks a shipment plan before it goes to Amazon and sorts what it finds into blocking errors and
 * milder warnings. validatePlan is the entry point: it gathers findings about the plan as a whole,
 * then those of each box, and merges both into one result. The helpers each return a list of
 * issues, empty if there is nothing to report, and change nothing in the plan. Which checks run
 * depends on the plan's locks, so products or boxes that can no longer be edited aren't checked
 * for things the user couldn't correct there.
 */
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
import { getLocks, getPoundsPerUnit, type Item, isCancellable, type Plan, type PlanContext } from "./plan.ts";

/**
 * Exactly 200 boxes still pass; the warning starts at 201.
 */
export const MAX_PARCELS = 200;
/** If more products than this aren't packed as planned, a single message names them. */
const MAX_NAMED_PRODUCTS = 3;
/**
 * Limits the box numbers in one error line. With 10 equal problems, the line names 8 boxes "and 2
 * more".
 */
const MAX_NAMED_BOXES = 8;
/** Products can weigh up to this many times the weight entered for their box before there is a warning. */
const WEIGHT_TOLERANCE = 1.1;

/** Returns a list such as "1, 2, 3 and 9 more". */
const formatShortList = (values: readonly (string | number | null | undefined)[], limit: number) =>
  values.slice(0, limit).join(", ") + (values.length > limit ? ` and ${values.length - limit} more` : "");

/**
 * As a type predicate, this also narrows the SKU to ListedSku for callers.
 */
export const isShippable = (sku: Sku): sku is ListedSku => isListed(sku) && sku.channel === "FBA";

export function validatePlan(context: PlanContext): PlanValidation {
  const { plan } = context;
  const boxes = boxesFromServer(plan.boxes);
  const generalIssues = [...findPlanIssues(context), ...findLightBoxes(context, boxes)];
  // Box numbers start at 1 and follow the order of the plan's boxes. The number is set after the
  // spread, so it replaces any box value from the check.
  const boxIssues = boxes.flatMap((box, index) =>
    checkBox(box).map((problem): PlanIssue => ({ ...problem, box: index + 1 })),
  );
  // Boxes with the same error share one line, so the same message in boxes 2 and 5 becomes "Boxes
  // 2, 5: …". Grouping is by exact text, so a message that contains a box's own figures gets a
  // line of its own.
  const boxErrors = [...Map.groupBy(boxIssues.filter(isError), ({ message }) => message)].map(
    ([message, equalIssues]) => {
      const boxNumbers = equalIssues.map(({ box }) => box);
      const noun = boxNumbers.length === 1 ? "Box" : "Boxes";
      return `${noun} ${formatShortList(boxNumbers, MAX_NAMED_BOXES)}: ${message}.`;
    },
  );
  // Warnings appear only in the issues. There, box problems also stay separate for each box, so
  // the two lists can differ in length.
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
  // The listing check has to come first, because the marketplace check below reads the SKU that
  // was found.
  const sku = getAccount(workspace).findSku(seller_sku);
  if (!sku || !isShippable(sku))
    return [
      "not_listed",
      `${seller_sku} is no longer one of your FBA listings. Remove it, or list it again.`,
    ];
  // A product is refused only if the plan's marketplace is neither the workspace's nor the SKU's
  // own.
  if (marketplace_id !== workspace.marketplace.id && marketplace_id !== sku.marketplace.id)
    return [
      "other_marketplace",
      `This plan is for ${marketplaceName(marketplace_id)}, where you don't offer ${seller_sku}. Change the marketplace in the shipment settings, then make a new plan.`,
    ];
  // The days are compared as text, so both need the same sortable format. A product that expires
  // today still passes.
  if (expiration && expiration < formatDay(getCalendar(workspace).getDayAt(now)))
    return ["expired", `${seller_sku} expired on ${expiration}.`];
}

/** Finds boxes that are much lighter than the products in them. Often, the default weight hasn't been changed. */
function findLightBoxes({ workspace, plan }: PlanContext, boxes: readonly ShipmentBox[]): PlanIssue[] {
  if (!getLocks(plan).editable_boxes) return [];
  const account = getAccount(workspace);
  // A product without a known weight counts as 0, so missing data can hide a warning but never
  // cause one.
  const getWeight = (sku: string) => account.findSku(sku)?.product?.weight ?? 0;
  const boxNumbers = boxes.flatMap((box, index) => {
    // For example, 10 units of 2.5 lb make 25 lb. An entered weight of 22 lb allows 24.2 lb, so
    // the box is reported; 23 lb allows 25.3 lb, so it isn't.
    const productPounds = sumBy(getPackedEntries(box), ([sku, units]) => units * getWeight(sku));
    const enteredPounds = (toNumberOrNull(box.weight) ?? 0) * getPoundsPerUnit(box.weight_unit);
    // A missing, unreadable or zero weight isn't reported here. The empty array makes flatMap
    // leave the box out.
    return enteredPounds > 0 && productPounds > enteredPounds * WEIGHT_TOLERANCE ? index + 1 : [];
  });
  if (boxNumbers.length === 0) return [];
  const message = `${capitalize(formatBoxNumbers(boxNumbers))}: the products alone weigh more than the weight entered. Check it.`;
  // One warning covers all the light boxes, so it names them in its text and belongs to no single
  // box.
  return [{ code: "box_light", severity: "warning", message, sku: null, box: null }];
}

const createIssue = (
  severity: PlanIssue["severity"],
  code: string,
  message: string,
  sku: string | null = null,
): PlanIssue => ({ code, severity, message, sku, box: null });

function findPlanIssues(context: PlanContext): PlanIssue[] {
  const { items, boxes, ship_from, shipping_mode } = context.plan;
  const issues: PlanIssue[] = [];
  if (items.length === 0) issues.push(createIssue("error", "no_items", "Add at least one product."));
  if (!ship_from) issues.push(createIssue("error", "no_address", "Add a ship-from address."));
  // An empty plan gets only the message about adding products, since there is nothing to pack yet.
  if (items.length > 0 && boxes.length === 0)
    issues.push(createIssue("error", "no_boxes", "Pack your products into at least one box."));
  if (boxes.length > MAX_PARCELS && shipping_mode !== "LTL") {
    const message = `More than ${MAX_PARCELS} boxes to one warehouse have to ship as freight.`;
    issues.push(createIssue("warning", "too_many_parcels", message));
  }
  return [
    ...issues,
    ...findPackingIssues(context.plan),
    ...findRejectedItems(context),
    ...findCasePackIssues(items),
  ];
}

/** Compares the packed quantities with the planned ones, once there are boxes. */
function findPackingIssues(plan: Plan): PlanIssue[] {
  const packedBySku = unitsBySku(plan.boxes);
  // A product that is in no box has no entry in the map, so it counts as unmatched too.
  const unmatchedItems = plan.items.filter((item) => packedBySku.get(item.seller_sku) !== item.quantity);
  if (plan.boxes.length === 0 || unmatchedItems.length === 0) return [];

  const issues: PlanIssue[] = [];
  // With 5 unmatched products, one message names 3 "and 2 more". With 3 or fewer, each gets its
  // own message, linked to its SKU.
  if (unmatchedItems.length > MAX_NAMED_PRODUCTS) {
    const skus = formatShortList(
      unmatchedItems.map(({ seller_sku }) => seller_sku),
      MAX_NAMED_PRODUCTS,
    );
    const message = `${unmatchedItems.length} products aren't packed as planned: ${skus}.`;
    issues.push(createIssue("error", "not_packed", message));
  } else {
    for (const { seller_sku: sku, quantity } of unmatchedItems) {
      const message = `${sku}: ${packedBySku.get(sku) ?? 0} packed, ${quantity} planned.`;
      issues.push(createIssue("error", "not_packed", message, sku));
    }
  }
  // This explains how to get out of a mismatch when the quantities can't be edited but the plan
  // can still be cancelled.
  if (!getLocks(plan).editable_items && isCancellable(plan)) {
    const message =
      "Amazon already has the planned quantities. To correct one, cancel this plan, clone it and change the copy.";
    issues.push(createIssue("error", "quantities_locked", message));
  }
  return issues;
}

function findRejectedItems(context: PlanContext): PlanIssue[] {
  if (!getLocks(context.plan).editable_items) return [];
  const issues: PlanIssue[] = [];
  for (const item of context.plan.items) {
    const rejection = findRejection(context, item);
    // The rejection is a pair of code and message, so spreading it fills those two parameters in
    // that order.
    if (rejection) issues.push(createIssue("error", ...rejection, item.seller_sku));
  }
  return issues;
}

function findCasePackIssues(items: readonly Item[]): PlanIssue[] {
  const issues: PlanIssue[] = [];
  for (const { seller_sku: sku, quantity, units_per_box, boxes } of items) {
    // Items without case details are skipped. For example, 4 boxes of 12 hold 48 units, so a
    // planned quantity of 50 gets a warning.
    if (!units_per_box || !boxes || units_per_box * boxes === quantity) continue;
    const message = `${sku}: its cases hold ${units_per_box * boxes} units, but ${quantity} are planned.`;
    issues.push(createIssue("warning", "case_pack", message, sku));
  }
  return issues;
}
