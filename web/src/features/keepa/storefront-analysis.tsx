/*
 * Lets the user enter a seller and optional sourcing filters, then shows a summary and a table of
 * that seller's listings. Typed inputs are turned into a request body on each render, and a
 * debounced runner sends it either by itself or when the button is pressed. The request goes
 * through a token confirmation hook, whose dialog is rendered here. The returned report feeds the
 * summary, the table and the action for saving listings to Leads.
 */
import { RotateCw, Store } from "lucide-react";
import { useState } from "react";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaStorefrontReport, KeepaStorefrontRequest } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { EmptyState, NoMatches } from "#ui/status/states.tsx";
import { ResultsPanel, ResultsToolbar } from "./explorer/explorer-layout.tsx";
import { useDebouncedRun } from "./explorer/use-debounced-run.ts";
import { useKeepaResultActions } from "./explorer/use-result-actions.tsx";
import { getPriceRangeError } from "./filter-number.ts";
import { KeepaDisclaimer } from "./keepa-notices.tsx";
import { KeepaRowsTable } from "./rows/keepa-rows-table.tsx";
import { StorefrontForm } from "./storefront/storefront-form.tsx";
import {
  isStorefrontSellerInput,
  parseCriteria,
  type StorefrontInputs,
} from "./storefront/storefront-inputs.ts";
import { StorefrontSummary } from "./storefront/storefront-summary.tsx";
import { useKeepaTokenConfirm } from "./use-keepa-token-confirm.tsx";

/** The button is enabled for any text of at least this length, even if it doesn't look like a seller ID or URL. */
const MIN_SELLER_LENGTH = 10;

interface KeepaStorefrontAnalysisProps {
  onOpen: (asin: string) => void;
  /** Only read on mount. To show another seller, change the `key`. */
  initialSeller?: string;
}

/** Analyzes a seller's storefront once, without tracking the seller. */
export function KeepaStorefrontAnalysis({ onOpen, initialSeller = "" }: KeepaStorefrontAnalysisProps) {
  // Holds the texts as typed; parsing happens below on each render, so half-finished input is
  // never rewritten under the user's cursor.
  const [inputs, setInputs] = useState<StorefrontInputs>({ seller: initialSeller, limit: 50, filters: {} });
  // Stays set while a recheck runs or after one fails, so the summary doesn't disappear. It also
  // switches the button from "Analyze storefront" to "Recheck".
  const [report, setReport] = useState<KeepaStorefrontReport>();
  const { run, pending, error, dialog } = useKeepaTokenConfirm(
    {
      key: ["keepa", "storefront"],
      // `confirm` is left out of the body type because the hook supplies it separately. Callers of
      // `run` therefore can't set it themselves.
      send: (body: Omit<KeepaStorefrontRequest, "confirm">, confirm) =>
        keepaApi.storefront({ ...body, confirm }),
    },
    setReport,
  );
  // `??` falls back to all rows only when `candidates` is null or undefined. An empty `candidates`
  // list stays empty, so filters that match nothing lead to the "No listings meet these filters"
  // message, not to the full storefront.
  const actions = useKeepaResultActions("storefront", report?.candidates ?? report?.rows);

  const { seller, limit } = inputs;
  const body = { seller, limit, criteria: parseCriteria(inputs.filters) };
  const priceError = getPriceRangeError(inputs.filters);
  // Stricter than the button, which only asks for `MIN_SELLER_LENGTH` characters. A 10-character
  // text can be sent by hand but doesn't start a run by itself, because a bare ID must have 13 to
  // 16 characters to match.
  const canAutoRun = isStorefrontSellerInput(seller) && !priceError;
  // The first argument has the seller trimmed, so spaces around it don't count as a different
  // input. `run` still gets `body` with the text as typed.
  const analyzeNow = useDebouncedRun({ ...body, seller: seller.trim() }, 800, () => run(body), canAutoRun);

  // After an error the old report no longer counts as current: the listing count and footer note
  // go away and the save button is told to be disabled, while the summary still shows the kept
  // report.
  const currentReport = error ? undefined : report;
  const count = actions.tableProps.rows.length;
  return (
    <div className="grid gap-4">
      <StorefrontForm
        inputs={inputs}
        onChange={(change) => setInputs({ ...inputs, ...change })}
        button={
          <Button
            variant="keepa"
            className="h-field"
            disabled={pending || seller.trim().length < MIN_SELLER_LENGTH || priceError !== undefined}
            loading={pending}
            title={priceError}
            onClick={analyzeNow}
          >
            {report ? <RotateCw aria-hidden="true" /> : <Store aria-hidden="true" />}
            {report ? "Recheck" : "Analyze storefront"}
          </Button>
        }
      />
      {dialog}
      {actions.dialog}
      {report || pending || error ? (
        <section aria-label="Storefront" className="grid gap-4">
          {report && <StorefrontSummary report={report} />}
          <ResultsPanel
            title="Listings"
            description={
              currentReport &&
              `${formatInteger(count)} ${currentReport.candidates ? "meet your sourcing filters" : "analyzed listings"}`
            }
            footer={
              currentReport && (
                <div className="grid gap-1">
                  <p>{currentReport.note} Find a source for it before buying.</p>
                  <KeepaDisclaimer />
                </div>
              )
            }
          >
            <KeepaRowsTable
              {...actions.tableProps}
              id="keepa.storefront"
              caption="Storefront listings"
              onOpen={onOpen}
              loading={pending && !currentReport}
              refetching={pending}
              error={error}
              onRetry={priceError ? undefined : analyzeNow}
              toolbar={
                report && (
                  <ResultsToolbar>
                    {actions.renderSaveAllButton(`Save ${count} to Leads`, !currentReport)}
                  </ResultsToolbar>
                )
              }
              empty={
                <NoMatches>
                  No listings meet these filters. Loosen the sourcing filters; the analysis runs again.
                </NoMatches>
              }
            />
          </ResultsPanel>
        </section>
      ) : (
        <EmptyState title="Analyze a seller's storefront">
          Paste a seller ID or storefront URL; the analysis starts by itself. You'll see what they list, their
          brands and categories, the overlap with your leads and watchlists, and which listings meet your
          sourcing filters.
        </EmptyState>
      )}
    </div>
  );
}
