import type { PlanIssue, PlanValidation } from "#core/api/records/shipments.ts";
import { marketplaceName } from "#features/listings/amazon-names.ts";
import {
  boxesFromServer,
  boxPlaces,
  packedEntries,
  type ShipmentBox,
  unitsBySku,
} from "#features/shipments/box.ts";
import { checkBox, isError } from "#features/shipments/box-checks.ts";
import { plannedUnits } from "#features/shipments/plan-stages.ts";
import { accountOf } from "#service/shop/account.ts";
import { calendarOf, dayText } from "#service/shop/days.ts";
import { isListed, type ListedSku, type Sku } from "#service/shop/sku.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { capitalize, toNumberOrNull } from "#shared/format.ts";
import { type Item, isCancellable, locksOf, poundsA, type Scene } from "./plan.ts";

export const MOST_PARCELS = 200;
/** If more products than this aren't packed as planned, a single message names them. */
const MOST_NAMED = 3;

/** Returns a list such as "1, 2, 3 and 9 more". */
const someOf = (all: readonly (string | number | null | undefined)[], most: number) =>
  all.slice(0, most).join(", ") + (all.length > most ? ` and ${all.length - most} more` : "");

export const isShippable = (sku: Sku): sku is ListedSku => isListed(sku) && sku.channel === "FBA";

export function validate(scene: Scene): PlanValidation {
  const { plan } = scene;
  const boxes = boxesFromServer(plan.boxes);
  const general = [...planIssues(scene), ...lightBoxes(scene, boxes)];
  const ofBoxes = boxes.flatMap((box, index) =>
    checkBox(box).map((problem): PlanIssue => ({ ...problem, box: index + 1 })),
  );
  const boxErrors = [...Map.groupBy(ofBoxes.filter(isError), ({ message }) => message)].map(
    ([message, same]) =>
      `${same.length === 1 ? "Box" : "Boxes"} ${someOf(
        same.map(({ box }) => box),
        8,
      )}: ${message}.`,
  );
  return {
    errors: [...general.filter(isError).map(({ message }) => message), ...boxErrors],
    planned_units: plannedUnits(plan.items),
    issues: [...general, ...ofBoxes],
  };
}

/** Returns the reason that Amazon would refuse a product, or undefined if it wouldn't. */
function refusalOf(
  { workspace, plan: { marketplace_id }, now }: Scene,
  { seller_sku, expiration }: Item,
): [code: string, message: string] | undefined {
  const sku = accountOf(workspace).sku(seller_sku);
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
  if (expiration && expiration < dayText(calendarOf(workspace).dayAt(now)))
    return ["expired", `${seller_sku} expired on ${expiration}.`];
}

/** Finds boxes that are much lighter than the products in them. Often, the default weight hasn't been changed. */
function lightBoxes({ workspace, plan }: Scene, boxes: readonly ShipmentBox[]): PlanIssue[] {
  if (!locksOf(plan).editable_boxes) return [];
  const account = accountOf(workspace);
  const weightOf = (sku: string) => account.sku(sku)?.product?.weight ?? 0;
  const light = boxes.flatMap((box, index) => {
    const pounds = sumOf(packedEntries(box), ([sku, units]) => units * weightOf(sku));
    const said = (toNumberOrNull(box.weight) ?? 0) * poundsA(box.weight_unit);
    return said > 0 && pounds > said * 1.1 ? index + 1 : [];
  });
  if (light.length === 0) return [];
  const message = `${capitalize(boxPlaces(light))}: the products alone weigh more than the weight entered. Check it.`;
  return [{ code: "box_light", severity: "warning", message, sku: null, box: null }];
}

function planIssues(scene: Scene): PlanIssue[] {
  const { items, boxes, ship_from, shipping_mode } = scene.plan;
  const issues: PlanIssue[] = [];
  const add = (severity: PlanIssue["severity"], code: string, message: string, sku: string | null = null) =>
    issues.push({ code, severity, message, sku, box: null });
  const packed = unitsBySku(boxes);
  const { editable_items } = locksOf(scene.plan);

  if (items.length === 0) add("error", "no_items", "Add at least one product.");
  if (!ship_from) add("error", "no_address", "Add a ship-from address.");
  if (items.length > 0 && boxes.length === 0)
    add("error", "no_boxes", "Pack your products into at least one box.");
  if (boxes.length > MOST_PARCELS && shipping_mode !== "LTL")
    add(
      "warning",
      "too_many_parcels",
      `More than ${MOST_PARCELS} boxes to one warehouse have to ship as freight.`,
    );

  const unmatched =
    boxes.length === 0 ? [] : items.filter((item) => packed.get(item.seller_sku) !== item.quantity);
  if (unmatched.length > MOST_NAMED) {
    const skus = someOf(
      unmatched.map(({ seller_sku }) => seller_sku),
      MOST_NAMED,
    );
    add("error", "not_packed", `${unmatched.length} products aren't packed as planned: ${skus}.`);
  } else {
    for (const { seller_sku: sku, quantity } of unmatched)
      add("error", "not_packed", `${sku}: ${packed.get(sku) ?? 0} packed, ${quantity} planned.`, sku);
  }
  if (unmatched.length > 0 && !editable_items && isCancellable(scene.plan))
    add(
      "error",
      "quantities_locked",
      "Amazon already has the planned quantities. To correct one, cancel this plan, clone it and change the copy.",
    );

  for (const item of items) {
    const { seller_sku: sku } = item;
    const refusal = editable_items && refusalOf(scene, item);
    if (refusal) add("error", ...refusal, sku);
  }
  for (const { seller_sku: sku, quantity, units_per_box, boxes: cases } of items) {
    if (units_per_box && cases && units_per_box * cases !== quantity)
      add(
        "warning",
        "case_pack",
        `${sku}: its cases hold ${units_per_box * cases} units, but ${quantity} are planned.`,
        sku,
      );
  }
  return issues;
}
