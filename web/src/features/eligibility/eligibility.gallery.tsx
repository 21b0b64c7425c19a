/*
 * Shows the eligibility components with sample data, without calling the real service. The long
 * table uses the real `useEligibilityCells` hook with a sample API that answers after a delay and
 * counts its requests, which makes visible how few are sent while scrolling. The bulk check
 * components get fixed run objects instead, one for each phase to show. The badges and inventory
 * cells are drawn from a few constant items.
 */
import { useMemo, useState } from "react";
import type { EligibilityItem } from "#core/api/records/eligibility.ts";
import { Specimen } from "#ui/gallery/specimen.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { BulkCheckButton } from "./bulk-check-button.tsx";
import { BulkCheckProgress } from "./bulk-check-progress.tsx";
import { eligibilityCellSortKey } from "./cell-status.ts";
import { EligibilityBadge } from "./eligibility-badge.tsx";
import { EligibilityCell, EligibilityRecheckBar, ProductEligibilityLine } from "./eligibility-cell.tsx";
import { EligibilityFilterChips } from "./eligibility-filter-chips.tsx";
import { InventoryEligibilityCell } from "./inventory-eligibility-cell.tsx";
import type { BulkCheckRun, BulkCheckRunState } from "./use-bulk-eligibility-run.ts";
import { type EligibilityCellsApi, useEligibilityCells } from "./use-eligibility-cells.ts";
import { countByEligibility, type EligibilityFilter, eligibilityStateOf } from "./vocabulary.ts";

/**
 * The last four digits run from 0000 to 1999. The sample API reads them back to choose its answer.
 */
const ASINS = Array.from({ length: 2000 }, (_, n) => `B0SAMP${String(n).padStart(4, "0")}`);

/**
 * All items share one ASIN until the sample API replaces it. Only eligible items aren't fresh, so
 * the inventory cell for that state shows its hint to re-check.
 */
const createItem = (state: EligibilityItem["state"], reason: string | null = null): EligibilityItem => ({
  asin: "B0SAMP0000",
  state,
  reason,
  approval_url: state === "approval_required" ? "https://example.com/approval" : null,
  checked_at: state === "not_checked" ? null : "2026-03-01T12:00:00Z",
  fresh: state !== "eligible",
});
const UNCHECKED = createItem("not_checked");
const GATED = createItem("approval_required", "You need approval to list Lumen Trail products.");
const SAMPLE_ITEMS = [
  createItem("eligible"),
  GATED,
  createItem("not_eligible", "Amazon isn't taking applications for this brand."),
  createItem("unknown", "Amazon gave no answer for this product."),
];

/** Responds with a delay, like the service. Every third product has never been checked. */
function createSampleApi(onRequest: () => void): EligibilityCellsApi {
  // Counts the request when it starts, not when it is answered.
  const respond = async (ms: number, asins: string[], isLive: boolean) => {
    onRequest();
    await new Promise((resolve) => setTimeout(resolve, ms));
    const items = asins.map((asin) => {
      const n = Number(asin.slice(-4));
      // Remainders 0 to 3 pick a sample item, and 4 to 6 fall back to eligible. Product 8 gets the
      // gated item at once (8 % 7 is 1). Product 9 is unchecked in storage (9 % 3 is 0) and turns
      // out not eligible only in a live check (9 % 7 is 2). `asin` comes last in the object, so it
      // overrides the shared one.
      return { ...(isLive || n % 3 > 0 ? (SAMPLE_ITEMS[n % 7] ?? createItem("eligible")) : UNCHECKED), asin };
    });
    return { items, amazon_connected: true, reason: null };
  };
  // A live check takes six times as long as a stored answer, which leaves time to see the pending
  // state.
  return { stored: (asins) => respond(200, asins, false), check: (asins) => respond(1200, asins, true) };
}

function LongTable() {
  const [requests, setRequests] = useState(0);
  // The updater form keeps the count right when several requests start before the next render.
  const elig = useEligibilityCells(ASINS, { api: createSampleApi(() => setRequests((count) => count + 1)) });
  // The cell and sort functions read from `elig`, so the columns are rebuilt when it changes.
  // Otherwise they would go on showing old statuses.
  const columns = useMemo(
    (): DataTableColumn<string>[] => [
      { id: "asin", header: "ASIN", cell: (asin) => asin, className: "font-mono", width: 160 },
      {
        id: "eligibility",
        header: "Eligibility",
        cell: (asin) => <EligibilityCell ref={elig.observe(asin)} cell={elig.cell(asin)} />,
        sortable: true,
        sortValue: (asin) => eligibilityCellSortKey(elig.cell(asin)),
      },
    ],
    [elig],
  );
  // `GATED` only lends its ASIN to the line at the top. That is product 0, which has no stored
  // answer (0 % 3 is 0) and is eligible in a live check (0 % 7 is 0).
  return (
    <div className="grid w-full gap-4">
      <ProductEligibilityLine asin={GATED.asin} cell={elig.cell(GATED.asin)} elig={elig} />
      <div className="flex items-center justify-between gap-4 text-ink-3 text-label">
        Requests so far: {requests}
        <EligibilityRecheckBar elig={elig} targets={ASINS.slice(0, 50)} />
      </div>
      <div className="max-h-96 overflow-y-auto [--app-header-h:0px]">
        <DataTable
          id="gallery.eligibility"
          caption="Products and their eligibility"
          columns={columns}
          rows={ASINS}
          rowKey={String}
        />
      </div>
    </div>
  );
}

/**
 * A run whose actions do nothing. The given fields override an idle state with 125 of 340 products
 * done, and `busy` follows the given phase, so `{}` yields an idle run.
 */
const createRun = (state: Partial<BulkCheckRunState>): BulkCheckRun => ({
  state: { phase: "idle", batchId: "sample", label: null, total: 340, done: 125, note: null, ...state },
  busy: state.phase === "checking",
  isRunning: () => false,
  start: async () => {},
  resume: async () => {},
  stop() {},
  reset() {},
});

function Demo() {
  // Changes only which chip is pressed; the cells below aren't filtered.
  const [filter, setFilter] = useState<EligibilityFilter>("all");
  // One item for each of five states. They have to differ, because the state serves as the React
  // key below.
  const items = [...SAMPLE_ITEMS, UNCHECKED];
  const rows = [{ asin: GATED.asin, seller_sku: "LT-01" }];
  return (
    <>
      <Specimen name="In a long table">
        <LongTable />
      </Specimen>
      <Specimen name="Badge">
        <EligibilityBadge status="eligible" />
        <EligibilityBadge status="restricted" />
        <EligibilityBadge size="md" />
      </Specimen>
      <Specimen name="In inventory">
        <EligibilityFilterChips
          value={filter}
          onChange={setFilter}
          counts={countByEligibility(items, eligibilityStateOf)}
        />
        <div className="flex w-full flex-wrap items-start gap-x-8 gap-y-4 text-copy">
          {items.map((item) => (
            <InventoryEligibilityCell key={item.state} item={item} canTrack />
          ))}
          <InventoryEligibilityCell
            item={{ ...GATED, approval_record_id: "sample", approval_state: "submitted" }}
          />
          <InventoryEligibilityCell hasAsin={false} />
        </div>
      </Specimen>
      <Specimen name="Bulk check">
        <BulkCheckButton rows={rows} run={createRun({})} canRun label="Check selling eligibility" />
        <BulkCheckButton rows={rows} run={createRun({})} canRun recheck label="Re-check" />
        <div className="grid w-full gap-3">
          <BulkCheckProgress run={createRun({ phase: "checking" })} />
          <BulkCheckProgress
            run={createRun({ phase: "stopped", needsConnection: true, note: "Amazon isn't connected" })}
          />
          <BulkCheckProgress run={createRun({ phase: "done" })} />
        </div>
      </Specimen>
    </>
  );
}

export default { title: "Eligibility", order: 205, Demo };
