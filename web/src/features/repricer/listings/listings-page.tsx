/*
 * Lays out the repricer's main page: header, summary figures, role note, listings table and CSV
 * sheet. A single `useRepricerTable` result feeds the header, the summary and the table, so
 * figures and rows come from the same dashboard response. The page itself holds only whether the
 * CSV sheet is open.
 */
import { FileSpreadsheet } from "lucide-react";
import { useState } from "react";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { FiguresSkeleton } from "#ui/status/loading.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { AutomationBadge } from "../parts/badges.tsx";
import { RepricerRoleNote } from "../parts/notices.tsx";
import { RepricerPageFrame } from "../parts/page-frame.tsx";
import { useRepricerRole } from "../parts/requests.ts";
import { isAutomationActive } from "../parts/vocabulary.ts";
import { AddStoredListingsButton } from "./add-stored-listings.tsx";
import { RepricerCsvSheet } from "./csv-sheet.tsx";
import { RepricerListingsTable } from "./listings-table.tsx";
import { useRepricerTable } from "./use-repricer-table.ts";

export function RepricerListingsPage() {
  const table = useRepricerTable();
  const [isCsvOpen, setCsvOpen] = useState(false);
  const { data } = table.list;
  // 0 means either that nothing has loaded yet or that the workspace has no listings. In both
  // cases the import note, the header's actions and the summary stay away.
  const listingCount = data?.counts.all ?? 0;
  const importAge = useAge(data?.last_listings_import_at);
  // A workspace without listings gets no actions in the header, even for a user who can write. The
  // table's first-run content offers "Add stored listings" there instead.
  const canEdit = useRepricerRole().canWrite && listingCount > 0;
  return (
    <RepricerPageFrame
      description="Your Amazon and Walmart listings with their Buy Box, stock, strategy and last price change. Choose a product for its competitors, history and settings."
      status={<AutomationBadge automation={data?.automation} />}
      note={listingCount > 0 && (importAge ? `Listings imported ${importAge}` : "No listings import yet")}
      secondaryActions={
        canEdit && (
          <Button variant="ghost" onClick={() => setCsvOpen(true)}>
            <FileSpreadsheet aria-hidden="true" />
            Bulk edit CSV
          </Button>
        )
      }
      primaryAction={canEdit && <AddStoredListingsButton existingCount={listingCount} />}
    >
      {table.list.loading && <FiguresSkeleton className="pb-2.5 aura:pb-3.5" />}
      {data && listingCount > 0 && <ListingsSummary {...data} />}
      <RepricerRoleNote />
      <RepricerListingsTable table={table} />
      <RepricerCsvSheet open={isCsvOpen} onOpenChange={setCsvOpen} />
    </RepricerPageFrame>
  );
}

/**
 * "Repricing on" shows at most one detail. Listings without limits come first; "Waiting to run"
 * appears only if there are none of those, at least one listing is enabled and automation isn't
 * active.
 */
function ListingsSummary({ counts, automation }: RepricerDashboard) {
  // The caller renders this only if `counts.all` is above 0, which keeps the division from giving
  // NaN. For example, 30 winning of 120 gives 25. The bar gets the exact share, and only the text
  // is rounded.
  const winningShare = (counts.winning * 100) / counts.all;
  return (
    <SummaryBand label="Repricer summary">
      <HeroMetric
        label="Winning the Buy Box"
        value={formatInteger(counts.winning)}
        tone={counts.winning > 0 ? "positive" : "neutral"}
        detail={`${Math.round(winningShare)}% of listings`}
      >
        <dd className="mt-1.5">
          <ProgressBar value={winningShare} aria-label="Share of listings winning the Buy Box" />
        </dd>
      </HeroMetric>
      <Metric
        label="Listings"
        value={formatInteger(counts.all)}
        detail={`${formatInteger(counts.amazon)} Amazon · ${formatInteger(counts.walmart)} Walmart`}
      />
      <Metric
        label="Repricing on"
        value={formatInteger(counts.enabled)}
        detail={
          counts.without_limits
            ? `${formatInteger(counts.without_limits)} lack min or max`
            : counts.enabled > 0 && !isAutomationActive(automation) && "Waiting to run"
        }
      />
      <Metric label="Priority repricing" value={formatInteger(counts.hyperdrive)} />
    </SummaryBand>
  );
}
