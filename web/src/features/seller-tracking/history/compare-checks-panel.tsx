/*
 * Compares a seller's latest storefront check with an earlier one and shows what changed. The
 * select sets the ID of the earlier check, which is part of the query key, so each choice loads
 * and caches its own comparison. Without a choice the ID is null, which stands for the check just
 * before the latest. The loaded comparison is shown as figures, three lists of products, a
 * category chart and notes.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontCheck, StorefrontCompare } from "#core/api/records/seller-tracking.ts";
import { EntityBarChart } from "#features/sellers/entity-charts.tsx";
import { formatDate, formatInteger } from "#shared/format.ts";
import { NativeSelect } from "#ui/controls/native-select.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Panel, PanelSubhead } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { StorefrontAsinSection } from "./storefront-asin-section.tsx";
import { topCategories } from "./top-categories.ts";

/**
 * Labels for the options of the select. A trigger missing from this map is shown there as its raw
 * value.
 */
const CHECK_TRIGGER_LABELS = new Map([
  ["import", "Imported"],
  ["manual", "Manual"],
  ["schedule", "Scheduled"],
]);

export function CompareChecksPanel({
  competitorId,
  checks,
}: {
  competitorId: string;
  /**
   * Must be ordered from newest to oldest, because the code below drops the first two usable
   * checks as the latest and the one before. Checks with another status are filtered out first and
   * don't count towards those two. For example, usable checks E, D, C, B, A leave C, B and A to
   * choose from; with two or fewer, the select is hidden.
   */
  checks: readonly StorefrontCheck[];
}) {
  // Leave out the latest check and the one before, because they are compared by default.
  const olderChecks = checks.filter(({ status }) => status === "ok" || status === "baseline").slice(2);
  const [selectedId, setSelectedId] = useState("");
  // Looks the choice up in the current options. If nothing is chosen, or the chosen check is no
  // longer among them, this is null, so the select and the request both return to the default
  // comparison.
  const sinceId = olderChecks.find(({ id }) => id === selectedId)?.id ?? null;
  const {
    data: comparison,
    error,
    refetch,
  } = useQuery({
    queryKey: qk.storefrontCompare(competitorId, sinceId),
    queryFn: () => endpoints.storefrontCompare(competitorId, sinceId),
  });

  // The key gives the view a new instance for each chosen check, so state inside it, such as in
  // its product sections, doesn't carry over to another comparison. The comparison is tested
  // before the error, so a failed refresh doesn't hide figures that are already loaded.
  return (
    <Panel
      title="Compare checks"
      description="What this seller added or removed since an earlier check, and where it overlaps with your leads and watchlists."
      actions={
        olderChecks.length > 0 && (
          <NativeSelect
            aria-label="Compare the latest check with"
            className="w-auto"
            value={sinceId ?? ""}
            onChange={(event) => setSelectedId(event.target.value)}
          >
            <option value="">With the check before</option>
            {olderChecks.map(({ id, observed_at, trigger }) => (
              <option key={id} value={id}>
                With {formatDate(observed_at)} ({CHECK_TRIGGER_LABELS.get(trigger) ?? trigger})
              </option>
            ))}
          </NativeSelect>
        )
      }
    >
      {comparison ? (
        <StorefrontCompareView key={sinceId} comparison={comparison} />
      ) : error ? (
        <ErrorState error={error} onRetry={refetch} dataName="the comparison" />
      ) : (
        <TableSkeleton rows={4} />
      )}
    </Panel>
  );
}

function StorefrontCompareView({ comparison }: { comparison: StorefrontCompare }) {
  // Without a time for the latest check there is nothing to show yet, not even a baseline, so this
  // returns before any figures are read.
  if (!comparison.observed_at) {
    return (
      <EmptyState title="Not checked yet">
        Use <strong className="font-semibold">Check storefront now</strong>, or wait for the next scheduled
        check. The first check is the baseline; new and removed products appear from the next one.
      </EmptyState>
    );
  }
  // The time of the previous check is missing if the latest check is the first one. The text then
  // says that there is nothing to compare, and the rest of the view still shows the current
  // products.
  const { previous_observed_at: previousCheckAt, new_asins, removed_asins, notes } = comparison;
  // The New and Removed figures are the lengths of the lists shown below them, so the two agree.
  // Removed products can't be saved from their section, because allowSave is false there. Each
  // note's text is its key, so the notes of one comparison must differ from each other.
  return (
    <div className="@container grid gap-4">
      <p className="text-copy text-ink-2">
        Latest check <RelativeTime timestamp={comparison.observed_at} />{" "}
        {previousCheckAt ? (
          <>
            · compared with the check <RelativeTime timestamp={previousCheckAt} />
          </>
        ) : (
          "· the first check, nothing to compare yet"
        )}
      </p>
      <SummaryBand
        label="The comparison in figures"
        className="grid grid-cols-2 gap-x-4 @xl:grid-cols-[repeat(5,auto)]"
      >
        <HeroMetric label="Products" value={formatInteger(comparison.total_asins)} />
        <Metric label="New" value={formatInteger(new_asins.length)} detail="since that check" />
        <Metric label="Removed" value={formatInteger(removed_asins.length)} detail="since that check" />
        <Metric label="In your leads" value={formatInteger(comparison.overlap_leads.length)} />
        <Metric label="On your watchlists" value={formatInteger(comparison.overlap_watchlists.length)} />
      </SummaryBand>
      <div className="grid gap-x-6 gap-y-3 @2xl:grid-cols-3">
        <StorefrontAsinSection
          title="Opportunities"
          asins={comparison.opportunities}
          comparison={comparison}
          emptyMessage="Nothing flagged. Opportunities are products this seller carries that you don't track yet."
        />
        <StorefrontAsinSection
          title="New products"
          asins={new_asins}
          comparison={comparison}
          emptyMessage="No new products since that check."
        />
        <StorefrontAsinSection
          title="Removed products"
          asins={removed_asins}
          comparison={comparison}
          emptyMessage="Nothing removed since that check."
          allowSave={false}
        />
      </div>
      <section>
        <PanelSubhead>Category mix</PanelSubhead>
        <CategoryMixChart {...comparison} />
      </section>
      {notes.length > 0 && (
        <ul aria-label="Notes about this comparison" className="grid gap-0.5 text-ink-3 text-label">
          {notes.map((note) => (
            <li key={note}>{note}</li>
          ))}
        </ul>
      )}
    </div>
  );
}

/**
 * Gets the whole comparison as props. Categories may be known for only some of the products, so
 * the caption gives both numbers.
 */
function CategoryMixChart({ categories, categories_enriched, total_asins }: StorefrontCompare) {
  const rows = topCategories(categories);
  // Returns a text instead of a chart without bars.
  if (rows.length === 0)
    return (
      <p className="text-ink-3 text-label">
        No category information for these products yet. Categories appear once the provider reports them.
      </p>
    );
  // Each bar gets 28px of height, plus 16px for the chart, but the chart is at least 120px high: 3
  // rows would need 100 and get 120, while 5 rows get 156. The label repeats the name and count of
  // each row for users who can't see the bars.
  return (
    <figure className="grid gap-2">
      <figcaption className="text-ink-3 text-label">
        Categories known for {formatInteger(categories_enriched)} of {formatInteger(total_asins)} products.
      </figcaption>
      <EntityBarChart
        horizontal
        data={rows}
        xKey="name"
        yKey="count"
        name="Products"
        tone="azure"
        barSize={12}
        labelWidth={130}
        height={Math.max(120, 28 * rows.length + 16)}
        ariaLabel={`Category mix: ${rows.map(({ name, count }) => `${name} ${count}`).join(", ")}`}
      />
    </figure>
  );
}
