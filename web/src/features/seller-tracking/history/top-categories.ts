import { sumBy } from "#shared/arithmetic.ts";

const MAX_BARS = 8;

/** Returns the largest categories. If there are too many, the last row combines the rest. */
export function topCategories(counts: Record<string, unknown>) {
  const rows = Object.entries(counts)
    .flatMap(([name, count]) =>
      typeof count === "number" && count > 0 ? { name: name || "Uncategorised", count } : [],
    )
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name));
  if (rows.length <= MAX_BARS) return rows;
  const smallestRows = rows.splice(MAX_BARS - 1);
  return [...rows, { name: "Other", count: sumBy(smallestRows, ({ count }) => count) }];
}
