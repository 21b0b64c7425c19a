import { sumOf } from "#ui/arithmetic.ts";

const MOST_BARS = 8;

/** The largest categories; where there are too many, the last row sums up the rest. */
export function topCategories(counts: Record<string, number> | null | undefined) {
  const rows = Object.entries(counts ?? {})
    .filter(([, count]) => Number.isFinite(count) && count > 0)
    .map(([name, count]) => ({ name: name || "Uncategorised", count }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name));
  if (rows.length <= MOST_BARS) return rows;
  const rest = rows.splice(MOST_BARS - 1);
  return [...rows, { name: "Other", count: sumOf(rest, ({ count }) => count) }];
}
