/**
 * Holds the texts that the finder shows for each mode. `satisfies` makes the compiler require an
 * entry per mode but keeps each entry's own shape, so code can't read `empty` or `example` from
 * `deals`, which has neither.
 */
export type FinderMode = "finder" | "best" | "deals";

export const FINDER_MODES = {
  finder: {
    label: "Filters",
    description: "Search Amazon's whole catalog by price, demand and competition.",
    empty:
      "Set a filter or start from a preset. Results show current prices, 90-day averages, demand and competition.",
    example: "Example: Buy Box $25 to $100, bought 300+ a month, at most 5 FBA sellers, Amazon not selling.",
  },
  best: {
    label: "Best sellers",
    description: "Browse Amazon's best-seller list for a category.",
    empty:
      "Type a category name. Matching categories appear as you type; pick one and its best sellers load.",
    example: "Example: Kitchen, Pet Supplies, Office Products.",
  },
  deals: { label: "Price drops", description: "See products whose price dropped recently." },
} satisfies Record<FinderMode, object>;
