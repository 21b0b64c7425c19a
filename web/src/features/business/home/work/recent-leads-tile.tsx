/*
 * Shows up to six leads in a table, with their stage, eligibility, profit, ROI and age, and links
 * to the watchlists with the number of watched products. The rows keep the order of the query's
 * answer, because nothing here sorts them. Columns disappear as the tile gets narrower, through
 * container classes that the headings and the cells share. The price split depends on the layout
 * as well: the table's legend and the bar in each row read the same option.
 */
import type { Lead } from "#core/api/records/sourcing.ts";
import { EligibilityBadge } from "#features/eligibility/eligibility-badge.tsx";
import { PRICE_RIBBON_DOTS, PriceRibbon } from "#features/profit/price-ribbon.tsx";
import { productLinkFor } from "#frame/navigation/page-links.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatCount, formatPercent } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import { HomeEmptyNote, HomeSwatch, HomeTile, type TileProps } from "../tile-kit.tsx";
import { ALL_LEADS_LINK, LeadPriceCell, LeadStatusDot, RESEARCH_LINK, UnknownLabel } from "./lead-parts.tsx";

/**
 * One option controls both the legend and the bars, so a layout never has bars without the legend
 * that explains their colours.
 */
const LAYOUT_OPTIONS = byLayout({ showPriceSplit: false }, { showPriceSplit: true });

/** The classes that hide each column if the tile is too narrow for it. */
const [ELIGIBILITY_CLASS, ROI_CLASS, SAVED_CLASS] = ["@max-2xl:hidden", "@max-md:hidden", "@max-3xl:hidden"];

export function RecentLeadsTile({ dashboard: { queries }, className }: TileProps) {
  const { leads, watchlists } = queries;
  // Adds up the lengths of the lists, so lists of 4 and 3 items give 7, and a product counts once
  // for each list it's on. The result stays undefined until the watchlists have loaded.
  const watchCount = watchlists.data && sumBy(watchlists.data, ({ items }) => items.length);
  // The link waits for both the leads and the watchlists. The count is compared with undefined so
  // that 0 watched products still show the link. The loading skeleton has six rows to match the
  // slice, which returns fewer if fewer leads are loaded.
  return (
    <HomeTile
      title="Recent leads"
      context={
        leads.data &&
        watchCount !== undefined && (
          <Link href="/watchlists" className="rounded-tag hover:text-ink hover:underline">
            {formatCount(watchCount, "watched product")}
          </Link>
        )
      }
      description="Newest first, with eligibility, profit per unit and ROI."
      link={ALL_LEADS_LINK}
      className={className}
    >
      <QueryContent query={leads} dataName="your leads" loading={<TableSkeleton rows={6} />}>
        {({ items }) =>
          items.length > 0 ? (
            <RecentLeadsTable leads={items.slice(0, 6)} />
          ) : (
            <HomeEmptyNote title="No leads yet" action={RESEARCH_LINK}>
              Leads you save from Product Research or Product Finder show here, newest first, with their
              profit and ROI.
            </HomeEmptyNote>
          )
        }
      </QueryContent>
    </HomeTile>
  );
}

const RecentLeadsPriceLegend = () => (
  <p
    aria-hidden="true"
    data-testid="recent-leads-legend"
    className="-my-2 flex items-center gap-1.5 text-ink-3 text-meta @max-xl:hidden"
  >
    Price split
    <HomeSwatch color={`ml-2 ${PRICE_RIBBON_DOTS.cost}`} /> Your cost
    <HomeSwatch color={`ml-2 ${PRICE_RIBBON_DOTS.profit}`} /> Profit
  </p>
);

/**
 * The headings must match the cells of LeadRow in order and in their hiding classes. Otherwise, a
 * narrow tile would show values under the wrong heading. The negative side margins equal the cell
 * padding, so the table extends outwards while its text stays in line: 3.75 steps of 4px are 15px,
 * and 4.75 steps are 19px for aura. Change each pair together.
 */
const RecentLeadsTable = ({ leads }: { leads: Lead[] }) => (
  <>
    {LAYOUT_OPTIONS.showPriceSplit && <RecentLeadsPriceLegend />}
    <div className="-mx-3.75 -mb-3.75 overflow-clip rounded-b-panel aura:-mx-4.75 aura:-mb-4.75">
      <Table
        data-testid="recent-leads"
        resizableColumns={false}
        className="[--cell-x:15px] aura:[--cell-x:19px]"
      >
        <TableCaption className="sr-only">Recent leads, newest first</TableCaption>
        <TableHeader>
          <TableRow className="*:h-8">
            <TableHead className="w-full">Product</TableHead>
            <TableHead className={ELIGIBILITY_CLASS}>Eligibility</TableHead>
            <TableHead numeric>Profit / unit</TableHead>
            <TableHead numeric className={ROI_CLASS}>
              ROI
            </TableHead>
            <TableHead numeric className={SAVED_CLASS}>
              Saved
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {leads.map((lead) => (
            <LeadRow key={lead.id} lead={lead} />
          ))}
        </TableBody>
      </Table>
    </div>
  </>
);

/**
 * The product cell's max-w-0, with w-full on its heading, lets it take the remaining width and cut
 * off long titles instead of stretching the table. The image falls back to null, not undefined, so
 * that ProductLine keeps an empty frame and the names stay aligned. A price or profit of 0 still
 * gets a bar, because only null and undefined are left out. The name has the same fallback to the
 * ASIN as the heading, which is what ProductLine shows.
 */
const LeadRow = ({ lead }: { lead: Lead }) => (
  <TableRow>
    <TableCell className="max-w-0 py-2">
      <ProductLine
        image={lead.image_url ?? null}
        name={lead.title ?? lead.asin}
        heading={
          <Link href={productLinkFor(lead)} className="-outline-offset-2 hover:underline">
            <OneLineTitle>{lead.title ?? lead.asin}</OneLineTitle>
          </Link>
        }
        detail={
          <>
            <LeadStatusDot lead={lead} /> <span className="font-mono">· {lead.asin}</span>
          </>
        }
      >
        {/* Leave out the bar if the profit is unknown, because it would show the whole price as profit. */}
        {LAYOUT_OPTIONS.showPriceSplit && lead.sale_price != null && lead.profit != null && (
          <PriceRibbon
            compact
            price={lead.sale_price}
            cost={lead.acquisition_cost}
            profit={lead.profit}
            className="mt-1 max-w-56 @max-xl:hidden"
          />
        )}
      </ProductLine>
    </TableCell>
    <TableCell className={ELIGIBILITY_CLASS}>
      <EligibilityBadge status={lead.eligibility} />
    </TableCell>
    <TableCell numeric>
      <LeadPriceCell value={lead.profit} />
    </TableCell>
    <TableCell numeric className={ROI_CLASS}>
      {formatPercent(lead.roi_pct) ?? <UnknownLabel reason="No profit figure to work out a return" />}
    </TableCell>
    <TableCell numeric className={`text-ink-3 ${SAVED_CLASS}`}>
      <RelativeTime timestamp={lead.discovered_at} />
    </TableCell>
  </TableRow>
);
