/** The first and last columns of all Keepa lists. */
import type { IpRiskFilter } from "#core/api/records/ip-risk.ts";
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { IpRiskSummaryChip } from "#features/ip-risk/category-chip.tsx";
import { ipRiskFilterActive } from "#features/ip-risk/list-filter.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { KeepaProductCell } from "./keepa-product-cell.tsx";
import { keepaSavedEntity } from "./keepa-saved.ts";

/**
 * Names just the fields that these columns need, so that lists with smaller records than
 * `KeepaRow` can use them too.
 */
type Column = DataTableColumn<Pick<KeepaRow, "asin" | "title" | "image" | "ip_risk_summary">>;

/**
 * Built by a function because the cell needs the caller's callback and the current filter, whereas
 * the save column is a constant.
 */
export const createProductColumn = (onOpen: (asin: string) => void, filter: IpRiskFilter): Column => ({
  id: "product",
  header: "Product",
  width: 420,
  minWidth: 240,
  // Truncates long titles instead of widening the table.
  className: "max-w-0",
  // The risk chip appears only while the filter is active. Brand and category aren't part of this
  // row type, but the cell still shows them if the row object has them.
  cell: (row) => (
    <KeepaProductCell
      row={row}
      onOpen={onOpen}
      flags={ipRiskFilterActive(filter) && <IpRiskSummaryChip summary={row.ip_risk_summary} />}
    />
  ),
});

export const SAVE_COLUMN: Column = {
  id: "save",
  header: <span className="sr-only">Save</span>,
  label: "Save",
  width: 40,
  sticky: "end",
  // The saved item is labelled with the title, or with the ASIN if the title is empty.
  cell: ({ asin, title }) => (
    <SaveToFolderButton item={keepaSavedEntity(asin, title)} variant="plain" iconOnly />
  ),
};
