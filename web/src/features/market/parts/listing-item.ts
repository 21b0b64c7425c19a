/** Returns the data for saving a listing to a folder. */
export const toSavedListing = ({ asin, title }: { asin: string; title: string | null }) =>
  ({
    entity_type: "asin",
    entity_key: asin,
    label: title || asin,
    data: { source: "amazon_research" },
    shared: false,
  }) as const;
