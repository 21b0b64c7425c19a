/*
 * Checks one box and returns its problems as a list, which is empty if the box passes. The checks
 * run in stages: an empty box ends them at once, and sides and weight are compared with their
 * limits only once every measurement is filled in. A box with exactly one unit gets warnings for
 * excess size or weight, where other boxes get errors.
 */
import { MAX_UNITS_PER_BOX } from "#core/api/limits.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { boxUnits, MEASURES, type ShipmentBox, SIDES } from "./box.ts";

type LimitByUnit = Partial<Record<string, number>>;

/** Amazon's limits for a box. */
const BOX_LIMITS: Record<"side" | "weight" | "mechanicalLift", LimitByUnit> = {
  side: { IN: 25, CM: 63.5 },
  weight: { LB: 50, KG: 22.68 },
  mechanicalLift: { LB: 100, KG: 45.36 },
};

interface BoxProblem {
  code: string;
  severity: "error" | "warning";
  message: string;
}

const createError = (code: string, message: string): BoxProblem => ({ code, severity: "error", message });
const createWarning = (code: string, message: string): BoxProblem => ({ code, severity: "warning", message });

export const isError = ({ severity }: Pick<BoxProblem, "severity">) => severity === "error";

export function checkBox(box: ShipmentBox): BoxProblem[] {
  const units = boxUnits(box);
  if (units === 0) return [createError("box_empty", "Empty: put units in it or remove it")];

  const unitErrors = Object.entries(box.contents)
    .filter(([, count]) => count > MAX_UNITS_PER_BOX)
    .map(([sku, count]) =>
      createError(
        "box_units",
        `${sku}: ${formatInteger(count)} units is over ${formatInteger(MAX_UNITS_PER_BOX)}, the most one product can have in a box`,
      ),
    );
  // Zero and text that isn't a number count as missing too, so "0" and "5lb" are both reported.
  const missingMeasures = MEASURES.filter((measure) => (toNumberOrNull(box[measure]) ?? 0) <= 0);
  if (missingMeasures.length > 0)
    return [...unitErrors, createError("box_measurements", `Enter its ${missingMeasures.join(", ")}`)];
  return [...unitErrors, ...checkSides(box, units === 1), ...checkWeight(box, units === 1)];
}

function checkSides(box: ShipmentBox, isSingleUnit: boolean): BoxProblem[] {
  // A unit that isn't in the table has no limit, so no side can exceed it.
  const limit = BOX_LIMITS.side[box.dimension_unit] ?? Infinity;
  if (SIDES.every((side) => Number(box[side]) <= limit)) return [];
  const problem = `A side is over ${limit} ${box.dimension_unit.toLowerCase()}`;
  return isSingleUnit
    ? [createWarning("box_side_single", `${problem}: allowed for one oversize unit`)]
    : [createError("box_side", `${problem}: use a smaller box`)];
}

function checkWeight({ weight, weight_unit: unit }: ShipmentBox, isSingleUnit: boolean): BoxProblem[] {
  const limit = BOX_LIMITS.weight[unit] ?? Infinity;
  if (Number(weight) <= limit) return [];
  const problem = `Over ${limit} ${unit.toLowerCase()}`;
  // One unit of 46 kg is over 45.36 and gets "Mech lift", while 51 lb is over 50 but not over 100
  // and gets "Team lift".
  const liftLabel =
    Number(weight) > (BOX_LIMITS.mechanicalLift[unit] ?? Infinity) ? "Mech lift" : "Team lift";
  return isSingleUnit
    ? [createWarning("box_weight_single", `${problem}: add a “${liftLabel}” label`)]
    : [createError("box_weight", `${problem}: only a box with one oversize unit may be heavier`)];
}
