/*
 * Shows today's budgets as meters, the limits for single requests and, if the user may use it, the
 * check of Keepa's token bucket. It keeps no state: all figures come from `status`, and
 * `onCheckBucket` asks the parent for a new status, whose `tokens` fill the text beside the
 * button.
 */
import { RefreshCw } from "lucide-react";
import type { KeepaTokenStatus } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { UsageBar } from "../parts/usage-bar.tsx";
import { type KeepaBudgetLine, keepaBudgetLines } from "./keepa-tokens.ts";

export function KeepaBudgets({ status, onCheckBucket }: { status: KeepaTokenStatus; onCheckBucket(): void }) {
  // Either can be absent, and its paragraph is then left out. An error in `tokens` takes the place
  // of the figures. Otherwise missing figures are filled in: 120 tokens without a refill rate read
  // "120 tokens left · refills ?/min".
  const { scheduled, tokens } = status;
  // The service leaves out Zanquill's total usage if the user can't check the token bucket.
  const canCheckBucket = "global" in status.usage_today;
  // The meters' layout depends on the width of their container, not of the window. It starts with
  // two columns and becomes one row with equal columns, so it works for any number of lines from
  // `keepaBudgetLines`.
  return (
    <div className="grid gap-4 text-copy text-ink-2">
      <div className="@container">
        <div className="grid grid-cols-2 gap-x-8 gap-y-4 @2xl:auto-cols-fr @2xl:grid-flow-col @2xl:grid-cols-none">
          {keepaBudgetLines(status).map((line) => (
            <KeepaBudgetMeter key={line.label} {...line} />
          ))}
        </div>
      </div>
      <div className="grid gap-1">
        <p>
          Requests estimated above {status.confirm_above_tokens} tokens ask first · up to{" "}
          {status.max_per_page} Product Finder results per page · {status.max_bulk_asins} ASINs per bulk
          request.
        </p>
        {scheduled && (
          <p role="status">
            <span className={scheduled.paused ? "text-warning" : undefined}>
              Scheduled checks{scheduled.paused && ": paused for today"}
            </span>{" "}
            · This workspace used {formatInteger(scheduled.workspace_used_today)} tokens on them today.{" "}
            {scheduled.note}
          </p>
        )}
      </div>
      {canCheckBucket && (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <Button size="sm" variant="secondary" disabled={!status.available} onClick={onCheckBucket}>
            <RefreshCw aria-hidden="true" />
            Check Keepa's token bucket (free)
          </Button>
          {tokens && (
            <p>
              {tokens.error ||
                `${formatInteger(tokens.tokens_left ?? 0)} tokens left · refills ${tokens.refill_rate_per_minute ?? "?"}/min`}
            </p>
          )}
        </div>
      )}
    </div>
  );
}

/**
 * `limit` can be 0 here, because `keepaBudgetLines` turns an empty value into 0.
 */
const KeepaBudgetMeter = ({ label, used, limit }: KeepaBudgetLine) => (
  <div className="grid content-start gap-1.5">
    <p className="text-label">{label}</p>
    <p className="text-ink-3">
      <span className={`${FIGURE_STYLE} text-stat`}>{formatInteger(used)}</span> of {formatInteger(limit)}
    </p>
    <UsageBar isMeter label={`${label}: ${used} of ${limit} tokens`} used={used} limit={limit} />
  </div>
);
