/*
 * Lists categories, subcategories or brands with their figures and lets the user open one of them.
 * The rows go through `useFirstRows`, which gives the visible ones and a toggle button, and each
 * visible row is drawn with a reason wherever a figure is missing. Opening a row only reports its
 * name through `onOpen`, so the caller decides which level comes next.
 */
import { ArrowUpRight } from "lucide-react";
import type { ObservedGroupRow } from "#core/api/records/market.ts";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatPercent } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { Panel } from "#ui/page/panel.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { FigureCell, formatPrice, formatRank, MISSING_REASONS } from "./figures.tsx";

/**
 * The headings after "Name", in the order of the cells in each row. A new figure needs its heading
 * and its cell at the same position. The texts are also React keys, so they must differ.
 */
const FIGURE_HEADINGS = [
  "Products",
  "Brands",
  "Avg price",
  "Avg offers",
  "Amazon sells",
  "Median rank",
  "Opportunity",
];
/**
 * Limits only brand lists. Category lists pass Infinity instead and so start with all their rows.
 */
const INITIAL_BRAND_COUNT = 20;
/**
 * Serves as the row key, so names must be unique within one list.
 */
const getName = ({ name }: ObservedGroupRow) => name;

interface ObservedGroupTableProps {
  title: string;
  rows: ObservedGroupRow[];
  /**
   * Called with the bare name, both by the button in the name cell and when the row itself is
   * opened.
   */
  onOpen: (name: string) => void;
  /** Whether the groups are brands. Otherwise, they are categories. */
  listsBrands?: boolean;
}

export function ObservedGroupTable({ title, rows, onOpen, listsBrands = false }: ObservedGroupTableProps) {
  const { visibleRows, toggleButton } = useFirstRows(
    rows,
    listsBrands ? INITIAL_BRAND_COUNT : Infinity,
    "mx-panel my-3",
  );
  // The description counts all rows, including those that the toggle button still holds back. With
  // 35 brands it says "35 entries" while 20 are visible.
  return (
    <Panel
      flush
      title={title}
      description={`${formatInteger(rows.length)} ${rows.length === 1 ? "entry" : "entries"} · select a name to go a level down`}
    >
      <Table aria-label={title} density="compact" stickyHeader>
        <TableHeader>
          <TableRow>
            <TableHead>Name</TableHead>
            {FIGURE_HEADINGS.map((heading) => (
              <TableHead key={heading} numeric className="whitespace-normal py-1">
                {heading}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableRows rows={visibleRows} rowKey={getName} onRowOpen={({ name }) => onOpen(name)}>
          {(row, rowProps) => (
            <TableRow {...rowProps} className="cursor-pointer">
              <TableCell className="whitespace-normal">
                <span className="flex items-center gap-1">
                  <button
                    type="button"
                    data-by-key
                    title={row.name}
                    className="max-w-name truncate rounded-tag text-left font-medium text-ink"
                    onClick={() => onOpen(row.name)}
                  >
                    {row.name}
                  </button>
                  {listsBrands && (
                    <LinkButton
                      href={brandLink(row.name)}
                      aria-label={`Open brand ${row.name}`}
                      title={`Open brand ${row.name}`}
                      variant="ghost"
                      size="icon-xs"
                    >
                      <ArrowUpRight aria-hidden="true" />
                    </LinkButton>
                  )}
                </span>
              </TableCell>
              <TableCell numeric>{formatInteger(row.products)}</TableCell>
              <TableCell numeric>{formatInteger(row.brands)}</TableCell>
              <FigureCell value={formatPrice(row.avg_price)} unknownReason={MISSING_REASONS.price} />
              <FigureCell value={row.avg_offers} unknownReason={MISSING_REASONS.offers} />
              <FigureCell value={formatPercent(row.amazon_pct, 0)} unknownReason={MISSING_REASONS.amazon} />
              <FigureCell value={formatRank(row.median_bsr)} unknownReason={MISSING_REASONS.rank} />
              <FigureCell
                value={row.opportunity == null ? null : <Opportunity row={row} />}
                unknownReason={MISSING_REASONS.score}
              />
            </TableRow>
          )}
        </TableRows>
      </Table>
      {toggleButton}
    </Panel>
  );
}

/**
 * Used only for rows that have a score. The caller passes null for the others, so that the cell
 * shows its reason instead.
 */
function Opportunity({ row }: { row: ObservedGroupRow }) {
  // The coverage is a fraction: 0.42 becomes "42% data". A missing one counts as 0, so the score
  // then appears beside "0% data".
  const coverage = (
    <span className="inline-block w-16 text-ink-3 text-meta aura:mr-1.5">
      {Math.round(100 * (row.opportunity_coverage ?? 0))}% data
    </span>
  );
  // The "aura" layout puts the coverage before a badge, and other layouts put it after the plain
  // number.
  return useLayout().layout === "aura" ? (
    <>
      {coverage} <OpportunityScoreBadge score={row.opportunity} />
    </>
  ) : (
    <>
      {row.opportunity} {coverage}
    </>
  );
}
