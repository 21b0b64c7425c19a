/*
 * Renders a comparison table with one column per product and one row per metric. For each metric
 * the best value is found across all the products first, and each cell is then compared with it to
 * decide on the highlight and the "Best" label. The metric list supplies the labels and order,
 * while the shared figure definitions supply the formatting and the reason shown for an unknown
 * value.
 */
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { openKeepaSheet } from "../keepa-sheet-store.ts";
import { KeepaUnknownMark } from "../rows/keepa-facts.tsx";
import { KEEPA_FIGURES } from "../rows/keepa-figures.ts";
import { findBestValue, KEEPA_COMPARE_ROWS } from "./comparison.ts";

/**
 * Shared by header and body cells, so that padding and borders line up across a column.
 */
const CELL_CLASS = "border-rule border-b px-3 py-2 last:pr-panel";
/**
 * Pinned cells need their own background, or the cells scrolling beneath them would show through.
 */
const PINNED_CELL_CLASS = `${CELL_CLASS} sticky left-0 bg-panel pl-panel text-left font-normal whitespace-nowrap`;

/** Shows products side by side. The header and the labels stay in place while the table scrolls. */
export const KeepaCompareTable = ({ rows }: { rows: readonly KeepaRow[] }) => (
  <div className="isolate max-h-[60vh] overflow-auto">
    <table className="w-full min-w-140 border-separate border-spacing-0 text-copy">
      <caption className="sr-only">Compared products</caption>
      <thead className="sticky top-0 z-1 bg-panel align-bottom">
        <tr>
          <th scope="col" className={`${PINNED_CELL_CLASS} text-ink-3`}>
            Product
          </th>
          {rows.map(({ asin, title, brand }) => (
            <th
              key={asin}
              scope="col"
              className={`${CELL_CLASS} min-w-48 text-right font-normal *:mr-7 *:pr-3`}
            >
              {/* The padding makes room for the ellipsis, which overflows in right-aligned text. */}
              <button
                type="button"
                aria-label={`Open ${asin}`}
                title={title || asin}
                className="ml-auto line-clamp-2 text-right font-medium hover:underline"
                onClick={() => openKeepaSheet(asin)}
              >
                {title || asin}
              </button>
              <div className="line-clamp-1 text-ink-3 text-label">
                <span className="font-mono">{asin}</span>
                {brand && ` · ${brand}`}
              </div>
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {KEEPA_COMPARE_ROWS.map((metric) => {
          // The metric's figure name serves both as the key of its definition here and as the
          // field read from each product row.
          const { format, unknownReason } = KEEPA_FIGURES[metric.figure];
          // Computed once per metric, outside the cell loop, because it depends on all the
          // products.
          const bestValue = findBestValue(rows, metric);
          // A missing field becomes null, so the cells need a single check for unknown values. The
          // ASIN is carried along as the column's key.
          const cells = rows.map((row) => ({ asin: row.asin, value: row[metric.figure] ?? null }));
          // Highlighting compares by value, not by product, so products that tie for the best
          // value are all marked. With values 5, 5 and 3 and a best value of 5, the first two
          // cells get the label.
          return (
            <tr key={metric.figure}>
              <th scope="row" className={`${PINNED_CELL_CLASS} text-ink-2`}>
                {metric.label}
              </th>
              {cells.map(({ asin, value }) => (
                <td
                  key={asin}
                  className={mergeClasses(
                    CELL_CLASS,
                    "text-right tabular-nums",
                    value === bestValue && "bg-positive-soft font-semibold",
                  )}
                >
                  {value === null ? <KeepaUnknownMark why={unknownReason} /> : format(value)}{" "}
                  {/* Reserves space for the "Best" label in every cell, so that the figures line up. */}
                  <span className="inline-block w-9">
                    {value === bestValue && (
                      <StatusText tone="pass" className="text-label">
                        Best
                      </StatusText>
                    )}
                  </span>
                </td>
              ))}
            </tr>
          );
        })}
      </tbody>
    </table>
  </div>
);
