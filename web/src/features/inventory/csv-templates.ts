/**
 * Builds the example CSV files that show which columns an import takes, one for buy costs and one
 * for restock settings. The kind picks a file name and two lines, a header and a sample row, which
 * are joined as they are into a text file.
 */
export type InventoryImportKind = "lots" | "restock";

const EXAMPLE_SKU = "MY-SKU-001";

const BUY_COSTS_CSV_HEADER =
  "sku,units,unit_cost,prep_cost,labeling_cost,freight_cost,other_cost,purchase_date,supplier,asin";
const RESTOCK_CSV_HEADER =
  "sku,source_name,source_url,source_price,coupon_pct,cashback_pct,gift_card_pct,roi_target_pct,lead_days,target_days,alert_days,prep_cost,labeling_cost,freight_cost,other_cost,hidden";

/**
 * Values are matched to the header by position and nothing is quoted, so a sample value can't
 * contain a comma. An empty value needs its comma too: in the lots row, the gap after 0.60 is
 * other_cost and the trailing comma leaves asin blank.
 */
const TEMPLATES = {
  lots: {
    name: "buy-costs-template.csv",
    lines: [BUY_COSTS_CSV_HEADER, `${EXAMPLE_SKU},24,8.50,0.30,0.15,0.60,,2026-10-01,Wholesaler Inc,`],
  },
  restock: {
    name: "restock-template.csv",
    lines: [
      RESTOCK_CSV_HEADER,
      `${EXAMPLE_SKU},Retailer,https://www.example.com/item,12.99,10,5,,35,21,45,14,0.30,0.15,0.60,,no`,
    ],
  },
};

export function inventoryCsvTemplate(kind: InventoryImportKind): File {
  const { name, lines } = TEMPLATES[kind];
  return new File([`${lines.join("\n")}\n`], name, { type: "text/csv" });
}
