/*
 * Renders the compared products as columns and COMPARE_ROWS as rows, with a sticky header that
 * holds each product's cost field. Typing a cost goes up through setCost, and the changed analyses
 * come back in the products. While the user types, the table scrolls to the rows that depend on
 * the cost. The column with the best profit is tinted and gets a badge, but only if all products
 * can be compared fairly.
 */
import { X } from "lucide-react";
import { useId } from "react";
import { getCostError } from "#features/profit/product-helpers.ts";
import { compareBasket } from "#frame/compare/compare-basket.ts";
import { getProductPageLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { COMPARE_ROWS, CompareCell } from "./compare-rows.tsx";
import { findBestProfitIndex } from "./comparison.ts";
import type { ComparedProduct, Comparison } from "./use-comparison.ts";

/** Scrolls the rows that depend on the cost to just below the header, so the user can watch them change. */
function scrollToDecisiveRows(field: HTMLElement): void {
  // Finds the table from the field, so no refs are needed. The first row with data-decisive is the
  // target. If it starts at 500 px and the header ends at 180 px, the table's parent scrolls down
  // by 320 px; a negative difference scrolls back up. The parent must therefore remain the
  // scrolling element.
  const table = field.closest("table");
  const row = table?.querySelector("[data-decisive]");
  const head = field.closest("th");
  if (row && head)
    table?.parentElement?.scrollBy({
      top: row.getBoundingClientRect().top - head.getBoundingClientRect().bottom,
      behavior: "instant",
    });
}

/**
 * The first is the column of row labels, the second is the minimum per product. Six products need
 * 9.5 + 9.5 × 6 = 66.5 rem, so the table scrolls sideways in narrower panels. Two need 28.5 rem,
 * where the 640 px minimum usually wins.
 */
const [LABEL_WIDTH_REM, COLUMN_WIDTH_REM] = [9.5, 9.5];

/** Cells scroll under the sticky ones, so the tint of the best column needs an opaque background. */
const CELL_STYLE =
  "border-rule border-b bg-panel px-3 py-2.5 align-top first:pl-panel last:pr-panel data-best:bg-linear-to-b data-best:from-positive/8 data-best:to-positive/8 in-[tbody>tr:last-child]:border-b-0";

/**
 * The table's parent div is the scroll container that scrollToDecisiveRows relies on.
 */
export function CompareTable({ products, setCost }: Pick<Comparison, "products" | "setCost">) {
  // A product whose cost was rejected counts as unknown, even if it still has an earlier analysis.
  // One unknown profit makes the result -1, so then no column is marked.
  const bestIndex = findBestProfitIndex(
    products.map(({ analysis, costError }) => (costError ? null : analysis)),
  );
  // The stacking order matters when cells scroll: the corner is above the header, the header above
  // the row labels, and those above the plain cells. The data attributes use undefined instead of
  // false, because React would write data-best="false", which still matches the data-best styles.
  // In the cells, a null analysis means that the product isn't analyzed yet, and undefined that it
  // is unavailable.
  return (
    <div className="isolate m-px mt-0 max-h-[78vh] overflow-auto rounded-b-panel border-rule border-t">
      <table
        aria-label="Product comparison"
        aria-busy={products.some(({ isFetching }) => isFetching)}
        style={{ minWidth: `max(640px, ${LABEL_WIDTH_REM + COLUMN_WIDTH_REM * products.length}rem)` }}
        className="w-full table-fixed border-separate border-spacing-0 text-left text-copy text-ink"
      >
        <thead>
          <tr>
            <th
              scope="col"
              style={{ width: `${LABEL_WIDTH_REM}rem` }}
              className={`${CELL_STYLE} sticky top-0 left-0 z-3 font-normal text-ink-2`}
            >
              Product
            </th>
            {products.map((product, index) => (
              <th
                key={product.asin}
                scope="col"
                data-best={index === bestIndex || undefined}
                className={`${CELL_STYLE} sticky top-0 z-2 font-normal`}
              >
                <ColumnHeader product={product} isBest={index === bestIndex} />
                <CostField product={product} onChange={(text) => setCost(product.asin, text)} />
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {COMPARE_ROWS.map((row) => (
            <tr key={row.label} data-decisive={row.isDecisive}>
              <th
                scope="row"
                className={`${CELL_STYLE} sticky left-0 z-1 ${row.isDecisive ? "font-semibold" : "font-normal text-ink-2"}`}
              >
                {row.label}
              </th>
              {products.map(({ asin, analysis, cost, isOutdated }, index) => (
                <td key={asin} data-best={index === bestIndex || undefined} className={CELL_STYLE}>
                  {analysis ? (
                    <div
                      data-outdated={isOutdated || undefined}
                      className="transition-opacity data-outdated:opacity-60"
                    >
                      <CompareCell row={row} analysis={analysis} hasCost={cost.value.trim() !== ""} />
                    </div>
                  ) : (
                    <MutedText>{analysis === null ? "Not analyzed yet" : "Unavailable"}</MutedText>
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * The header stays visible while the table scrolls, so it's compact. Its height is the same with and without the badge.
 */
function ColumnHeader({
  product: { asin, analysis },
  isBest,
}: {
  /**
   * The analysis can be null or undefined here, and then the ASIN stands in for the title.
   */
  product: ComparedProduct;
  isBest: boolean;
}) {
  // With a title, the ASIN moves to the line below; without one, the link shows the ASIN and that
  // line stays empty, so it isn't repeated.
  const title = analysis?.catalog.title;
  const image = analysis?.catalog.image_urls[0];
  // The title area is always two lines high, and the line for the analysis time is rendered even
  // when empty. The badge is positioned absolutely. Together this keeps all headers equally high.
  return (
    <div className="relative mb-1">
      <div className="flex h-[2lh] items-start gap-2">
        {image && <ProductThumbnail src={image} alt={title || asin} />}
        <Link
          href={getProductPageLink(asin)}
          title={title ?? undefined}
          className="line-clamp-2 rounded-tag font-medium hover:underline"
        >
          {title || asin}
        </Link>
      </div>
      <div className="flex items-center justify-between">
        <span className="font-mono text-ink-3 text-label">{title && asin}</span>
        <Button
          type="button"
          variant="ghost"
          size="icon-xs"
          aria-label={`Remove ${asin} from compare`}
          onClick={() => compareBasket.remove(asin)}
        >
          <X aria-hidden="true" />
        </Button>
      </div>
      <p className="truncate text-ink-3 text-label">
        {analysis && (
          <>
            Analyzed <RelativeTime timestamp={analysis.retrieved_at} />
          </>
        )}
      </p>
      {isBest && (
        <Badge variant="up" className="absolute top-full right-0">
          Best profit
        </Badge>
      )}
    </div>
  );
}

/**
 * Shows what the user typed, not the cost in the analysis, so the field never jumps while a
 * response is on its way.
 */
function CostField({
  product: { asin, analysis, cost, costError },
  onChange,
}: {
  product: ComparedProduct;
  onChange: (text: string) => void;
}) {
  const id = useId();
  const isBlank = cost.value.trim() === "";
  // The check of the typed text goes first, because it describes the current input, while
  // costError comes with the product.
  const error = getCostError(cost.value) ?? costError;
  // Distinguishes a cost taken over from the last analysis from one that the user typed. A blank
  // field replaces either hint.
  const assumedCostHint = cost.lastUsed
    ? "Assumed: your last analysis's cost"
    : "Assumed: the cost you entered";
  // An unknown pack size counts as 1. A pack of 6 gives “Your cost for all 6”, and the same note
  // goes into the accessible name, because the cost covers the whole pack.
  const packSize = analysis?.catalog.package_quantity ?? 1;
  const packNote = packSize > 1 ? ` for all ${packSize}` : "";
  return (
    <FormField
      label={`Your cost${packNote}`}
      htmlFor={id}
      error={error}
      hint={isBlank ? "No cost: profit is unknown" : assumedCostHint}
      className="gap-1"
    >
      <UnitInput
        id={id}
        prefix="$"
        placeholder="0.00"
        aria-label={`Cost price for ${asin}${packNote}`}
        aria-invalid={error ? true : undefined}
        value={cost.value}
        onChange={({ target }) => {
          // Update the cost first, since it can change the hint or error and with it the height of
          // the header that the scroll distance is measured from.
          onChange(target.value);
          // Wait for the next frame, because the text under the field may take up another line now.
          requestAnimationFrame(() => scrollToDecisiveRows(target));
        }}
      />
    </FormField>
  );
}
