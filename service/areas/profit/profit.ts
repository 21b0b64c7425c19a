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

type Amount = Decimal | null;

const ZERO = new Decimal(0);
const HIGHEST_PRICE = 1_000_000;

export const decimalOf = (value: Decimal.Value | null | undefined): Amount =>
  value === null || value === undefined ? null : value === "0" ? ZERO : new Decimal(value);

/** Returns a percentage with more decimals than the page shows, so that only the page rounds it. */
const inPercent = (share: Amount): string | null => share?.toDecimalPlaces(4).toFixed() ?? null;

export const inCents = (amount: Amount): string | null => amount?.toDecimalPlaces(2).toFixed(2) ?? null;

/** Rounds down, because the rounded amount must still meet the targets. */
const downToCents = (amount: Decimal) => amount.toDecimalPlaces(2, Decimal.ROUND_FLOOR);

const percentOf = (amount: Amount, percent: Decimal.Value): Amount =>
  Number(percent) === 0 ? ZERO : (amount?.mul(percent).div(100) ?? null);

/** Returns null if an amount is unknown. Skips zeros, because there are many and decimal additions are slow. */
const sum = (amounts: Amount[]): Amount =>
  amounts
    .filter((amount) => !amount?.isZero())
    .reduce((total, amount) => total && amount && total.add(amount), ZERO as Amount);

/**
 * The fees in `inputs` may only apply to its `sale_price`. In that case, `schedule` provides the fees at other prices,
 * which are needed to find the break-even price.
 */
export function calculateProfit(
  inputs: CalculatorInputs,
  targets: BuyingTargets,
  schedule?: Partial<CalculatorInputs>,
): ProfitResult {
  const price = decimalOf(inputs.sale_price);
  const cost = decimalOf(inputs.acquisition_cost);
  const unit = unitAt(inputs, price, cost);
  const free = unitAt(inputs, price, ZERO);
  const { missing, warnings } = gaps(inputs, unit);
  return {
    ...mainFigures(inputs, targets, unit),
    revenue: inCents(price),
    amazon_fees_total: inCents(unit.amazonFees),
    landed_cost: inCents(unit.landedCost),
    landed_cost_excl_acquisition: inCents((unit.landedCost ?? free.landedCost)?.sub(cost ?? 0) ?? null),
    other_costs_total: inCents(unit.otherCosts),
    total_costs: inCents(unit.costs),
    breakeven_sale_price: inCents(breakEvenPrice({ ...inputs, ...schedule }, cost)),
    breakeven_acquisition_cost: inCents(free.profit && downToCents(free.profit.div(perDollarOfCost(inputs)))),
    target_checks: targetChecks(unit, targets),
    missing_inputs: missing,
    warnings,
    is_complete: unit.profit !== null,
  };
}

/** Returns the figures for lists. The break-even price isn't included, because it takes five times as long. */
export const mainFigures = (inputs: CalculatorInputs, targets: BuyingTargets, unit = exactUnit(inputs)) => ({
  lines: unit.lines.flatMap(shownLine),
  net_profit: inCents(unit.profit),
  roi_pct: inPercent(unit.roi),
  margin_pct: inPercent(unit.margin),
  ...maxCost(inputs, targets, unit.price),
});

type Unit = ReturnType<typeof unitAt>;

/** Returns unrounded figures, for further calculations. */
export const exactUnit = (inputs: CalculatorInputs): Unit =>
  unitAt(inputs, decimalOf(inputs.sale_price), decimalOf(inputs.acquisition_cost));

function unitAt(inputs: CalculatorInputs, price: Amount, cost: Amount) {
  const lines = linesOf(inputs, price, cost);
  const totalOf = (group: Line["group"]) =>
    sum(lines.filter((line) => line.group === group).map(({ amount }) => amount));
  const landedCost = totalOf("landed_cost");
  const costs = sum(lines.map(({ amount }) => amount));
  const profit = price && costs && price.sub(costs);
  const shareOf = (whole: Amount) => (profit && whole && !whole.isZero() ? profit.div(whole).mul(100) : null);
  return {
    price,
    lines,
    landedCost,
    amazonFees: totalOf("amazon_fee"),
    otherCosts: totalOf("other"),
    costs,
    profit,
    roi: shareOf(inputs.roi_basis === "landed_cost" ? landedCost : cost),
    margin: shareOf(price),
  };
}

interface Line {
  group: NonNullable<ProfitLine["group"]>;
  key: string;
  label: string;
  amount: Amount;
}

function linesOf(inputs: CalculatorInputs, price: Amount, cost: Amount): Line[] {
  const line = (group: Line["group"], key: string, label: string, amount: Amount | string): Line => ({
    group,
    key,
    label,
    amount: typeof amount === "string" ? decimalOf(amount) : amount,
  });
  return [
    line("amazon_fee", "referral_fee", "Referral fee", referralFee(inputs.referral_fee, price)),
    line("amazon_fee", "fulfillment_fee", "Fulfillment fee", fulfillmentFee(inputs, price)),
    line("amazon_fee", "variable_closing_fee", "Variable closing fee", inputs.variable_closing_fee),
    line("amazon_fee", "other_amazon_fees", "Other Amazon fees", inputs.other_amazon_fees),
    line("amazon_fee", "inbound_placement_fee", "Inbound placement fee", inputs.inbound_placement_fee),
    line("amazon_fee", "storage_fee", "Storage fee", inputs.storage_fee),
    line("landed_cost", "acquisition_cost", "Cost price", cost),
    line("landed_cost", "acquisition_tax", "Sales tax", percentOf(cost, inputs.acquisition_tax_pct)),
    line("landed_cost", "supplier_shipping", "Supplier shipping", inputs.supplier_shipping),
    line("landed_cost", "inbound_shipping", "Shipping to Amazon", inputs.inbound_shipping),
    line("landed_cost", "prep_cost", "Prep & labeling", inputs.prep_cost),
    line("other", "advertising", "Advertising", percentOf(price, inputs.advertising_pct)),
    line("other", "advertising_per_unit", "Advertising per unit", inputs.advertising_per_unit),
    line("other", "returns_allowance", "Returns allowance", percentOf(price, inputs.returns_allowance_pct)),
    line("other", "overhead", "Misc fee per unit", inputs.overhead_per_unit),
    line("other", "misc_fee_pct", "Misc fee", percentOf(cost, inputs.misc_fee_pct_of_cost)),
    ...inputs.custom_costs.map(({ label, amount, kind }, index) =>
      line("other", `custom_${index + 1}`, label, kind === "per_unit" ? amount : percentOf(price, amount)),
    ),
  ];
}

const ALWAYS_SHOWN = ["referral_fee", "fulfillment_fee", "acquisition_cost"];

/** Leaves out unknown amounts. Zeros are only shown for the main costs. */
function shownLine({ amount, ...line }: Line): ProfitLine[] {
  if (!amount || (amount.isZero() && !ALWAYS_SHOWN.includes(line.key))) return [];
  const shown = inCents(amount)!;
  return [{ ...line, amount: shown, ...(!amount.eq(shown) && { exact: amount.toString() }) }];
}

interface Step {
  up_to: string | null;
}

/** Returns the first step that includes the price. */
const stepFor = <T extends Step>(steps: T[], price: Decimal): T | undefined =>
  steps.find(({ up_to }) => up_to === null || price.lte(up_to));

function referralFee(fee: ReferralFeeInput | null, price: Amount): Amount {
  if (fee?.mode === "amount") return new Decimal(fee.amount);
  const tier = fee && price && stepFor(fee.tiers, price);
  if (!tier) return null;
  if (fee.tier_basis !== "marginal") return Decimal.max(fee.min_fee, percentOf(price, tier.rate_pct)!);

  let total = ZERO;
  let from = ZERO;
  for (const { up_to, rate_pct } of fee.tiers.slice(0, fee.tiers.indexOf(tier) + 1)) {
    const to = up_to === null ? price : Decimal.min(price, up_to);
    total = total.add(percentOf(to.sub(from), rate_pct)!);
    from = to;
  }
  return Decimal.max(fee.min_fee, total);
}

const fulfillmentFee = (inputs: CalculatorInputs, price: Amount): Amount =>
  decimalOf(inputs.fulfillment_fee ?? (price && stepFor(inputs.fulfillment_bands, price)?.fee));

/** Returns the missing inputs that the profit depends on. This includes fees whose steps end below the sale price. */
function gaps(inputs: CalculatorInputs, { price, lines }: Unit) {
  const isKnown = (key: string) => lines.some((line) => line.key === key && line.amount);
  const fees = [
    { key: "referral_fee", entered: inputs.referral_fee !== null, steps: "referral tier" },
    {
      key: "fulfillment_fee",
      entered: inputs.fulfillment_fee !== null || inputs.fulfillment_bands.length > 0,
      steps: "fulfillment price band",
    },
  ];
  const outside = fees.filter(({ key, entered }) => price && entered && !isKnown(key));
  const missing = [
    ...(price ? [] : ["sale_price"]),
    ...fees.filter((fee) => !fee.entered || outside.includes(fee)).map(({ key }) => key),
    ...(isKnown("acquisition_cost") ? [] : ["acquisition_cost"]),
  ];
  return {
    missing,
    warnings: outside.map(({ steps }) => `No ${steps} covers a sale price of $${inCents(price)}.`),
  };
}

function targetChecks({ profit, roi, margin }: Unit, targets: BuyingTargets) {
  const actuals = { min_profit: profit, min_roi_pct: roi, min_margin_pct: margin };
  return Object.entries(actuals).flatMap(([target, actual]) => {
    const required = targets[target as keyof BuyingTargets] ?? null;
    return required === null
      ? []
      : [
          {
            target,
            met: actual?.gte(required) ?? null,
            required,
            // Round here, because lists of targets show this value unchanged.
            actual: target === "min_profit" ? inCents(actual) : actual && downToCents(actual).toString(),
          },
        ];
  });
}

/** How much each dollar of the purchase cost reduces the profit, including its tax and fees. */
const perDollarOfCost = (inputs: CalculatorInputs) =>
  new Decimal(inputs.acquisition_tax_pct).add(inputs.misc_fee_pct_of_cost).div(100).add(1);

type MaxCost = Pick<
  ProfitResult,
  | "max_cost"
  | "max_cost_binding_constraint"
  | "max_cost_unknown_reason"
  | "max_cost_roi_pct"
  | "max_cost_meets_targets"
>;

/** Returns the highest cost that meets the minimum profit and ROI, and whether it also meets the minimum margin. */
function maxCost(inputs: CalculatorInputs, targets: BuyingTargets, price: Amount): MaxCost {
  const minProfit = decimalOf(targets.min_profit);
  const minRoi = decimalOf(targets.min_roi_pct);
  if (!minProfit && !minRoi) return noMaxCost("no_targets");
  if (!price) return noMaxCost("needs_price");
  const free = unitAt(inputs, price, ZERO);
  if (!free.profit || !free.landedCost) return noMaxCost("needs_fees");

  const perDollar = perDollarOfCost(inputs);
  let constraint: BindingConstraint = minProfit ? "min_profit" : "break_even";
  let highest = free.profit.sub(minProfit ?? 0).div(perDollar);
  if (minRoi) {
    const onLanded = inputs.roi_basis === "landed_cost";
    const basisPerDollar = onLanded ? new Decimal(inputs.acquisition_tax_pct).div(100).add(1) : 1;
    const byRoi = free.profit
      .sub(onLanded ? free.landedCost.mul(minRoi).div(100) : 0)
      .div(minRoi.mul(basisPerDollar).div(100).add(perDollar));
    if (byRoi.lt(highest)) [constraint, highest] = ["min_roi_pct", byRoi];
  }
  if (highest.isNegative()) return noMaxCost("infeasible", constraint);

  const cost = downToCents(highest);
  const unit = unitAt(inputs, price, cost);
  return {
    max_cost: inCents(cost),
    max_cost_binding_constraint: constraint,
    max_cost_unknown_reason: null,
    max_cost_roi_pct: inPercent(unit.roi),
    max_cost_meets_targets: targetChecks(unit, targets).every(({ met }) => met !== false),
  };
}

const noMaxCost = (reason: string, constraint: BindingConstraint = "insufficient_inputs"): MaxCost => ({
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
function breakEvenPrice(inputs: CalculatorInputs, cost: Amount): Amount {
  if (!cost) return null;
  const priceOf = (count: number) => new Decimal(count).div(100);
  const losesNothing = (count: number) => unitAt(inputs, priceOf(count), cost).profit?.gte(0) ?? false;
  const tiers: Step[] = inputs.referral_fee?.mode === "schedule" ? inputs.referral_fee.tiers : [];
  const steps = [...tiers, ...inputs.fulfillment_bands]
    .flatMap(({ up_to }) => (up_to === null ? [] : new Decimal(up_to).mul(100).floor().toNumber()))
    .sort((a, b) => a - b);

  let below = -1;
  for (const end of [...steps, HIGHEST_PRICE * 100]) {
    if (end > below && losesNothing(end)) {
      let above = end;
      while (above - below > 1) {
        const middle = Math.floor((below + above) / 2);
        if (losesNothing(middle)) above = middle;
        else below = middle;
      }
      return priceOf(above);
    }
    below = Math.max(below, end);
  }
  return null;
}
