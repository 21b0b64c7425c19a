/*
 * Small notices about Keepa's availability, token use and the meaning of its figures. The notice
 * that Keepa is off reads the shared status itself, while the token line depends only on the
 * `meta` it is given and renders nothing without it.
 */
import type { ReactNode } from "react";
import type { KeepaAnalysisMeta } from "#core/api/records/keepa.ts";
import { formatDateTime, formatInteger, parseServerTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Panel, PanelBody, PanelHeader } from "#ui/page/panel.tsx";
import { useKeepaStatus } from "./use-keepa-status.ts";

/**
 * Serves as both the visible title and the panel's accessible name.
 */
const OFF_TITLE = "Keepa isn't switched on for this workspace";

/** Only shown once Keepa is known to be off. */
export function KeepaOffNotice({ summary }: { summary?: ReactNode }) {
  const { data: status } = useKeepaStatus();
  // The status is undefined while it loads, so comparing with false keeps the notice from flashing
  // up before the answer is known.
  if (status?.available !== false) return null;
  return (
    <Panel role="status" aria-label={OFF_TITLE}>
      <PanelHeader
        title={OFF_TITLE}
        description={status.reason}
        className="last:pb-3 aura:last:pb-4"
        actions={
          <Button asChild size="sm">
            <Link href="/integrations">Integrations</Link>
          </Button>
        }
      />
      {summary && (
        <PanelBody>
          <p className="max-w-[90ch] text-copy text-ink-2">{summary}</p>
        </PanelBody>
      )}
    </Panel>
  );
}

/**
 * Cached answers are reported as 0 tokens, whatever the other counts say.
 */
function formatTokenUse({
  cached,
  cached_at,
  tokens_consumed,
  tokens_estimated,
  tokens_left,
}: KeepaAnalysisMeta) {
  if (cached) {
    const fetchTime = formatDateTime(cached_at && parseServerTime(cached_at));
    return `From cache (fetched ${fetchTime ?? "earlier"}) · 0 tokens`;
  }
  // The actual use comes before the estimate, and a use of 0 still counts as known. With no actual
  // figure and an estimate of 12, this says "12 used".
  const usedText = `Keepa tokens: ${tokens_consumed ?? tokens_estimated ?? "?"} used`;
  // Without a known balance, the "left" part is dropped.
  const tokensLeft = formatInteger(tokens_left);
  return tokensLeft ? `${usedText} · ${tokensLeft} left` : usedText;
}

/** Shows how many tokens a request cost. */
export const KeepaTokenLine = ({ meta }: { meta?: KeepaAnalysisMeta | null }) =>
  meta ? <span className="text-ink-3 text-label">{formatTokenUse(meta)}</span> : null;

export const KeepaDisclaimer = () => (
  <p className="max-w-[110ch] text-ink-3 text-label">
    Current values are Keepa's latest observation. Averages, volatility and trends are historical statistics.
    Sales rank is Amazon's relative ranking and “bought in past month” is Amazon's own bracketed figure (for
    example 1K+). Neither is an exact count of sales.
  </p>
);
