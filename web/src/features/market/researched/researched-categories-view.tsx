import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SubcategoryQuery, SubcategoryResearch } from "#core/api/records/market.ts";
import { EntityStat } from "#features/sellers/entity-parts.tsx";
import { formatInteger, formatPercent } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Bullets } from "#ui/display/bullets.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { useListAnswer } from "#ui/hooks/use-list.ts";
import { useLayout } from "#ui/layout/store.ts";
import { FactorScore } from "#ui/money/score.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { Contained } from "#ui/status/contained.tsx";
import { FiguresSkeleton, LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { dollars, MISSING, rankText } from "./figures.tsx";
import { ObservedGroupTable } from "./observed-group-table.tsx";
import { ObservedProductsTable } from "./observed-products-table.tsx";
import { rollUpRows } from "./roll-up.ts";
import { type Scope, scopeName } from "./scope.ts";
import { ScopeBreadcrumb } from "./scope-breadcrumb.tsx";
import { Distributions, WeeklyTrends } from "./scope-charts.tsx";

const THING = "your researched categories";
const DESCRIPTION =
  "Only the categories of products your workspace has researched on Amazon, with competition, price and sales-rank indicators from that data.";

interface ViewProps {
  scope: Scope;
  onNavigate: (target: SubcategoryQuery) => void;
}

export function ResearchedCategoriesView({ scope, onNavigate }: ViewProps) {
  const { answer, shown, updating, error, retry } = useListAnswer(scope, {
    queryKey: qk.subcategories(scope),
    queryFn: () => endpoints.subcategories(scope),
  });
  return (
    <section className="grid gap-4">
      <ScopeBreadcrumb scope={scope} onNavigate={onNavigate} />
      {error ? (
        <Panel title={scopeName(scope)}>
          <ErrorState error={error} thing={THING} onRetry={retry} />
        </Panel>
      ) : answer ? (
        <div
          aria-busy={updating || undefined}
          className={`grid gap-4 transition-opacity ${updating ? "opacity-60 delay-150" : ""}`}
        >
          <Contained key={JSON.stringify(shown)} thing={THING}>
            <Level answer={answer} scope={shown} onNavigate={onNavigate} />
          </Contained>
        </div>
      ) : (
        <Placeholders />
      )}
    </section>
  );
}

function Placeholders() {
  return (
    <>
      {useLayout().layout === "aura" ? <FiguresSkeleton count={6} /> : <LoadingBlock />}
      <TableSkeleton rows={6} />
    </>
  );
}

/** `scope` is the level that `answer` is for. The URL may already have a different one. */
function Level({ answer, scope, onNavigate }: ViewProps & { answer: SubcategoryResearch }) {
  const { children, brands, score } = answer;
  const { category, subcategory, brand } = scope;
  const name = scopeName(scope);
  if (children.length === 0 && answer.products.length === 0) return <NothingObserved name={name} />;

  return (
    <>
      <Glance answer={answer} scope={scope} />
      <div
        className={`grid items-start gap-4 ${score ? "@min-[68rem]/main:grid-cols-[minmax(0,1fr)_20rem]" : ""}`}
      >
        <div className="grid gap-4">
          {!subcategory && children.length > 0 && (
            <ObservedGroupTable
              title={category ? "Subcategories" : "Categories"}
              nodes={children}
              onOpen={(child) =>
                onNavigate(category ? { category, subcategory: child, brand } : { category: child, brand })
              }
            />
          )}
          {brands.length > 0 && (
            <ObservedGroupTable
              brandLinks
              title="Brands"
              nodes={brands}
              onOpen={(chosen) => onNavigate({ ...scope, brand: chosen })}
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
      <Distributions answer={answer} name={name} />
      {(category || subcategory || brand) && <WeeklyTrends answer={answer} />}
      <ObservedProductsTable answer={answer} />
      <Panel title="What this covers" bodyClassName="grid gap-2">
        <p className="text-copy text-ink-2">{answer.coverage_note}</p>
        {answer.unavailable && (
          <Bullets className="text-copy text-ink-2" items={Object.values(answer.unavailable)} />
        )}
      </Panel>
    </>
  );
}

function Glance({
  answer: { children, brands, products, median_bsr },
  scope,
}: {
  answer: SubcategoryResearch;
  scope: Scope;
}) {
  const total = rollUpRows(scope.subcategory || children.length === 0 ? brands : children);
  return (
    <Panel title={`${scopeName(scope)} at a glance`} description={DESCRIPTION}>
      <StatGrid cols={3}>
        <EntityStat label="Products observed" value={formatInteger(total.products || products.length)} />
        <EntityStat label="Brands" value={formatInteger(brands.length)} />
        <EntityStat label="Average price" value={dollars(total.avgPrice)} reason={MISSING.price} />
        <EntityStat label="Average offers" value={total.avgOffers?.toFixed(1)} reason={MISSING.offers} />
        <EntityStat
          label="Amazon sells"
          value={formatPercent(total.amazonPct, 0)}
          reason={MISSING.amazon}
          note="Share of listings with Amazon as a seller"
        />
        <EntityStat
          label="Median sales rank"
          value={rankText(median_bsr ?? total.medianRank)}
          reason={MISSING.rank}
          note="Demand indicator, not sales"
        />
      </StatGrid>
    </Panel>
  );
}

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
