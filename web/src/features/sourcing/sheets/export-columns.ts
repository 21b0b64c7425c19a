/** The columns that can be sent to a sheet, by key, in their default order. */
const SHEETS_EXPORT_COLUMNS = new Map(
  Object.entries({
    image: "Product image (in the cell)",
    asin: "ASIN",
    amazon_link: "Amazon link",
    title: "Title",
    brand: "Brand",
    upc: "UPC",
    supplier_name: "Supplier",
    supplier_url: "Supplier URL",
    supplier_link: "Supplier link",
    supplier_sku: "Supplier SKU",
    pack_quantity: "Pack quantity",
    acquisition_cost: "Cost per unit",
    sale_price: "Sale price",
    profit: "Profit",
    roi_pct: "ROI",
    margin_pct: "Margin",
    max_cost: "Max cost",
    est_monthly_sales: "Est. monthly sales",
    eligibility: "Eligibility",
    risk_flags: "Risk flags",
    match_confidence: "Match confidence",
    opportunity_score: "Opportunity score",
    status: "Stage",
    tags: "Tags",
    notes: "Notes",
    data_source: "Data source",
    fee_source: "Fee source",
    discovered_at: "Discovered",
    refreshed_at: "Refreshed",
    image_url: "Image URL",
    category: "Category",
    bsr: "BSR",
    fulfillment: "Fulfillment",
  }),
);

export const ALL_COLUMNS = [...SHEETS_EXPORT_COLUMNS.keys()];

export const getColumnName = (key: string) => SHEETS_EXPORT_COLUMNS.get(key) ?? key;

/** If `keys` is null, every column is sent. */
export const formatColumnCount = (keys: readonly string[] | null) =>
  keys
    ? `${keys.length} of ${ALL_COLUMNS.length} columns`
    : `Every column (${ALL_COLUMNS.length}), in the default order.`;

const MAX_NAMED_COLUMNS = 6;

export function describeColumns(keys: readonly string[] | null): string {
  if (!keys) return formatColumnCount(keys);
  const remainderText = keys.length > MAX_NAMED_COLUMNS ? `, +${keys.length - MAX_NAMED_COLUMNS} more` : "";
  return `${formatColumnCount(keys)}: ${keys.slice(0, MAX_NAMED_COLUMNS).map(getColumnName).join(", ")}${remainderText}`;
}

/** Converts a spreadsheet column's letters to its index: "A" is 0, "Z" is 25, "AA" is 26. */
const toColumnIndex = (letters: string) =>
  [...letters.toUpperCase()].reduce((index, letter) => index * 26 + letter.charCodeAt(0) - 64, 0) - 1;
const toColumnLetters = (index: number): string =>
  (index < 26 ? "" : toColumnLetters(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26));

/** Formulas refer to columns by letter. This updates the letters when the columns change, as a spreadsheet does. */
export function updateColumnLetters(
  formula: string,
  previousKeys: readonly string[],
  newKeys: readonly string[],
): string {
  function updateReference(_match: string, letters: string, row: string): string {
    const previousIndex = toColumnIndex(letters);
    const key = previousKeys[previousIndex];
    // Letters after the last column refer to the formula columns.
    const index = key ? newKeys.indexOf(key) : previousIndex + newKeys.length - previousKeys.length;
    return index < 0 ? "#REF!" : toColumnLetters(index) + row;
  }
  return formula.replace(/([A-Z]{1,2})(\$?\{row\})/gi, updateReference);
}
