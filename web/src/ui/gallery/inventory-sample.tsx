/*
 * Supplies a sample inventory table: the rows, the column definitions and the actions for a row.
 * createInventoryRows derives rows from a generated world, using the product's index and seed to
 * spread stock levels and costs. The columns keep raw values for sorting apart from the formatted
 * text in their cells. getInventoryActions reads the same row, so its menu agrees with the status
 * and inbound units on display.
 */
import { PackagePlus, Pencil, XCircle } from "lucide-react";
import { createClock } from "#service/kernel/clock.ts";
import { createWorld } from "#service/world/world.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Link } from "../controls/link.tsx";
import { Badge, type BadgeVariant } from "../display/badge.tsx";
import { OneLineTitle } from "../display/one-line-title.tsx";
import { OpenOnAmazonMenuItem } from "../product/product-links.tsx";
import type { DataTableColumn } from "../table/model.ts";
import { type RowActionSet, RowButtons } from "../table/row-actions.tsx";

export interface InventoryRow {
  asin: string;
  sku: string;
  title: string;
  brand: string;
  image: string;
  /**
   * Tied to the keys of STATUS_BADGES, so a new status needs a badge before it compiles.
   */
  status: keyof typeof STATUS_BADGES;
  /**
   * Null means there is no current price. Profit is then null too, and the status is "Inactive".
   */
  price: number | null;
  cost: number;
  profit: number | null;
  available: number;
  inbound: number;
  sales: number;
  rank: number | null;
}

/**
 * With "satisfies", the variants are checked but the exact keys are kept. A plain Record
 * annotation would widen the status type to any string.
 */
const STATUS_BADGES = {
  Selling: "up",
  "Low stock": "caution",
  "Out of stock": "down",
  Inactive: "idle",
} satisfies Record<string, BadgeVariant>;

/** Returns a seller's inventory. It is the same every time. */
export function createInventoryRows(count: number): InventoryRow[] {
  // The name and the clock are constants, which is what makes the rows repeatable.
  const world = createWorld("gallery", createClock("2026-03-02T12:00:00Z"), count);
  return world.products.map((product, i) => {
    const { price, rank, monthlySales } = world.getMarket(product);
    // Cost is 38 to 60 percent of the base price, depending on the index. Multiplying by a whole
    // percentage, rounding and then dividing by 100 gives whole cents: a base price of 20 in row 0
    // gives 760, then 7.60.
    const cost = Math.round(product.basePrice * (38 + (i % 23))) / 100;
    // Forces rows 4, 15, 26 and so on to have no stock, so the state shows up even in a short
    // list.
    const isOutOfStock = i % 11 === 4;
    const hasInbound = i % 4 === 1;
    // Ranges from 0 to 336. It is also 0 when the seed is a multiple of 13 or 29, so other rows
    // can be out of stock as well.
    const available = isOutOfStock ? 0 : (product.seed % 13) * (product.seed % 29);
    // Profit is rounded to cents after all deductions: a price of 20 with a cost of 7.60 gives 17
    // - 4.2 - 7.6 = 5.20. Inbound stock comes in multiples of 24, so row 1 gets 48 and row 9 gets
    // 24.
    return {
      asin: product.asin,
      sku: `${product.brand.slice(0, 3).toUpperCase()}-${product.upc.slice(-6)}`,
      title: product.title,
      brand: product.brand,
      image: product.image,
      status: getStatus(price, available),
      price,
      cost,
      profit: price === null ? null : Math.round((price * 0.85 - 4.2 - cost) * 100) / 100,
      available,
      inbound: hasInbound ? (1 + (i % 9)) * 24 : 0,
      sales: Math.round(monthlySales / 40),
      rank,
    };
  });
}

/**
 * The order of the checks matters: a row without a price is "Inactive" even if it also has no
 * stock. Stock of 1 to 19 is "Low stock", and 20 is already "Selling".
 */
function getStatus(price: number | null, available: number): InventoryRow["status"] {
  if (price === null) return "Inactive";
  if (available === 0) return "Out of stock";
  return available < 20 ? "Low stock" : "Selling";
}

/**
 * Only null becomes a dash. Callers turn other values they want dashed into null first.
 */
const formatOrDash = (text: string | null) => text ?? <span className="text-ink-3">–</span>;

/**
 * Where a column has a sortValue, it returns the raw field, because formatted text such as
 * "$1,000.00" would sort before "$9.00". Nulls are passed on as they are.
 */
export const INVENTORY_COLUMNS: DataTableColumn<InventoryRow>[] = [
  {
    id: "product",
    header: "Product",
    sortable: true,
    sortValue: (row) => row.title,
    // Takes up the remaining width.
    className: "w-full min-w-32 max-w-0",
    // The image has an empty alt text because the title next to it already names the product.
    cell: (row) => (
      <span className="flex items-center gap-2.5">
        <img
          src={row.image}
          alt=""
          className="-my-1 size-6 shrink-0 rounded-[4px] in-data-[density=comfortable]:size-8"
        />
        <span className="min-w-0 font-medium text-ink">
          <OneLineTitle>{row.title}</OneLineTitle>
        </span>
      </span>
    ),
  },
  {
    id: "asin",
    header: "ASIN",
    className: "text-ink-2",
    cell: (row) => (
      <Link href={`/research/${row.asin}`} data-by-key className="hover:text-ink hover:underline">
        {row.asin}
      </Link>
    ),
  },
  { id: "sku", header: "SKU", className: "text-ink-2", priority: "low", cell: (row) => row.sku },
  {
    id: "status",
    header: "Status",
    sortable: true,
    sortValue: (row) => row.status,
    cell: (row) => <Badge variant={STATUS_BADGES[row.status]}>{row.status}</Badge>,
  },
  {
    id: "price",
    header: "Price",
    numeric: true,
    sortable: true,
    sortValue: (row) => row.price,
    cell: (row) => formatOrDash(formatCurrency(row.price)),
  },
  {
    id: "profit",
    header: "Profit",
    numeric: true,
    sortable: true,
    sortValue: (row) => row.profit,
    // The negative color needs a known loss. Zero and missing profits keep the normal color, the
    // latter as a dash.
    cell: (row) => (
      <span className={row.profit !== null && row.profit < 0 ? "text-negative" : undefined}>
        {formatOrDash(formatCurrency(row.profit))}
      </span>
    ),
  },
  {
    id: "margin",
    header: "Margin",
    numeric: true,
    priority: "low",
    className: "text-ink-2",
    // The check on price also keeps a price of 0 out of the division. A profit of 5.20 on a price
    // of 20 gives 26 percent.
    cell: (row) =>
      formatOrDash(row.price && row.profit ? formatPercent((100 * row.profit) / row.price) : null),
  },
  {
    id: "available",
    header: "Available",
    numeric: true,
    sortable: true,
    sortValue: (row) => row.available,
    cell: (row) => formatInteger(row.available),
  },
  {
    id: "inbound",
    header: "Inbound",
    numeric: true,
    priority: "medium",
    className: "text-ink-2",
    // Zero is shown as a dash here, unlike in the Available column, where 0 is printed.
    cell: (row) => formatOrDash(row.inbound ? formatInteger(row.inbound) : null),
  },
  {
    id: "sales",
    header: "Sold, 30 days",
    numeric: true,
    sortable: true,
    sortValue: (row) => row.sales,
    cell: (row) => formatInteger(row.sales),
  },
  {
    id: "rank",
    header: "Rank",
    numeric: true,
    sortable: true,
    priority: "medium",
    className: "text-ink-2",
    sortValue: (row) => row.rank,
    cell: (row) => formatOrDash(row.rank === null ? null : `#${formatInteger(row.rank)}`),
  },
  { id: "cost", header: "Cost", numeric: true, defaultHidden: true, cell: (row) => formatCurrency(row.cost) },
  {
    id: "actions",
    header: "Actions",
    actions: true,
    hideable: false,
    width: 40,
    className: "py-0",
    cell: () => <RowButtons />,
  },
];

/**
 * Restocking is disabled while units are inbound. For an inactive row the "Close listing" entry
 * evaluates to false, so the menu list can contain false beside items, an element and the
 * separator string.
 */
export function getInventoryActions(row: InventoryRow): RowActionSet {
  // Shared by the menu and the button, so the label and icon stay the same; the button's copy only
  // adds iconOnly.
  const edit = { label: "Edit price", icon: Pencil };
  return {
    heading: row.sku,
    menuLabel: `Actions for ${row.title}`,
    menu: [
      edit,
      { label: "Restock", icon: PackagePlus, disabled: row.inbound > 0 },
      <OpenOnAmazonMenuItem key="amazon" asin={row.asin} />,
      "separator",
      row.status !== "Inactive" && { label: "Close listing", icon: XCircle, destructive: true },
    ],
    buttons: [{ ...edit, iconOnly: true }],
  };
}
