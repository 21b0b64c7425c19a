/*
 * Turns the state of a product search into one view: a skeleton, an error with a retry, a prompt
 * to start the Amazon search, or the results next to a details pane. The selected ASIN lives in
 * `SearchResults`, above the switch, so it outlasts a change to loading and back while this
 * component stays mounted. `Results` looks that ASIN up in the current items and hands the setter
 * to both the table and the split view's close control.
 */
import { useState } from "react";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { usePastDate } from "#features/profit/past-analysis.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Section } from "#ui/page/section.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { formatLimitNote } from "#ui/product/found-products.ts";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import type { ProductSearch } from "./lookup.ts";
import { ProductInspector } from "./product-inspector.tsx";
import { ResultsTable } from "./results-table.tsx";
import type { SearchState } from "./use-product-search.ts";

interface SearchResultsProps {
  search: ProductSearch;
  state: SearchState;
  onSearch: () => void;
}

export function SearchResults({ search, state, onSearch }: SearchResultsProps) {
  const [selectedAsin, setSelectedAsin] = useState<string | null>(null);
  // The cases cover each member of `SearchState`, so there is no default. A new status needs its
  // own case here, or the component returns undefined.
  switch (state.status) {
    case "loading":
      return <TableSkeleton rows={6} />;
    case "failed":
      return <ErrorState dataName="the search results" error={state.error} onRetry={state.retry} />;
    case "never":
      return (
        <Panel title="Results">
          <EmptyState
            title={`“${search.q}” hasn't been searched on Amazon yet`}
            actions={
              <Button type="button" variant="primary" size="sm" onClick={onSearch}>
                Search Amazon
              </Button>
            }
          >
            Nothing is sent to Amazon until you search. A search uses your Amazon seller account's catalog
            lookup.
          </EmptyState>
        </Panel>
      );
    case "found":
      return (
        <Results
          search={search}
          result={state.result}
          selectedAsin={selectedAsin}
          onSelect={setSelectedAsin}
        />
      );
  }
}

/**
 * The key combines the identifier type and the query, so the same text searched as two types gives
 * two different keys.
 */
const toSavedSearch = ({ q, idType }: ProductSearch): SavedItemInput => ({
  entity_type: "search",
  entity_key: `research:${idType}:${q}`,
  label: `Product search: ${q}`,
  data: { q, id_type: idType },
  shared: false,
});

function useResultsDescription({
  detected_type,
  normalized,
  query,
  source,
  items,
}: ProductSearchResult): string {
  // The first item's date stands for the whole result. With no items it is undefined, but
  // `usePastDate` still has to run because hooks can't be skipped, so it gets an empty string. The
  // `asOf &&` test then keeps the date out of the text.
  const asOf = items[0]?.provenance.as_of;
  const pastDay = usePastDate({ retrieved_at: asOf ?? "" });
  const type = detected_type === "KEYWORD" ? "keyword" : detected_type;
  const normalizedNote = normalized === query ? "" : ` (normalized to ${normalized})`;
  return joinWithDots(
    `Searched as ${type}${normalizedNote}${asOf && pastDay ? ` ${pastDay}` : ""}`,
    `source: ${source}`,
    formatLimitNote(items.length),
  );
}

interface ResultsProps {
  search: ProductSearch;
  result: ProductSearchResult;
  /** The ASIN of the product in the details next to the list. */
  selectedAsin: string | null;
  onSelect: (asin: string | null) => void;
}

function Results({ search, result, selectedAsin, onSelect }: ResultsProps) {
  const { items } = result;
  // Undefined if nothing is selected or if the selected product isn't among these items. The
  // inspector is then empty and its label falls back to “Details”, even though `selectedAsin`
  // keeps its value.
  const selectedItem = items.find(({ asin }) => asin === selectedAsin);
  // Built before the check for an empty list, because `useResultsDescription` calls a hook and
  // must run on both paths. The empty panel and the section share this heading.
  const headingProps = {
    title: `${formatCount(items.length, "result")} for “${search.q}”`,
    description: useResultsDescription(result),
    actions: <SaveToFolderButton item={toSavedSearch(search)} label="Save search" />,
  };
  if (items.length === 0) {
    return (
      <Panel {...headingProps}>
        <EmptyState title={`No products match “${search.q}”`}>
          Check the identifier for typos, choose a different “Search as” type, or try a few keywords instead.
        </EmptyState>
      </Panel>
    );
  }
  return (
    <Section {...headingProps} headingAs="h2">
      <SplitView
        storageKey="research-results"
        inspectorLabel={selectedItem ? `Details: ${selectedItem.asin}` : "Details"}
        onClose={() => onSelect(null)}
        list={<ResultsTable items={items} selectedAsin={selectedAsin} onSelect={onSelect} />}
        inspector={selectedItem && <ProductInspector item={selectedItem} />}
      />
    </Section>
  );
}
