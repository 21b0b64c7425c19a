/*
 * Defines the columns of the restock table: the shared reorder columns first, then cost, projected
 * return, profit, pace and price. Each column turns one row into a cell, and some also supply a
 * compact form as plain text. A missing value gets a wording or a reason of its own, so that it
 * can't be mistaken for zero.
 */
import { formatInteger, formatPercent } from "#shared/format.ts";
import { TONE_TEXT_CLASS } from "#ui/display/tone.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import {
  discountSummary,
  formatPace,
  getProjectedRoiTone,
  INVENTORY_COLUMN_HELP,
  UNKNOWN_ROI_REASON,
} from "../data/inventory-texts.ts";
import { SUBTEXT_CLASS } from "../table/cells.tsx";
import { REORDER_COLUMNS, type StockColumn } from "../table/columns.tsx";

/**
 * The order of this array is the order of the columns, so the spread has to stay at the top for
 * the reorder columns to come first.
 */
export const RESTOCK_COLUMNS: StockColumn[] = [
  ...REORDER_COLUMNS,
  {
    key: "effective_source_cost",
    label: "Source cost",
    info: INVENTORY_COLUMN_HELP.source_cost,
    numeric: true,
    // Only null counts as not set, and a cost of 0 is shown as an amount. The title turns a null
    // summary into undefined, which leaves the attribute out.
    render: (row) =>
      row.effective_source_cost === null ? (
        <MutedText>Not set</MutedText>
      ) : (
        <div title={discountSummary(row) ?? undefined}>
          <MoneyAmount v={row.effective_source_cost} />
          {row.source_name && (
            <span className={`${SUBTEXT_CLASS} ml-auto max-w-28 truncate @max-4xl/table:max-w-20`}>
              {row.source_name}
            </span>
          )}
        </div>
      ),
  },
  {
    key: "projected_roi_pct",
    label: "Projected ROI",
    info: INVENTORY_COLUMN_HELP.projected_roi,
    numeric: true,
    // A return of 0 is a real result and is shown. The target has a null check of its own, so a
    // row can show its return without one.
    render: (row) =>
      row.projected_roi_pct === null ? (
        <UnknownCell reason={UNKNOWN_ROI_REASON} />
      ) : (
        <>
          <span className={TONE_TEXT_CLASS[getProjectedRoiTone(row)]}>
            {formatPercent(row.projected_roi_pct, 0)}
          </span>
          {row.roi_target_pct !== null && (
            <span className={SUBTEXT_CLASS}>target {formatPercent(row.roi_target_pct, 0)}</span>
          )}
        </>
      ),
  },
  {
    key: "profit_per_day",
    label: "Profit / day",
    info: INVENTORY_COLUMN_HELP.profit_per_day,
    numeric: true,
    render: (row) => (
      <MoneyAmount
        v={row.profit_per_day}
        fallback={<UnknownCell reason="Needs a pace, a price, fees and a buy cost" />}
      />
    ),
  },
  {
    key: "daily_rate",
    label: "Pace",
    info: INVENTORY_COLUMN_HELP.pace,
    numeric: true,
    // A null rate means that no pace is known, while a rate of 0 is formatted like any other. The
    // 30-day units appear only beside a known pace.
    render: ({ daily_rate, units_30d }) =>
      daily_rate === null ? (
        <UnknownCell reason="No sales history yet" />
      ) : (
        <>
          {formatPace(daily_rate)}
          <span className={SUBTEXT_CLASS}>{formatInteger(units_30d)} in 30 days</span>
        </>
      ),
    // Returns a string instead of elements, so the reason for an unknown pace is shortened to two
    // words.
    compact: ({ daily_rate }) => (daily_rate === null ? "pace unknown" : `${formatPace(daily_rate)} pace`),
  },
  {
    key: "price",
    label: "Amazon price",
    info: INVENTORY_COLUMN_HELP.price,
    numeric: true,
    render: ({ price }) => (
      <MoneyAmount v={price} fallback={<UnknownCell reason="No listing price or order yet" />} />
    ),
    // Text can't contain the MoneyAmount component, so the formatter is passed in. Where it
    // returns null, the result reads "price unknown".
    compact: ({ price }, formatMoney) => `price ${formatMoney(price) ?? "unknown"}`,
  },
];
