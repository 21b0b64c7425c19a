/*
 * Shows the dashboard's KPIs in two groups: the headline figures in a fixed order, then the rest
 * in a compact grid. A KPI that neither key list names lands in the second group, so a new one
 * from the service appears without a change here. Without a dashboard, the same surface and grid
 * hold skeletons.
 */
import type { ProfitDashboard } from "#core/api/records/business-analytics.ts";
import { Surface } from "#ui/page/surface.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ProfitKpiTile } from "./kpi-tile.tsx";

/**
 * Sets both membership and order of the first group; the wide form of MAIN_GRID has four columns
 * to match these four keys.
 */
const KEY_FIGURE_KEYS = ["net_profit", "revenue", "margin_pct", "units"];

/** The figures to leave out here, because the profit and loss statement already shows them. */
const STATEMENT_KPI_KEYS = [
  "refunds",
  "fees_total",
  "fees_referral",
  "fees_fba",
  "fees_storage",
  "fees_other",
  "cogs",
  "ad_spend",
];

const MAIN_GRID = "grid grid-cols-2 gap-x-6 gap-y-5 @xl:grid-cols-[1.55fr_1.3fr_1fr_1fr] @5xl:gap-x-10";

export function ProfitKeyFigures({ dashboard }: { dashboard?: ProfitDashboard }) {
  if (!dashboard) {
    return (
      <Surface as="div" aria-busy="true" className="@container">
        <span className="sr-only">Loading figures…</span>
        <div className={MAIN_GRID}>
          {KEY_FIGURE_KEYS.map((key) => (
            <Skeleton key={key} className="h-40" />
          ))}
        </div>
        <Skeleton className="mt-6 h-16" />
      </Surface>
    );
  }
  const { kpis, provenance, totals } = dashboard;
  const tileProps = { currency: provenance.currency, missingCostUnits: Number(totals.missing_cost_units) };
  // Looks up by key instead of filtering kpis, which would keep the order of the data. From units,
  // refunds and revenue this gives revenue, then units; keys without a KPI are dropped.
  const mainKpis = KEY_FIGURE_KEYS.map((key) => kpis.find((kpi) => kpi.key === key)).filter(
    (kpi) => kpi !== undefined,
  );
  const otherKpis = kpis.filter(
    ({ key }) => !KEY_FIGURE_KEYS.includes(key) && !STATEMENT_KPI_KEYS.includes(key),
  );
  return (
    <Surface as="div" className="@container">
      <section aria-label="Key figures" className={MAIN_GRID}>
        {mainKpis.map((kpi) => (
          <ProfitKpiTile key={kpi.key} kpi={kpi} {...tileProps} />
        ))}
      </section>
      {otherKpis.length > 0 && (
        <section
          aria-label="More figures"
          className="mt-5 grid grid-cols-2 gap-x-6 gap-y-4 border-rule border-t pt-4 @md:grid-cols-3 @xl:grid-cols-5"
        >
          {otherKpis.map((kpi) => (
            <ProfitKpiTile key={kpi.key} kpi={kpi} compact {...tileProps} />
          ))}
        </section>
      )}
    </Surface>
  );
}
