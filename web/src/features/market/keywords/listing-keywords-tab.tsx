/*
 * Lays out the keywords tab: the listing analysis, and beside it in a wide main area the saved
 * lists and a panel about what the tool doesn't cover. The panels exchange no props. The analysis
 * and the saved lists meet only in the query they share.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { Panel } from "#ui/page/panel.tsx";
import { KeywordListsPanel } from "./keyword-lists-panel.tsx";
import { ListingKeywordAnalysisPanel } from "./listing-keyword-analysis-panel.tsx";

export function ListingKeywordsTab() {
  return (
    <div className="grid items-start gap-4 @min-[68rem]/main:grid-cols-[minmax(0,1fr)_24rem]">
      <ListingKeywordAnalysisPanel />
      <div className="grid gap-4">
        <KeywordListsPanel canEdit={useCanEdit()} />
        <KeywordGapsPanel />
      </div>
    </div>
  );
}

/**
 * A key that is missing here is shown as it is, so a new gap still appears.
 */
const KEYWORD_GAP_LABELS = new Map([
  ["search_volume", "Search volume"],
  ["reverse_asin", "Reverse-ASIN keyword rankings"],
  ["competitor_ads", "Competitors' advertising"],
]);

function KeywordGapsPanel() {
  const { data: gaps } = useQuery({ queryKey: qk.keywordGaps, queryFn: endpoints.keywordGaps });
  // Covers loading and failure alike: the panel is only extra information, so it stays away
  // without a message.
  if (!gaps) return null;
  return (
    <Panel title="Not part of this tool">
      <dl className="grid gap-3">
        {Object.entries(gaps).map(([key, sentence]) => (
          <div key={key}>
            <dt className="font-medium text-copy text-ink">{KEYWORD_GAP_LABELS.get(key) ?? key}</dt>
            <dd className="text-ink-3 text-label">{String(sentence)}</dd>
          </div>
        ))}
      </dl>
    </Panel>
  );
}
