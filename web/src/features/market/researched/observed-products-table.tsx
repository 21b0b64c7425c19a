/*
 * Shows the observed products of a level, one row for each, with links to research them. The
 * figures go through the shared formatters and `FigureCell`, so a missing value shows a reason and
 * not a blank. The layout decides whether eligibility and score appear as coloured elements or as
 * plain text, but not which facts are shown.
 */
import type { ObservedProductRow, SubcategoryResearch } from "#core/api/records/market.ts";
import { getObservedEligibilityTone } from "#features/eligibility/vocabulary.ts";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { ProductRowActions } from "#features/sellers/product-row-actions.tsx";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatPercent, yesNo } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useLayout } from "#ui/layout/store.ts";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { FigureCell, formatPrice, formatRank, MISSING_REASONS } from "./figures.tsx";

/**
 * Goes into both the title link and the row actions, so that both report the same origin.
 */
const ORIGIN = "amazon_research";

/**
 * Without products, this gives false, which React renders as nothing, so neither the panel nor its
 * headings appear. The ASIN is the row key and must therefore be unique in `products`.
 */
export const ObservedProductsTable = ({ research: { products } }: { research: SubcategoryResearch }) =>
  products.length > 0 && (
    <Panel flush title="Products" description={`${formatInteger(products.length)} products`}>
      <Table aria-label="Products" density="regular" stickyHeader>
        <TableHeader>
          <TableRow className="*:whitespace-normal *:py-1">
            <TableHead>Product</TableHead>
            <TableHead numeric>Price</TableHead>
            <TableHead numeric>Offers</TableHead>
            <TableHead>Amazon</TableHead>
            <TableHead numeric>Sales rank</TableHead>
            <TableHead numeric priority="medium">
              Price variation
            </TableHead>
            <TableHead>Your eligibility</TableHead>
            <TableHead numeric>Opportunity</TableHead>
            <TableHead numeric sticky="end" resizable={false}>
              <span className="sr-only">Actions</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {products.map((product) => (
            <ProductRow key={product.asin} product={product} />
          ))}
        </TableBody>
      </Table>
    </Panel>
  );

/**
 * Its cells must stay in the order of the headings in `ObservedProductsTable`, as nothing else
 * ties them together. "Price variation" has medium priority in both places, and the actions column
 * is sticky in both, so a change to one needs the same change to the other.
 */
function ProductRow({ product }: { product: ObservedProductRow }) {
  // An empty title falls back to the ASIN as the link's text. The ASIN also stands below the link
  // in either case.
  const { asin, title, eligibility, opportunity } = product;
  // Selects the toned status and the score badge. In other layouts, the same values appear as
  // plain text.
  const isToned = useLayout().layout === "aura";
  // Missing values are handled by kind: no eligibility reads "Not checked", and an unknown Amazon
  // presence reads "Not observed", which differs from a "no". A score of 0 is a real score and is
  // shown, because only null and undefined count as missing. A sales rank of 0, however, becomes
  // unknown in `formatRank`.
  return (
    <TableRow>
      <TableCell className="w-full min-w-56 max-w-0 py-1 in-data-snug:min-w-44">
        <span className="flex items-center gap-2.5">
          <ProductThumbnail src={product.image} size="row" />
          <span className="grid min-w-0">
            <Link
              href={researchLink(asin, ORIGIN)}
              className="rounded-tag text-ink underline-offset-3 hover:underline"
            >
              <OneLineTitle>{title || asin}</OneLineTitle>
            </Link>
            <span className="font-mono text-ink-3 text-meta">{asin}</span>
          </span>
        </span>
      </TableCell>
      <FigureCell value={formatPrice(product.price)} unknownReason="No observed price" />
      <FigureCell value={product.offers} unknownReason="No observed offer count" />
      <TableCell>{yesNo(product.amazon_present) ?? <PlainUnknownValue why="Not observed" />}</TableCell>
      <FigureCell value={formatRank(product.bsr)} unknownReason="No sales rank observed" />
      <FigureCell
        value={formatPercent(product.price_variation_pct)}
        unknownReason="Needs more price observations"
        priority="medium"
      />
      <TableCell>
        {!eligibility ? (
          <MutedText>Not checked</MutedText>
        ) : isToned ? (
          <StatusText tone={getObservedEligibilityTone(eligibility)}>{eligibility}</StatusText>
        ) : (
          eligibility
        )}
      </TableCell>
      <FigureCell
        value={isToned && opportunity != null ? <OpportunityScoreBadge score={opportunity} /> : opportunity}
        unknownReason={MISSING_REASONS.score}
      />
      <TableCell numeric sticky="end">
        <ProductRowActions asin={asin} title={title} origin={ORIGIN} />
      </TableCell>
    </TableRow>
  );
}
