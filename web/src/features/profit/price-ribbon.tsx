/*
 * Draws a horizontal bar that shows how a sale price divides into costs, fees and what is left.
 * Raw amounts are first turned into numbers or null, and a price that is missing or not positive
 * ends early with an empty track and a reason. Otherwise one list of parts feeds the bar, the
 * spoken label and the legend, so the three can't disagree. A loss is drawn differently from the
 * other parts: it lies over the costs instead of taking its own place in the row.
 */
import { sumBy } from "#shared/arithmetic.ts";
import { formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { mergeClasses } from "#ui/merge-classes.ts";

/** The color of each part, for legends that match the bar. */
export const PRICE_RIBBON_DOTS = {
  cost: "bg-chart-1",
  fees: "bg-chart-2",
  other: "bg-chart-5",
  profit: "bg-positive",
  loss: "bg-negative",
};

interface PriceRibbonProps {
  price: unknown;
  cost?: unknown;
  fees?: unknown;
  other?: unknown;
  /** The default is the price minus all costs. */
  profit?: unknown;
  /**
   * Makes the bar thinner and hides the legend and the unknown reason, even if `showLegend` is
   * true.
   */
  compact?: boolean;
  showLegend?: boolean;
  unknownReason?: string;
  costLabel?: string;
  currency?: string;
  className?: string;
}

/** A bar that splits the sale price into costs and profit. */
export function PriceRibbon({
  price: rawPrice,
  cost,
  fees,
  other,
  profit: rawProfit,
  compact = false,
  showLegend = true,
  unknownReason = "Needs a sale price",
  costLabel = "Your cost",
  currency,
  className,
}: PriceRibbonProps) {
  // Both the empty and the filled bar use this. `relative` is needed because the loss overlay is
  // positioned against the track.
  const trackClass = mergeClasses(
    "relative flex overflow-hidden rounded-pill bg-track",
    compact ? "h-1.5" : "h-2.5",
  );
  const price = toNumberOrNull(rawPrice);
  // Stopping at zero also keeps the divisor in `getWidth` above 0.
  if (price === null || price <= 0) {
    return (
      <div className={className}>
        <div aria-hidden="true" className={trackClass} />
        {!compact && <p className="mt-1.5 text-ink-3 text-label">{unknownReason}</p>}
      </div>
    );
  }

  // An unknown amount stays null here, so it counts as 0 in the sum but gets no part of its own.
  const costParts = [
    { part: "cost", label: costLabel, amount: toNumberOrNull(cost) },
    { part: "fees", label: "Amazon fees", amount: toNumberOrNull(fees) },
    { part: "other", label: "Other costs", amount: toNumberOrNull(other) },
  ] as const;
  const costs = sumBy(costParts, ({ amount }) => amount ?? 0);
  const profit = toNumberOrNull(rawProfit) ?? price - costs;
  // The scale is the larger of price and costs, so the costs still fit if they exceed the price.
  // With a price of 24 and a cost of 30, the cost fills 100% and the price sits at 80%.
  const getWidth = (amount: number) => `${Math.max(0, (amount / Math.max(price, costs)) * 100)}%`;
  // Null amounts are dropped, but a 0 stays in the legend and label without a segment in the bar.
  // A loss is stored as a positive amount: a profit of -6 becomes a loss of 6.
  const parts = [
    ...costParts.flatMap(({ amount, ...part }) => (amount === null ? [] : { ...part, amount })),
    profit < 0
      ? ({ part: "loss", label: "Loss", amount: -profit } as const)
      : ({ part: "profit", label: "Profit", amount: profit } as const),
  ];
  const partDescriptions = parts.map(({ part, label, amount }) =>
    [part === "profit" || part === "loss" ? part : label, formatCurrency(amount, currency)].join(" "),
  );

  return (
    <figure
      aria-label={[`Sale price ${formatCurrency(price, currency)}`, ...partDescriptions].join(", ")}
      className={mergeClasses("min-w-0", className)}
    >
      <div aria-hidden="true" className={trackClass}>
        {parts.map(
          ({ part, amount }) =>
            part !== "loss" &&
            amount !== 0 && (
              <span
                key={part}
                data-part={part}
                className={`${PRICE_RIBBON_DOTS[part]} transition-[width] duration-300 not-first:border-panel not-first:border-l`}
                style={{ width: getWidth(amount) }}
              />
            ),
        )}
        {profit < 0 && (
          <span
            data-part="loss"
            title="Sale price"
            className="absolute inset-y-0 right-0 border-ink border-l-2 bg-negative/70"
            style={{ left: getWidth(price) }}
          />
        )}
      </div>
      {!compact && showLegend && (
        <ul className="mt-2 flex flex-wrap gap-x-4 gap-y-1 text-label">
          {parts.map(({ part, label, amount }) => (
            <li key={part} className="flex items-center gap-1.5 text-ink-2">
              <span aria-hidden="true" className={`size-2 rounded-pill ${PRICE_RIBBON_DOTS[part]}`} />
              {label}
              <span className="font-medium text-ink">{formatCurrency(amount, currency)}</span>
            </li>
          ))}
        </ul>
      )}
    </figure>
  );
}
