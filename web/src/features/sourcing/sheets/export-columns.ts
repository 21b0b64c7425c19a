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

export const EVERY_COLUMN = [...SHEETS_EXPORT_COLUMNS.keys()];

export const columnName = (key: string) => SHEETS_EXPORT_COLUMNS.get(key) ?? key;

/** If `keys` is null, every column is sent. */
export const columnCount = (keys: readonly string[] | null) =>
  keys
    ? `${keys.length} of ${EVERY_COLUMN.length} columns`
    : `Every column (${EVERY_COLUMN.length}), in the default order.`;

const NAMED = 6;

export function columnsSummary(keys: readonly string[] | null): string {
  if (!keys) return columnCount(keys);
  const more = keys.length > NAMED ? `, +${keys.length - NAMED} more` : "";
  return `${columnCount(keys)}: ${keys.slice(0, NAMED).map(columnName).join(", ")}${more}`;
}

const placeOf = (letters: string) =>
  [...letters.toUpperCase()].reduce((place, letter) => place * 26 + letter.charCodeAt(0) - 64, 0) - 1;
const lettersOf = (place: number): string =>
  (place < 26 ? "" : lettersOf(Math.floor(place / 26) - 1)) + String.fromCharCode(65 + (place % 26));

/** Formulas refer to columns by letter. This updates the letters when the columns change, as a spreadsheet does. */
export const followColumns = (formula: string, before: readonly string[], after: readonly string[]) =>
  formula.replace(/([A-Z]{1,2})(\$?\{row\})/gi, (_, letters: string, row: string) => {
    const key = before[placeOf(letters)];
    // Letters after the last column refer to the formula columns.
    const place = key ? after.indexOf(key) : placeOf(letters) + after.length - before.length;
    return place < 0 ? "#REF!" : lettersOf(place) + row;
  });
