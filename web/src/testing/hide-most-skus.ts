import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { TestService } from "./test-service.ts";

/** Hides most SKUs, so that tests of the inventory page run faster. Returns the first SKU that is still visible. */
export async function hideMostSkus({ callService }: Pick<TestService, "callService">): Promise<string> {
  const { rows } = await callService<Required<InventoryOverview>>("/inventory/overview");
  const visibleRows = [rows.find((row) => row.status === "out_of_stock"), rows[0], rows.at(-1)];
  const skus = rows.filter((row) => !visibleRows.includes(row)).map((row) => row.seller_sku);
  await callService("POST /inventory/hide", { skus, hidden: true }, { role: "owner" });
  return rows[0]!.seller_sku;
}
