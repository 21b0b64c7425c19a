/** Calculates the profit and the Max cost of one unit, in exact decimals. Unknown amounts are null. */
import { Decimal } from "decimal.js";
import type {
  BindingConstraint,
  BuyingTargets,
  CalculatorInputs,
  ProfitLine,
  ProfitResult,
  ReferralFeeInput,
} from "#core/api/records/profit.ts";

/**
 * Null means unknown, which isn't the same as zero. Decimals are objects, so a zero is truthy, and
 * checks such as `price && costs` only stop at null.
 */
type Amount = Decimal | null;

const ZERO = new Decimal(0);
const MAX_PRICE = 1_000_000;

/**
 * `new Decimal` throws on text that isn't a number, so the inputs must be valid before they get
 * here.
 */
export function toDecimal(value: Decimal.Value | null | undefined): Amount {
  if (value === null || value === undefined) return null;
  return value === "0" ? ZERO : new Decimal(value);
}

/** Returns a percentage with more decimals than the page shows, so that only the page rounds it. */
const toPercentText = (share: Amount): string | null => share?.toDecimalPlaces(4).toFixed() ?? null;

export const toMoneyText = (amount: Amount): string | null => amount?.toDecimalPlaces(2).toFixed(2) ?? null;

/** Rounds down, because the rounded amount must still meet the targets. */
const roundDownToCents = (amount: Decimal) => amount.toDecimalPlaces(2, Decimal.ROUND_FLOOR);

/**
 * A rate of zero gives zero even for an unknown amount. Otherwise, a missing purchase cost would
 * make the other costs unknown through a misc fee of 0%.
 */
const calculatePercentage = (amount: Amount, percent: Decimal.Value): Amount =>
  Number(percent) === 0 ? ZERO : (amount?.mul(percent).div(100) ?? null);

/** Returns null if an amount is unknown. Skips zeros, because there are many and decimal additions are slow. */
function sumAmounts(amounts: Amount[]): Amount {
  let total = ZERO;
  for (const amount of amounts) {
    // One unknown amount makes the whole sum unknown, so that a partial sum can't pass for a
    // total.
    if (!amount) return null;
    if (!amount.isZero()) total = total.add(amount);
  }
  return total;
}

/**
 * The fees in `inputs` may only apply to its `sale_price`. In that case, `schedule` provides the fees at other prices,
 * which are needed to find the break-even price.
 */
export function calculateProfit(
  inputs: CalculatorInputs,
  targets: BuyingTargets,
  schedule?: Partial<CalculatorInputs>,
): ProfitResult {
  const price = toDecimal(inputs.sale_price);
  const cost = toDecimal(inputs.acquisition_cost);
  const unit = calculateUnit(inputs, price, cost);
  // With a purchase cost of zero, its tax and misc fee vanish too, and the profit is what's left
  // to spend on the purchase. If that is 15.85 and the tax is 5%, the break-even cost is 15.85 /
  // 1.05, rounded down to 15.09.
  const unitWithoutCost = calculateUnit(inputs, price, ZERO);
  const { missing, warnings } = findMissingInputs(inputs, unit);
  return {
    ...calculateMainFigures(inputs, targets, unit),
    revenue: toMoneyText(price),
    amazon_fees_total: toMoneyText(unit.amazonFees),
    landed_cost: toMoneyText(unit.landedCost),
    landed_cost_excl_acquisition: toMoneyText(
      (unit.landedCost ?? unitWithoutCost.landedCost)?.sub(cost ?? 0) ?? null,
    ),
    other_costs_total: toMoneyText(unit.otherCosts),
    total_costs: toMoneyText(unit.costs),
    breakeven_sale_price: toMoneyText(findBreakEvenPrice({ ...inputs, ...schedule }, cost)),
    breakeven_acquisition_cost: toMoneyText(
      unitWithoutCost.profit && roundDownToCents(unitWithoutCost.profit.div(getCostMultiplier(inputs))),
    ),
    target_checks: checkTargets(unit, targets),
    missing_inputs: missing,
    warnings,
    is_complete: unit.profit !== null,
  };
}

/** Returns the figures for lists. The break-even price isn't included, because it takes five times as long. */
export const calculateMainFigures = (
  inputs: CalculatorInputs,
  targets: BuyingTargets,
  unit = calculateExactUnit(inputs),
) => ({
  lines: unit.lines.flatMap(toProfitLines),
  net_profit: toMoneyText(unit.profit),
  roi_pct: toPercentText(unit.roi),
  margin_pct: toPercentText(unit.margin),
  ...calculateMaxCost(inputs, targets, unit.price),
});

type Unit = ReturnType<typeof calculateUnit>;

/** Returns unrounded figures, for further calculations. */
export const calculateExactUnit = (inputs: CalculatorInputs): Unit =>
  calculateUnit(inputs, toDecimal(inputs.sale_price), toDecimal(inputs.acquisition_cost));

function calculateUnit(inputs: CalculatorInputs, price: Amount, cost: Amount) {
  const lines = buildLines(inputs, price, cost);
  // Each group is summed by itself, so an unknown purchase cost hides the landed cost but not the
  // Amazon fees.
  const getTotal = (group: Line["group"]) =>
    sumAmounts(lines.filter((line) => line.group === group).map(({ amount }) => amount));
  const landedCost = getTotal("landed_cost");
  const costs = sumAmounts(lines.map(({ amount }) => amount));
  const profit = price && costs && price.sub(costs);
  // A percentage of zero stays unknown instead of dividing by zero, so a free item has no ROI on
  // its purchase cost.
  const getProfitPercentage = (whole: Amount) =>
    profit && whole && !whole.isZero() ? profit.div(whole).mul(100) : null;
  return {
    price,
    lines,
    landedCost,
    amazonFees: getTotal("amazon_fee"),
    otherCosts: getTotal("other"),
    costs,
    profit,
    roi: getProfitPercentage(inputs.roi_basis === "landed_cost" ? landedCost : cost),
    margin: getProfitPercentage(price),
  };
}

interface Line {
  group: NonNullable<ProfitLine["group"]>;
  key: string;
  label: string;
  amount: Amount;
}

function buildLines(inputs: CalculatorInputs, price: Amount, cost: Amount): Line[] {
  const createLine = (group: Line["group"], key: string, label: string, amount: Amount | string): Line => ({
    group,
    key,
    label,
    amount: typeof amount === "string" ? toDecimal(amount) : amount,
  });
  // A cost only counts if it has a line here, because the totals and the profit are sums of these
  // lines. `findMissingInputs` and `ALWAYS_SHOWN_LINES` refer to lines by key, so a renamed key
  // must change there too. Percentages use the `price` and `cost` parameters, not the ones in
  // `inputs`, which lets the Max cost and the break-even search try other values.
  return [
    createLine(
      "amazon_fee",
      "referral_fee",
      "Referral fee",
      calculateReferralFee(inputs.referral_fee, price),
    ),
    createLine("amazon_fee", "fulfillment_fee", "Fulfillment fee", calculateFulfillmentFee(inputs, price)),
    createLine("amazon_fee", "variable_closing_fee", "Variable closing fee", inputs.variable_closing_fee),
    createLine("amazon_fee", "other_amazon_fees", "Other Amazon fees", inputs.other_amazon_fees),
    createLine("amazon_fee", "inbound_placement_fee", "Inbound placement fee", inputs.inbound_placement_fee),
    createLine("amazon_fee", "storage_fee", "Storage fee", inputs.storage_fee),
    createLine("landed_cost", "acquisition_cost", "Cost price", cost),
    createLine(
      "landed_cost",
      "acquisition_tax",
      "Sales tax",
      calculatePercentage(cost, inputs.acquisition_tax_pct),
    ),
    createLine("landed_cost", "supplier_shipping", "Supplier shipping", inputs.supplier_shipping),
    createLine("landed_cost", "inbound_shipping", "Shipping to Amazon", inputs.inbound_shipping),
    createLine("landed_cost", "prep_cost", "Prep & labeling", inputs.prep_cost),
    createLine("other", "advertising", "Advertising", calculatePercentage(price, inputs.advertising_pct)),
    createLine("other", "advertising_per_unit", "Advertising per unit", inputs.advertising_per_unit),
    createLine(
      "other",
      "returns_allowance",
      "Returns allowance",
      calculatePercentage(price, inputs.returns_allowance_pct),
    ),
    createLine("other", "overhead", "Misc fee per unit", inputs.overhead_per_unit),
    createLine("other", "misc_fee_pct", "Misc fee", calculatePercentage(cost, inputs.misc_fee_pct_of_cost)),
    ...inputs.custom_costs.map(({ label, amount, kind }, index) =>
      createLine(
        "other",
        `custom_${index + 1}`,
        label,
        kind === "per_unit" ? amount : calculatePercentage(price, amount),
      ),
    ),
  ];
}

const ALWAYS_SHOWN_LINES = ["referral_fee", "fulfillment_fee", "acquisition_cost"];

/** Leaves out unknown amounts. Zeros are only shown for the main costs. */
function toProfitLines({ amount, ...line }: Line): ProfitLine[] {
  if (!amount || (amount.isZero() && !ALWAYS_SHOWN_LINES.includes(line.key))) return [];
  const roundedAmount = toMoneyText(amount)!;
  // `exact` is only added if rounding changed the amount: 0.8325 is shown as 0.83 and keeps its
  // exact value, while 3.75 needs none.
  return [{ ...line, amount: roundedAmount, ...(!amount.eq(roundedAmount) && { exact: amount.toString() }) }];
}

/**
 * Referral tiers and fulfillment bands share this shape. The limit is part of the step, so a price
 * of 15 is still in a step up to 15, and null means no limit. Steps must be in ascending order,
 * because `findStep` takes the first match.
 */
interface PriceStep {
  up_to: string | null;
}

/** Returns the first step that includes the price. */
const findStep = <T extends PriceStep>(steps: T[], price: Decimal): T | undefined =>
  steps.find(({ up_to }) => up_to === null || price.lte(up_to));

function calculateReferralFee(fee: ReferralFeeInput | null, price: Amount): Amount {
  // A fixed amount is known even without a price, and the minimum fee doesn't apply to it.
  if (fee?.mode === "amount") return new Decimal(fee.amount);
  const tier = fee && price && findStep(fee.tiers, price);
  if (!tier) return null;
  if (fee.tier_basis !== "marginal")
    return Decimal.max(fee.min_fee, calculatePercentage(price, tier.rate_pct)!);

  // On the marginal basis, each tier charges only the part of the price between the previous limit
  // and its own. With 8% up to 15 and 15% above, a price of 20 costs 1.20 + 0.75 = 1.95. The
  // minimum fee is compared with the total, not with each part.
  let total = ZERO;
  let from = ZERO;
  for (const { up_to, rate_pct } of fee.tiers.slice(0, fee.tiers.indexOf(tier) + 1)) {
    const to = up_to === null ? price : Decimal.min(price, up_to);
    total = total.add(calculatePercentage(to.sub(from), rate_pct)!);
    from = to;
  }
  return Decimal.max(fee.min_fee, total);
}

/**
 * An entered fee wins over the bands. If no band reaches the price, `toDecimal` turns the
 * undefined fee into null.
 */
const calculateFulfillmentFee = (inputs: CalculatorInputs, price: Amount): Amount =>
  toDecimal(inputs.fulfillment_fee ?? (price && findStep(inputs.fulfillment_bands, price)?.fee));

/** Returns the missing inputs that the profit depends on. This includes fees whose steps end below the sale price. */
function findMissingInputs(inputs: CalculatorInputs, { price, lines }: Unit) {
  const isKnown = (key: string) => lines.some((line) => line.key === key && line.amount);
  // `isEntered` tells a fee that was left out from one whose steps end below the price. Both are
  // missing, but only the second gets a warning.
  const fees = [
    { key: "referral_fee", isEntered: inputs.referral_fee !== null, steps: "referral tier" },
    {
      key: "fulfillment_fee",
      isEntered: inputs.fulfillment_fee !== null || inputs.fulfillment_bands.length > 0,
      steps: "fulfillment price band",
    },
  ];
  const missing: string[] = [];
  const warnings: string[] = [];
  if (!price) missing.push("sale_price");
  for (const { key, isEntered, steps } of fees) {
    const isUncovered = isEntered && price && !isKnown(key);
    if (!isEntered || isUncovered) missing.push(key);
    if (isUncovered) warnings.push(`No ${steps} covers a sale price of $${toMoneyText(price)}.`);
  }
  if (!isKnown("acquisition_cost")) missing.push("acquisition_cost");
  return { missing, warnings };
}

/**
 * Targets that aren't set get no check. The keys of `actuals` must be the same as in
 * `BuyingTargets`, because the cast below hides a mismatch from the type checker.
 */
function checkTargets({ profit, roi, margin }: Unit, targets: BuyingTargets) {
  const actuals = { min_profit: profit, min_roi_pct: roi, min_margin_pct: margin };
  const checks: ProfitResult["target_checks"] = [];
  for (const [target, actual] of Object.entries(actuals)) {
    const required = targets[target as keyof BuyingTargets] ?? null;
    if (required === null) continue;
    // Round here, because lists of targets show this value unchanged.
    const roundedActual =
      target === "min_profit" ? toMoneyText(actual) : actual && roundDownToCents(actual).toString();
    // `met` compares the exact value, so rounding can't change the verdict. It's null if the
    // actual value is unknown.
    checks.push({ target, met: actual?.gte(required) ?? null, required, actual: roundedActual });
  }
  return checks;
}

/** How much each dollar of the purchase cost reduces the profit, including its tax and fees. */
const getCostMultiplier = (inputs: CalculatorInputs) =>
  new Decimal(inputs.acquisition_tax_pct).add(inputs.misc_fee_pct_of_cost).div(100).add(1);

type MaxCost = Pick<
  ProfitResult,
  | "max_cost"
  | "max_cost_binding_constraint"
  | "max_cost_unknown_reason"
  | "max_cost_roi_pct"
  | "max_cost_meets_targets"
>;

/**
 * Returns the cost at which the ROI is exactly the minimum. `profit` and `landedCost` are the amounts without this
 * cost.
 */
function calculateCostForRoi(
  inputs: CalculatorInputs,
  minRoi: Decimal,
  profit: Decimal,
  landedCost: Decimal,
): Decimal {
  const costMultiplier = getCostMultiplier(inputs);
  // This is ROI = (profit − multiplier × cost) / cost, solved for the cost. With a profit of
  // 15.85, a 5% tax and a minimum of 30%, it gives 15.85 / (0.30 + 1.05) = 11.74.
  if (inputs.roi_basis !== "landed_cost") return profit.div(minRoi.div(100).add(costMultiplier));

  // Here the cost also raises the amount that the ROI is measured against, but only with its tax,
  // because the misc fee isn't part of the landed cost. With 0.90 of other landed costs, the
  // example gives (15.85 − 0.27) / (0.315 + 1.05) = 11.41.
  const taxMultiplier = new Decimal(inputs.acquisition_tax_pct).div(100).add(1);
  return profit
    .sub(landedCost.mul(minRoi).div(100))
    .div(minRoi.mul(taxMultiplier).div(100).add(costMultiplier));
}

/** Returns the highest cost that meets the minimum profit and ROI, and whether it also meets the minimum margin. */
function calculateMaxCost(inputs: CalculatorInputs, targets: BuyingTargets, price: Amount): MaxCost {
  const minProfit = toDecimal(targets.min_profit);
  const minRoi = toDecimal(targets.min_roi_pct);
  // A minimum margin alone gives no Max cost, because it only affects `max_cost_meets_targets`.
  if (!minProfit && !minRoi) return createUnknownMaxCost("no_targets");
  if (!price) return createUnknownMaxCost("needs_price");
  const { profit, landedCost } = calculateUnit(inputs, price, ZERO);
  if (!profit || !landedCost) return createUnknownMaxCost("needs_fees");

  // With only an ROI target, the limit starts at break-even. The comparison below is strict, so a
  // minimum ROI of 0% keeps `break_even` as the constraint.
  let constraint: BindingConstraint = minProfit ? "min_profit" : "break_even";
  let highestCost = profit.sub(minProfit ?? 0).div(getCostMultiplier(inputs));
  if (minRoi) {
    const costForRoi = calculateCostForRoi(inputs, minRoi, profit, landedCost);
    if (costForRoi.lt(highestCost)) {
      constraint = "min_roi_pct";
      highestCost = costForRoi;
    }
  }
  // Zero still passes: if 15.85 is left to spend, a minimum profit of 15.85 gives a Max cost of
  // 0.00, and 15.86 is infeasible.
  if (highestCost.isNegative()) return createUnknownMaxCost("infeasible", constraint);

  const cost = roundDownToCents(highestCost);
  // Calculated again with the rounded cost, so that the ROI and the checks belong to the cost
  // that's returned. Unknown checks don't count as missed.
  const unit = calculateUnit(inputs, price, cost);
  return {
    max_cost: toMoneyText(cost),
    max_cost_binding_constraint: constraint,
    max_cost_unknown_reason: null,
    max_cost_roi_pct: toPercentText(unit.roi),
    max_cost_meets_targets: checkTargets(unit, targets).every(({ met }) => met !== false),
  };
}

const createUnknownMaxCost = (
  reason: string,
  constraint: BindingConstraint = "insufficient_inputs",
): MaxCost => ({
  max_cost: null,
  max_cost_binding_constraint: constraint,
  max_cost_unknown_reason: reason,
  max_cost_roi_pct: null,
  max_cost_meets_targets: null,
});

/**
 * Finds the lowest price without a loss. A binary search works between two fee steps, because the profit rises with the
 * price there.
 */
function findBreakEvenPrice(inputs: CalculatorInputs, cost: Amount): Amount {
  if (!cost) return null;
  const toPrice = (cents: number) => new Decimal(cents).div(100);
  // Whole cents keep the search on integers. A price at which a fee is unknown counts as a loss.
  const breaksEven = (cents: number) => calculateUnit(inputs, toPrice(cents), cost).profit?.gte(0) ?? false;
  const tiers: PriceStep[] = inputs.referral_fee?.mode === "schedule" ? inputs.referral_fee.tiers : [];
  // The last whole cent of each step, since the fees can jump just above it. The comparison is
  // needed because the default sort compares numbers as text.
  const steps = [...tiers, ...inputs.fulfillment_bands]
    .map(({ up_to }) => up_to)
    .filter((price) => price !== null)
    .map((price) => new Decimal(price).mul(100).floor().toNumber())
    .sort((a, b) => a - b);

  // The highest price known to make a loss. It starts below zero, so that a price of zero can be
  // found too.
  let below = -1;
  for (const end of [...steps, MAX_PRICE * 100]) {
    // The profit rises within a step, so a loss at its end rules out the whole step. With 8% up to
    // 15 and 15% above, 15.00 leaves 13.80, so a cost of 13.90 has to wait for the next step. The
    // first condition skips a limit that occurs twice.
    if (end > below && breaksEven(end)) {
      let above = end;
      // `above` breaks even throughout and `below` doesn't, so once they're one cent apart,
      // `above` is the lowest price.
      while (above - below > 1) {
        const middle = Math.floor((below + above) / 2);
        if (breaksEven(middle)) above = middle;
        else below = middle;
      }
      return toPrice(above);
    }
    below = Math.max(below, end);
  }
  return null;
}
