/*
 * Shows one level of the researched categories: a summary, the groups below it, its score, charts
 * and products. The scope comes from the caller and is the query's key; the answer is drawn with
 * the filters it was loaded for, which can lag behind the requested scope. Nothing here changes
 * the scope directly. Breadcrumbs and tables call `onNavigate` with a new target, and the caller
 * then passes the new scope down.
 */
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SubcategoryQuery, SubcategoryResearch } from "#core/api/records/market.ts";
import { EntityStat } from "#features/sellers/entity-parts.tsx";
import { formatInteger, formatPercent } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { useListQuery } from "#ui/hooks/use-list.ts";
import { useLayout } from "#ui/layout/store.ts";
import { FactorScore } from "#ui/money/score.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { FiguresSkeleton, LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { formatPrice, formatRank, MISSING_REASONS } from "./figures.tsx";
import { ObservedGroupTable } from "./observed-group-table.tsx";
import { ObservedProductsTable } from "./observed-products-table.tsx";
import { rollUpRows } from "./roll-up.ts";
import { getScopeName, type Scope } from "./scope.ts";
import { ScopeBreadcrumb } from "./scope-breadcrumb.tsx";
import { Distributions, WeeklyTrends } from "./scope-charts.tsx";

/**
 * Names the data in both the error state and the error boundary, so it has to read well inside a
 * sentence.
 */
const DATA_NAME = "your researched categories";
const DESCRIPTION =
  "Only the categories of products your workspace has researched on Amazon, with competition, price and sales-rank indicators from that data.";

interface ViewProps {
  scope: Scope;
  /**
   * Takes the whole target, not a change to the current one: a field that is left out is dropped
   * from the scope.
   */
  onNavigate: (target: SubcategoryQuery) => void;
}

export function ResearchedCategoriesView({ scope, onNavigate }: ViewProps) {
  // The scope is part of the key, so each level has its own cache entry. `shownFilters` belongs to
  // `data`, and the two must be used together.
  const { data, shownFilters, updating, error, retry } = useListQuery(scope, {
    queryKey: qk.subcategories(scope),
    queryFn: () => endpoints.subcategories(scope),
  });
  // The breadcrumb stays outside the branches and follows the requested scope, so the user can
  // leave a level that fails or is still loading. An error takes precedence over data. Older
  // content is dimmed during an update, after a delay of 150 ms, so that quick answers don't
  // flicker. The boundary's key changes with the shown filters, which remounts the content: a
  // rendering error from one level doesn't stay on the next, and expanded lists start afresh.
  return (
    <section className="grid gap-4">
      <ScopeBreadcrumb scope={scope} onNavigate={onNavigate} />
      {error ? (
        <Panel title={getScopeName(scope)}>
          <ErrorState error={error} dataName={DATA_NAME} onRetry={retry} />
        </Panel>
      ) : data ? (
        <div
          aria-busy={updating || undefined}
          className={`grid gap-4 transition-opacity ${updating ? "opacity-60 delay-150" : ""}`}
        >
          <RetryErrorBoundary key={JSON.stringify(shownFilters)} contentName={DATA_NAME}>
            <LevelContent research={data} scope={shownFilters} onNavigate={onNavigate} />
          </RetryErrorBoundary>
        </div>
      ) : (
        <LoadingPlaceholders />
      )}
    </section>
  );
}

function LoadingPlaceholders() {
  // Six placeholder figures match the six figures of `SummaryPanel`, so the page shifts less when
  // the data arrives.
  return (
    <>
      {useLayout().layout === "aura" ? <FiguresSkeleton count={6} /> : <LoadingBlock />}
      <TableSkeleton rows={6} />
    </>
  );
}

/** `scope` is the level that `research` is for. The URL may already have a different one. */
function LevelContent({ research, scope, onNavigate }: ViewProps & { research: SubcategoryResearch }) {
  const { children, brands, score } = research;
  const { category, subcategory, brand } = scope;
  const name = getScopeName(scope);
  // Brands don't count here: a level with neither groups below it nor products shows the empty
  // state.
  if (children.length === 0 && research.products.length === 0) return <NothingObserved name={name} />;

  // Opening a group keeps the other filters. From category "Kitchen" with a brand set, opening
  // "Knives" gives category "Kitchen", subcategory "Knives" and the same brand. A subcategory is
  // the lowest level, so its children aren't listed. The second column exists only with a score,
  // and the weekly trends need at least one filter.
  return (
    <>
      <SummaryPanel research={research} scope={scope} />
      <div
        className={`grid items-start gap-4 ${score ? "@min-[68rem]/main:grid-cols-[minmax(0,1fr)_20rem]" : ""}`}
      >
        <div className="grid gap-4">
          {!subcategory && children.length > 0 && (
            <ObservedGroupTable
              title={category ? "Subcategories" : "Categories"}
              rows={children}
              onOpen={(child) =>
                onNavigate(category ? { category, subcategory: child, brand } : { category: child, brand })
              }
            />
          )}
          {brands.length > 0 && (
            <ObservedGroupTable
              listsBrands
              title="Brands"
              rows={brands}
              onOpen={(brandName) => onNavigate({ ...scope, brand: brandName })}
            />
          )}
        </div>
        {score && (
          <StickyColumn className="@max-[68rem]/main:static">
            <Panel title={`Opportunity score · ${name}`}>
              <FactorScore score={score} />
            </Panel>
          </StickyColumn>
        )}
      </div>
      <Distributions research={research} name={name} />
      {(category || subcategory || brand) && <WeeklyTrends research={research} />}
      <ObservedProductsTable research={research} />
      <Panel title="What this covers" bodyClassName="grid gap-2">
        <p className="text-copy text-ink-2">{research.coverage_note}</p>
        {research.unavailable && (
          <BulletList className="text-copy text-ink-2" items={Object.values(research.unavailable)} />
        )}
      </Panel>
    </>
  );
}

function SummaryPanel({
  research: { children, brands, products, median_bsr },
  scope,
}: {
  research: SubcategoryResearch;
  scope: Scope;
}) {
  // Has the same condition as the table of children in `LevelContent`, so the summary adds up the
  // rows that the user sees there.
  const hasSublevel = !scope.subcategory && children.length > 0;
  // Rolls up one grouping only. Adding children and brands together would count the same products
  // twice.
  const totals = rollUpRows(hasSublevel ? children : brands);
  // The product count uses `||` because the sum over no rows is 0, not null; the number of listed
  // products then stands in. The level's own median rank comes first, since the rolled-up one is
  // only a median of medians and can differ from it.
  return (
    <Panel title={`${getScopeName(scope)} at a glance`} description={DESCRIPTION}>
      <StatGrid cols={3}>
        <EntityStat label="Products observed" value={formatInteger(totals.products || products.length)} />
        <EntityStat label="Brands" value={formatInteger(brands.length)} />
        <EntityStat
          label="Average price"
          value={formatPrice(totals.avgPrice)}
          reason={MISSING_REASONS.price}
        />
        <EntityStat
          label="Average offers"
          value={totals.avgOffers?.toFixed(1)}
          reason={MISSING_REASONS.offers}
        />
        <EntityStat
          label="Amazon sells"
          value={formatPercent(totals.amazonPct, 0)}
          reason={MISSING_REASONS.amazon}
          note="Share of listings with Amazon as a seller"
        />
        <EntityStat
          label="Median sales rank"
          value={formatRank(median_bsr ?? totals.medianRank)}
          reason={MISSING_REASONS.rank}
          note="Demand indicator, not sales"
        />
      </StatGrid>
    </Panel>
  );
}

/**
 * Stands in for the whole level, including the summary, and offers two ways to start observing
 * products.
 */
const NothingObserved = ({ name }: { name: string }) => (
  <Panel title={name} description={DESCRIPTION}>
    <EmptyState
      title="No observed products yet"
      actions={
        <>
          <LinkButton href="/brands" size="sm">
            Research a brand
          </LinkButton>
          <LinkButton href="/research" size="sm">
            Product Research
          </LinkButton>
        </>
      }
    >
      Categories fill in as your workspace observes products on Amazon: brand research, Product Research and
      Seller Tracking all add to them.
    </EmptyState>
  </Panel>
);
