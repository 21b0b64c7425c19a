/*
 * Scans for products whose Amazon price dropped and lists them in a table, beside a panel of
 * settings. The typed settings are turned into a request on each render; a debounced run sends it
 * together with the user's IP-risk filter, and the token hook supplies the confirmation dialog. A
 * finished scan is kept in state and feeds the table, the description and the footer. While the
 * last run has an error, the earlier scan's rows are hidden but the scan itself stays in state.
 */
import { Radar, RotateCw } from "lucide-react";
import { useMemo, useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaPriceDrop, KeepaPriceDropScan } from "#core/api/records/keepa.ts";
import { ipRiskHiddenMessage } from "#features/ip-risk/list-filter.ts";
import { ipRiskFilterParams } from "#features/ip-risk/settings.ts";
import { useIpRiskSettings } from "#features/ip-risk/use-ip-risk-settings.ts";
import { formatCount, formatCurrency, formatDateTime, parseServerTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { TableViewOptions } from "#ui/table/table-view-options.tsx";
import { ExplorerLayout, ResultsPanel } from "../explorer/explorer-layout.tsx";
import { useDebouncedRun } from "../explorer/use-debounced-run.ts";
import { getPriceRangeError } from "../filter-number.ts";
import { KeepaValue } from "../rows/keepa-facts.tsx";
import { createProductColumn, SAVE_COLUMN } from "../rows/product-columns.tsx";
import { useKeepaTokenConfirm } from "../use-keepa-token-confirm.tsx";
import { DEFAULT_SETTINGS, toScanRequest } from "./scan-settings.ts";
import { ScanSettingsPanel } from "./scan-settings-panel.tsx";

/**
 * Used for both sorting and display, so the order of the "Updated" column matches the times it
 * shows. An absent time becomes null.
 */
const getUpdateTime = ({ last_update }: KeepaPriceDrop) =>
  last_update ? parseServerTime(last_update) : null;

const COLUMNS: DataTableColumn<KeepaPriceDrop>[] = [
  {
    id: "price",
    header: "Current price ($)",
    label: "Current price",
    width: 128,
    numeric: true,
    sortable: true,
    // Sorts by the raw price, because the formatted text would sort by its characters.
    sortValue: (row) => row.current_price,
    cell: (row) => <KeepaValue value={formatCurrency(row.current_price)} unknownReason="No current offer" />,
  },
  {
    id: "drop",
    header: "Drop (%)",
    label: "Drop",
    width: 96,
    numeric: true,
    sortable: true,
    // The value is sorted as received and the minus sign is only added for display: 25 is shown as
    // "−25%". With the table's default descending sort, the biggest drop comes first.
    sortValue: (row) => row.drop_pct,
    cell: ({ drop_pct }) => (
      <KeepaValue
        value={
          typeof drop_pct === "number" ? (
            <span className="font-semibold text-positive">−{drop_pct}%</span>
          ) : null
        }
      />
    ),
  },
  {
    id: "updated",
    header: "Updated",
    width: 180,
    priority: "medium",
    sortable: true,
    sortValue: getUpdateTime,
    className: "text-ink-2",
    cell: (row) => (
      <KeepaValue value={formatDateTime(getUpdateTime(row))} unknownReason="Keepa gave no time" />
    ),
  },
];

/**
 * Settings and results live in this component, so they are lost when it unmounts. Opening a
 * product is left to the parent through onOpen.
 */
export function KeepaPriceDrops({ onOpen }: { onOpen: (asin: string) => void }) {
  const [settings, setSettings] = useState(DEFAULT_SETTINGS);
  const [scan, setScan] = useState<KeepaPriceDropScan>();
  const ipRisk = useIpRiskSettings();
  const ipFilter = ipRiskFilterParams(ipRisk.settings);
  // The IP-risk filter is part of the key as well as the request, so runs with different filters
  // are told apart. In the request it is spread after the body and would override fields of the
  // same name.
  const { run, pending, error, dialog } = useKeepaTokenConfirm(
    {
      key: ["keepa", "deals", ipFilter],
      send: (body: ReturnType<typeof toScanRequest>, confirm) =>
        keepaApi.deals({ ...body, ...ipFilter, confirm }),
    },
    setScan,
  );
  // The error comes first, because an earlier scan can still be in state after a later run has
  // failed.
  const resultsScroll = useScrollToResults<HTMLDivElement>(error ?? scan);
  const request = toScanRequest(settings);
  // Undefined means that the range is fine. Otherwise this text disables the button and becomes
  // its tooltip, and the retry action is withheld.
  const priceError = getPriceRangeError(settings);
  // The scroll helper has to be told about the run before it starts, so that it's ready when the
  // results arrive.
  function startScan(options: { isUserStarted: boolean }): void {
    resultsScroll.expectResults(options);
    void run(request);
  }
  // The last argument stays false until the IP-risk settings have loaded and while the price range
  // has an error. A scan before that would use a filter that isn't the user's own.
  const scanNow = useDebouncedRun(request, 700, startScan, ipRisk.isReady && !priceError);

  const { filter } = ipRisk.settings;
  // Keeps the same column array between renders. A parent that passes a new onOpen function each
  // time defeats this, and the columns are then rebuilt on every render.
  const columns = useMemo(
    () => [{ ...createProductColumn(onOpen, filter), minWidth: 260 }, ...COLUMNS, SAVE_COLUMN],
    [onOpen, filter],
  );
  // Rows from an earlier scan would look like the result of the failed one, so they are left out.
  // The button and the toolbar still use the stored scan, which is why the button keeps saying
  // "Recheck".
  const currentScan = error ? undefined : scan;
  // Optional chaining covers both a missing scan and a scan without filter information; either
  // way, the count is 0 and no note appears.
  const hiddenCount = currentScan?.ip_filter?.hidden ?? 0;
  // Waiting for the IP-risk settings counts as busy too, so the button shows loading even before
  // the first request.
  const isBusy = pending || !ipRisk.isReady;

  const scanButton = (
    <Button
      variant="keepa"
      disabled={isBusy || priceError !== undefined}
      loading={isBusy}
      title={priceError}
      onClick={scanNow}
    >
      {scan ? <RotateCw aria-hidden="true" /> : <Radar aria-hidden="true" />}
      {scan ? "Recheck" : "Scan"}
    </Button>
  );
  return (
    <ExplorerLayout
      resultsRef={resultsScroll.resultsRef}
      filters={
        <ScanSettingsPanel
          settings={settings}
          onChange={(change) => setSettings({ ...settings, ...change })}
          button={scanButton}
        />
      }
    >
      <ResultsPanel
        className="relative"
        title="Price drops"
        description={
          currentScan
            ? `${formatCount(currentScan.rows.length, "price drop")}, biggest first`
            : "Products whose price fell by at least the drop you set."
        }
        footer={currentScan?.note}
      >
        <DataTable<KeepaPriceDrop>
          id="keepa.deals"
          caption="Amazon price drops"
          noun="price drop"
          rows={currentScan?.rows ?? []}
          rowKey={({ asin }) => asin}
          columns={columns}
          defaultSort={{ id: "drop", dir: "desc" }}
          onRowOpen={({ asin }) => onOpen(asin)}
          loading={isBusy && !currentScan}
          refetching={pending}
          error={error}
          onRetry={priceError ? undefined : scanNow}
          note={hiddenCount > 0 && <span role="status">{ipRiskHiddenMessage(hiddenCount, filter)}</span>}
          toolbar={
            scan && (
              <div className="absolute top-4 right-panel aura:top-5">
                <TableViewOptions />
              </div>
            )
          }
          filtered={scan !== undefined}
          empty={{
            firstRun: (
              <EmptyState title="Nothing scanned yet">
                Press Scan to see the products whose price fell.
              </EmptyState>
            ),
            noMatches: (
              <NoMatches>
                No price drops match. Lower the minimum drop or widen the price range; the scan runs again.
              </NoMatches>
            ),
          }}
        />
      </ResultsPanel>
      {dialog}
    </ExplorerLayout>
  );
}
