import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { MAX_UNITS_PER_BOX } from "#ui/limits.ts";
import { boxUnits, MEASURES, type ShipmentBox, SIDES } from "./box.ts";

type ByUnit = Partial<Record<string, number>>;

/** Amazon's limits for a box. */
const BOX_LIMITS: Record<"side" | "weight" | "mechanicalLift", ByUnit> = {
  side: { IN: 25, CM: 63.5 },
  weight: { LB: 50, KG: 22.68 },
  mechanicalLift: { LB: 100, KG: 45.36 },
};

interface BoxProblem {
  code: string;
  severity: "error" | "warning";
  message: string;
}

const error = (code: string, message: string): BoxProblem => ({ code, severity: "error", message });
const warning = (code: string, message: string): BoxProblem => ({ code, severity: "warning", message });

export const isError = ({ severity }: Pick<BoxProblem, "severity">) => severity === "error";

export function checkBox(box: ShipmentBox): BoxProblem[] {
  const units = boxUnits(box);
  if (units === 0) return [error("box_empty", "Empty: put units in it or remove it")];

  const overfull = Object.entries(box.contents)
    .filter(([, held]) => held > MAX_UNITS_PER_BOX)
    .map(([sku, held]) =>
      error(
        "box_units",
        `${sku}: ${formatInteger(held)} units is over ${formatInteger(MAX_UNITS_PER_BOX)}, the most one product can have in a box`,
      ),
    );
  const missing = MEASURES.filter((measure) => (toNumberOrNull(box[measure]) ?? 0) <= 0);
  if (missing.length > 0) return [...overfull, error("box_measurements", `Enter its ${missing.join(", ")}`)];
  return [...overfull, ...checkSides(box, units === 1), ...checkWeight(box, units === 1)];
}

function checkSides(box: ShipmentBox, isSingle: boolean): BoxProblem[] {
  const limit = BOX_LIMITS.side[box.dimension_unit] ?? Infinity;
  if (SIDES.every((side) => Number(box[side]) <= limit)) return [];
  const over = `A side is over ${limit} ${box.dimension_unit.toLowerCase()}`;
  return isSingle
    ? [warning("box_side_single", `${over}: allowed for one oversize unit`)]
    : [error("box_side", `${over}: use a smaller box`)];
}

function checkWeight({ weight, weight_unit: unit }: ShipmentBox, isSingle: boolean): BoxProblem[] {
  const limit = BOX_LIMITS.weight[unit] ?? Infinity;
  if (Number(weight) <= limit) return [];
  const over = `Over ${limit} ${unit.toLowerCase()}`;
  const lift = Number(weight) > (BOX_LIMITS.mechanicalLift[unit] ?? Infinity) ? "Mech lift" : "Team lift";
  return isSingle
    ? [warning("box_weight_single", `${over}: add a “${lift}” label`)]
    : [error("box_weight", `${over}: only a box with one oversize unit may be heavier`)];
}
