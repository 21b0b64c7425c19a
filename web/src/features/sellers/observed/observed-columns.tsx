import type { ObservedSellerRow } from "#core/api/records/sellers.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { NameLink } from "#ui/controls/name-link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { ACTIONS_COLUMN, RowButtons } from "#ui/table/row-actions.tsx";
import { formatExactPercent, formatPercentOrUnknown, UNKNOWN_TEXT } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { createFigureColumn, Dollars, SecondLine } from "../parts/cells.tsx";
import { getObservedName, observedSellerSavedItem } from "./observed-sellers.ts";

/**
 * Spreading a column and then adding `priority` extends what `createFigureColumn` returns. In the
 * feedback column, `??` replaces only a null or undefined result, so any formatted text is kept,
 * and `feedback_count > 0` yields a real boolean, which keeps React from printing a bare 0.
 */
export const OBSERVED_COLUMNS: DataTableColumn<ObservedSellerRow>[] = [
  {
    id: "seller",
    header: "Seller",
    sticky: "start",
    // The ID appears on the second line only when the row has a display name. The Amazon retail
    // and Tracked badges are independent, so a seller can show both.
    cell: (row) => (
      <>
        <NameLink href={sellerLink(row.seller_id)} className="block w-fit max-w-name truncate">
          {getObservedName(row)}
        </NameLink>
        <SecondLine>
          {row.display_name && row.seller_id} {row.is_amazon && <Badge variant="amazon">Amazon retail</Badge>}
          {row.tracked && <Badge>Tracked</Badge>}
        </SecondLine>
      </>
    ),
  },
  createFigureColumn("Products", (row) => formatInteger(row.products)),
  { ...createFigureColumn("Brands", (row) => formatInteger(row.brands)), priority: "medium" },
  createFigureColumn("Offers", (row) => formatInteger(row.offers)),
  createFigureColumn("FBA", (row) => formatPercentOrUnknown(row.fba_pct)),
  createFigureColumn("Avg price", (row) => <Dollars value={row.avg_price} />),
  createFigureColumn("Featured Offers", (row) => formatInteger(row.featured_offers)),
  createFigureColumn("Feedback", ({ feedback_pct, feedback_count }) => (
    <>
      <UnknownOr reason="Amazon returned no feedback for this seller">
        {formatExactPercent(feedback_pct) ?? UNKNOWN_TEXT}
      </UnknownOr>
      {feedback_count > 0 && <SecondLine>{formatInteger(feedback_count)} ratings</SecondLine>}
    </>
  )),
  createFigureColumn("Shared with you", ({ shared_with_you }) => (
    <span className={shared_with_you ? "aura:font-semibold" : "aura:text-ink-3"}>
      {formatInteger(shared_with_you)}
    </span>
  )),
  {
    id: "last",
    header: "Last observed",
    priority: "medium",
    className: "text-ink-2",
    cell: (row) => <RelativeTime timestamp={row.last_observed_at} />,
  },
  {
    ...ACTIONS_COLUMN,
    // Has to follow the spread, so that this cell replaces any cell in `ACTIONS_COLUMN`. The item
    // to save is built from the row as it is drawn, so it matches the values on screen.
    cell: (row) => (
      <span className="flex items-center justify-end gap-1">
        <SaveToFolderButton item={observedSellerSavedItem(row)} variant="ghost" iconOnly />
        <RowButtons />
      </span>
    ),
  },
];
