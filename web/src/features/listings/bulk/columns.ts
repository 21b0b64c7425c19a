/**
 * Holds the CSV that users download as a starting point and the guide that explains its columns.
 * Both cover the same 18 column names but in a different order, so a new column has to be added to
 * each. Position matters in the CSV: both sample rows need 17 commas, with blanks left in place.
 * The first row is an FBA offer without a SKU or quantity; the second is FBM, with a quantity of 3
 * and a handling time of 2.
 */
export const LISTINGS_BULK_TEMPLATE_CSV = `asin,sku,template,condition,price,fulfillment,quantity,handling_time,cost,supplier,map_price,min_price,max_price,shipping_group,condition_note,product_type,prep_category,prep_types
B0EXAMPLE1,,,new,24.99,FBA,,,9.50,Acme Wholesale,,20.00,34.99,,,,NONE,ITEM_NO_PREP
B0EXAMPLE2,MY-SKU-002,,used_good,18.00,FBM,3,2,,,,,,legacy-template-id,Light shelf wear,,,
`;

const COLUMN_GUIDE: [name: string, needed: string, meaning: string, example: string][] = [
  ["asin", "Yes", "The Amazon product to offer (trimmed and upper-cased)", "B0EXAMPLE1"],
  ["price", "Yes", "Your price, at least 0.01 (rounded to the cent)", "24.99"],
  ["sku", "No", "Your SKU; empty uses the SKU template", "MY-SKU-002"],
  ["template", "No", "Name of the SKU template for this row", "Default"],
  ["condition", "No", "New (default), or e.g. “Used - Good”", "used_good"],
  ["fulfillment", "No", "FBA (default) or FBM", "FBA"],
  ["quantity", "FBM only", "Units you can ship yourself", "3"],
  ["handling_time", "No", "FBM: days before you ship (1–30)", "2"],
  ["cost", "No", "Your unit cost (for the SKU template and profit)", "9.50"],
  ["supplier", "No", "Supplier name (for the SKU template)", "Acme Wholesale"],
  ["map_price", "No", "Minimum advertised price", "20.00"],
  ["min_price", "No", "Lowest price you accept", "20.00"],
  ["max_price", "No", "Highest price you accept", "34.99"],
  ["shipping_group", "No", "FBM: your shipping template", "legacy-template-id"],
  ["condition_note", "No", "Note for a used or collectible item", "Light shelf wear"],
  ["product_type", "No", "Amazon product type (else from the catalog)", "PRODUCT"],
  ["prep_category", "No", "FBA prep category", "NONE"],
  ["prep_types", "No", "FBA prep, separated by ; or |", "ITEM_NO_PREP"],
];

/**
 * Gives the tuple positions names that the guide table can read. All four entries are strings, so
 * swapping two of them in a tuple would mix up the texts without a type error.
 */
export const LISTINGS_BULK_COLUMNS = COLUMN_GUIDE.map(([name, needed, meaning, example]) => ({
  name,
  needed,
  meaning,
  example,
}));
