import type { PlanIssue, PlanValidation } from "#core/api/records/shipments.ts";
import { boxesFromServer, unitsBySku } from "#features/shipments/box.ts";
import { checkBox, isError } from "#features/shipments/box-checks.ts";
import { plannedUnits } from "#features/shipments/plan-stages.ts";
import type { Plan } from "./plan.ts";

export const MOST_PARCELS = 200;
/** More products than this that aren't packed as planned are named together. */
const MOST_NAMED = 3;

/** "1, 2, 3 and 9 more". */
const someOf = (all: readonly (string | number | null | undefined)[], most: number) =>
  all.slice(0, most).join(", ") + (all.length > most ? ` and ${all.length - most} more` : "");

export function validate(plan: Plan): PlanValidation {
  const general = planIssues(plan);
  const ofBoxes = boxesFromServer(plan.boxes).flatMap((box, index) =>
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

function planIssues({ items, boxes, ship_from, shipping_mode }: Plan): PlanIssue[] {
  const issues: PlanIssue[] = [];
  const add = (severity: PlanIssue["severity"], code: string, message: string, sku: string | null = null) =>
    issues.push({ code, severity, message, sku, box: null });
  const packed = unitsBySku(boxes);

  if (items.length === 0) add("error", "no_items", "Add at least one product.");
  if (!ship_from) add("error", "no_address", "Add the address that the boxes ship from.");
  if (items.length > 0 && boxes.length === 0)
    add("error", "no_boxes", "Pack your products into at least one box.");
  if (boxes.length > MOST_PARCELS && shipping_mode !== "LTL")
    add(
      "warning",
      "too_many_parcels",
      `More than ${MOST_PARCELS} boxes to one warehouse have to go as freight.`,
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

  for (const { seller_sku: sku, quantity, units_per_box, boxes: cases } of items) {
    if (units_per_box && cases && units_per_box * cases !== quantity)
      add(
        "warning",
        "case_pack",
        `${sku}: its cases hold ${units_per_box * cases} units, ${quantity} are planned.`,
        sku,
      );
  }
  return issues;
}
