import type { SavedItemInput } from "#core/api/records/sourcing.ts";

const SOURCE = "keepa_research";

export const keepaSavedEntity = (asin: string, title?: string | null): SavedItemInput => ({
  entity_type: "asin",
  entity_key: asin,
  label: title || asin,
  data: { source: SOURCE },
  shared: false,
});

/** The same products are saved as the same item, no matter in which order they were picked. */
export function keepaComparisonEntity(selectedAsins: readonly string[]): SavedItemInput {
  const asins = selectedAsins.map((asin) => asin.toUpperCase()).sort();
  return {
    entity_type: "comparison",
    entity_key: asins.join(","),
    label: `Comparison: ${asins.join(", ")}`,
    data: { asins, source: SOURCE },
    shared: false,
  };
}
