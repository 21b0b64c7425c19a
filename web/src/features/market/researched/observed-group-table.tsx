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
import { dollars, FigureCell, MISSING, rankText } from "./figures.tsx";

const FIGURES = [
  "Products",
  "Brands",
  "Avg price",
  "Avg offers",
  "Amazon sells",
  "Median rank",
  "Opportunity",
];
const FIRST_BRANDS = 20;
const nameOf = ({ name }: ObservedGroupRow) => name;

interface ObservedGroupTableProps {
  title: string;
  nodes: ObservedGroupRow[];
  onOpen: (name: string) => void;
  brandLinks?: boolean;
}

export function ObservedGroupTable({ title, nodes, onOpen, brandLinks = false }: ObservedGroupTableProps) {
  const { shown, toggle } = useFirstRows(nodes, brandLinks ? FIRST_BRANDS : Infinity, "mx-panel my-3");
  return (
    <Panel
      flush
      title={title}
      description={`${formatInteger(nodes.length)} ${nodes.length === 1 ? "entry" : "entries"} · select a name to go a level down`}
    >
      <Table aria-label={title} density="compact" stickyHeader>
        <TableHeader>
          <TableRow>
            <TableHead>Name</TableHead>
            {FIGURES.map((heading) => (
              <TableHead key={heading} numeric className="whitespace-normal py-1">
                {heading}
              </TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableRows rows={shown} rowKey={nameOf} onRowOpen={({ name }) => onOpen(name)}>
          {(row, marks) => (
            <TableRow {...marks} className="cursor-pointer">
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
                  {brandLinks && (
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
              <FigureCell value={dollars(row.avg_price)} unknown={MISSING.price} />
              <FigureCell value={row.avg_offers} unknown={MISSING.offers} />
              <FigureCell value={formatPercent(row.amazon_pct, 0)} unknown={MISSING.amazon} />
              <FigureCell value={rankText(row.median_bsr)} unknown={MISSING.rank} />
              <FigureCell
                value={row.opportunity == null ? null : <Opportunity row={row} />}
                unknown={MISSING.score}
              />
            </TableRow>
          )}
        </TableRows>
      </Table>
      {toggle}
    </Panel>
  );
}

function Opportunity({ row }: { row: ObservedGroupRow }) {
  const coverage = (
    <span className="inline-block w-16 text-ink-3 text-meta aura:mr-1.5">
      {Math.round(100 * (row.opportunity_coverage ?? 0))}% data
    </span>
  );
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
