/*
 * Offers the profit exports and a link to the seller performance report for the selected period.
 * The dashboard query supplies the period details and tells whether there is anything to export;
 * choosing an entry starts a download through useExport, whose pending state locks the trigger and
 * shows a spinner. The report link stays available for an empty period, since only the export
 * entries are disabled then.
 */
import { ChevronDown, Download, FileText } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useExport } from "#ui/hooks/use-export.ts";
import { isValidProfitPeriod } from "#ui/money/profit-period.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import {
  fetchExport,
  getExportErrorMessage,
  getPerformanceReportUrl,
  PROFIT_EXPORTS,
  type ProfitExport,
} from "./profit-exports.ts";
import type { PeriodSelection } from "./profit-tabs.ts";
import { useOverviewDashboard } from "./use-profit-queries.ts";

export function ProfitExportMenu(selection: PeriodSelection) {
  const dashboard = useOverviewDashboard(selection);
  // Ignore the previous period's data, which the query still returns while another period loads.
  const data = dashboard.isPlaceholderData ? undefined : dashboard.data;
  // Tests strictly for false, so the entries stay enabled while the data is still loading;
  // fetchExport then gets an undefined period along with the selection.
  const isEmpty = data?.has_data === false;
  // An entry with a table is named after it, so a table called "orders" would give
  // profit-orders.csv; one without a table gets the fixed name.
  const download = useExport({
    send: (entry: ProfitExport) => fetchExport(entry, selection, data?.period),
    getFileName: ({ table }) => (table ? `profit-${table}.csv` : "zanquill-product-profitability.csv"),
    errorMessage: (error) => getExportErrorMessage(error),
  });
  // The trigger is locked during a download, so a second cannot be started from the menu, and also
  // for an invalid range, which neither an export nor the report link could use.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={download.pending || !isValidProfitPeriod(selection.range)}>
        <Button variant="secondary" size="sm" aria-busy={download.pending || undefined}>
          {download.pending ? <Spinner /> : <Download aria-hidden="true" />}
          <span className="@max-3xl/main:sr-only">Export</span>
          <ChevronDown aria-hidden="true" className="text-ink-3 @max-3xl/main:hidden" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-64">
        {isEmpty ? (
          <p data-testid="export-nothing" className="px-2 py-1.5 text-ink-3 text-label">
            Nothing posted in this period, so there is nothing to export yet.
          </p>
        ) : (
          data?.period.data_incomplete && (
            <p className="px-2 py-1.5 text-ink-3 text-label">
              Leaves out the last days of the period, which Amazon hasn't posted yet.
            </p>
          )
        )}
        {PROFIT_EXPORTS.map((entry) => (
          <DropdownMenuItem key={entry.id} disabled={isEmpty} onSelect={() => download.run(entry)}>
            {entry.label}
          </DropdownMenuItem>
        ))}
        <DropdownMenuSeparator />
        <DropdownMenuItem asChild>
          <Link href={getPerformanceReportUrl(selection.range, data?.period)}>
            <FileText aria-hidden="true" />
            Seller performance report…
          </Link>
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
