import type { Decimal } from "#core/api/records/common.ts";
import { formatCompact, formatInteger, toNumberOrNull } from "#shared/format.ts";

type Figures<Name extends string> = Partial<Record<Name, Decimal | null>>;

/** Formats Amazon's "bought in past month" figure, for example as "300+" or "1.5K+". It's the lower end of a range. */
export function formatBoughtCount(value: unknown): string | null {
  const count = toNumberOrNull(value);
  if (count === null || count <= 0) return null;
  return `${count >= 1000 ? formatCompact(count) : formatInteger(count)}+`;
}

export const roundRoughEstimate = (value: number): number =>
  value < 100 ? Math.round(value) : Number(value.toPrecision(2));

/** If there are fewer rank drops than this in 30 days, use the 90-day figure, because it's more reliable. */
const ENOUGH_DROPS = 5;

function dropCount(value: unknown): number | null {
  const count = toNumberOrNull(value);
  return count !== null && count >= 0 ? count : null;
}

const dropsTitle = (count: number, days: number, aside: string) =>
  `Keepa counted ${formatInteger(count)} sales-rank drops in the last ${days} days${aside}. Each drop is usually at least one sale, so this is a floor.`;

/**
 * Describes a product's monthly sales. Uses Amazon's own figure if there is one, and the number of sales rank drops
 * otherwise.
 */
export function describeMonthlySales(
  row: Figures<"monthly_sold" | "rank_drops_30d" | "rank_drops_90d"> | null | undefined,
): { value: string; detail: string; title: string } | null {
  const bought = formatBoughtCount(row?.monthly_sold);
  if (bought) {
    return {
      value: bought,
      detail: "bought last month",
      title: `Amazon's "bought in past month" figure as Keepa reports it: ${bought} means at least ${bought.slice(0, -1)}.`,
    };
  }

  const thirty = dropCount(row?.rank_drops_30d);
  const ninety = dropCount(row?.rank_drops_90d);
  if (thirty !== null && (thirty >= ENOUGH_DROPS || ninety === null)) {
    return {
      value: `≈${formatInteger(thirty)}`,
      detail: "sales (rank drops, 30 d)",
      title: dropsTitle(thirty, 30, ninety === null ? "" : ` (${formatInteger(ninety)} in 90 days)`),
    };
  }
  if (ninety === null) return null;
  const monthly = ninety / 3;
  const aside = thirty === null ? "" : ` (${formatInteger(thirty)} in the last 30, too few to go on alone)`;
  return {
    value: monthly > 0 && monthly < 1 ? "<1" : `≈${formatInteger(monthly)}`,
    detail: "sales (rank drops, 90 d ÷ 3)",
    title: dropsTitle(ninety, 90, aside),
  };
}

const rangeText = (low: number, high: number) => `${formatInteger(low)}–${formatInteger(high)}`;

/** Describes the service's estimate. If it was derived from the sales rank, only a rough range is shown. */
export function describeSalesEstimate(
  estimate: (Figures<"monthly_units" | "low" | "high"> & { method?: string | null }) | null | undefined,
  monthlyUnits: unknown = estimate?.monthly_units,
): { value: string; detail: string | null; rough: boolean } | null {
  const units = toNumberOrNull(monthlyUnits);
  const low = toNumberOrNull(estimate?.low);
  const high = toNumberOrNull(estimate?.high);

  const least = low ?? (units === null ? null : units * 0.5);
  const most = high ?? (units === null ? null : units * 2);
  if (estimate?.method === "rank_curve" && least !== null && most !== null) {
    const from = roundRoughEstimate(least);
    const to = Math.max(from, roundRoughEstimate(most));
    const value = from === to ? `≈${formatInteger(from)}` : rangeText(from, to);
    return { value, detail: "rough estimate from rank", rough: true };
  }

  const value = formatInteger(units);
  if (value === null) return null;
  return {
    value,
    detail: low !== null && high !== null ? `range ${rangeText(low, high)}` : null,
    rough: false,
  };
}
