/*
 * Runs the product search page, with the URL as the source of the current search. Submitted text
 * either opens a product or starts a search, and a new search is then pushed to the URL. Two hooks
 * support scanning one product after another: one decides whether a URL change resets the fields,
 * the other moves the focus to a single result. Both compare the state at submit with the state
 * later on, so they have to be called when the search starts.
 */
import { useEffect, useState } from "react";
import type { ProductIdType, ProductSearchResult } from "#core/api/records/research.ts";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { getProductLink } from "./catalog-item.ts";
import { getSearchLink, parseSearchText, readSearch } from "./lookup.ts";
import { LookupPanel } from "./lookup-panel.tsx";
import { ResearchStart } from "./research-start.tsx";
import { SearchResults } from "./search-results.tsx";
import { useProductSearch } from "./use-product-search.ts";

export function ProductResearchPage() {
  const router = useAppRouter();
  const search = readSearch(useSearchParams());
  const { state, run } = useProductSearch(search);
  const fields = useFieldsKey(search.q);
  const createFocusCallback = useSingleResultFocus();

  function onLookUp(text: string, idType: ProductIdType): void {
    const target = parseSearchText(text, idType);
    if (!target) return;
    if ("asin" in target) {
      router.push(getProductLink(target.asin));
      return;
    }
    // The callback is created now, so it captures the focus and the tidied text as they are at
    // submit.
    run(target, createFocusCallback());
    // Has to come before the push, so that the new URL is recognized as coming from the fields.
    fields.recordSubmit(target.q);
    // Searching for the same thing again runs the search but adds no history entry.
    if (getSearchLink(target) !== getSearchLink(search)) router.push(getSearchLink(target));
  }

  return (
    <div className={search.q ? undefined : "mx-auto max-w-[760px]"}>
      <PageHeader
        title="Product Research"
        description="Look up any Amazon product to see fees, eligibility, competition and the most you can pay for it."
        about={<ResearchSteps />}
        secondaryActions={
          <Button asChild variant="secondary">
            <Link href="/calculator">Profit Calculator</Link>
          </Button>
        }
      />
      <div className="grid gap-page">
        <LookupPanel key={fields.key} search={search} onLookUp={onLookUp} />
        {search.q ? (
          <RetryErrorBoundary contentName="the search results">
            <SearchResults key={search.q} search={search} state={state} onSearch={() => run(search)} />
          </RetryErrorBoundary>
        ) : (
          <ResearchStart />
        )}
      </div>
    </div>
  );
}

/**
 * The key changes when a link opens another search, which resets the fields. Searches that the user starts in the
 * fields don't change the key, because the next scan may start before the results appear.
 */
function useFieldsKey(q: string) {
  const [{ previousQ, submittedQ, key }, setState] = useState({ previousQ: q, submittedQ: q, key: 0 });
  // Setting state during render makes React render again before it shows the old fields. The
  // condition is false the next time, which ends the loop.
  if (q !== previousQ) {
    // If the URL has "lamp" and the user submits "mug", the two values differ and the key stays.
    // Both are "mug" afterwards, so a link to "desk" finds them equal and raises the key.
    const isFromFields = submittedQ !== previousQ;
    if (isFromFields) setState({ previousQ: q, submittedQ, key });
    else setState({ previousQ: q, submittedQ: q, key: key + 1 });
  }
  const recordSubmit = (newQ: string) => setState((current) => ({ ...current, submittedQ: newQ }));
  return { key, recordSubmit };
}

function getFocusState() {
  const element = document.activeElement;
  return { element, text: element instanceof HTMLInputElement ? element.value : null };
}

/**
 * If a search finds a single product, moves the focus to its link, so Enter opens it. Does nothing if the user has
 * already moved on, for example to scan the next product.
 */
function useSingleResultFocus() {
  const [focusAtSubmit, setFocusAtSubmit] = useState<ReturnType<typeof getFocusState>>();
  // Has no dependency list, because the link may only appear in a later render than the one that
  // set the state. It waits until the link exists.
  useEffect(() => {
    const link = focusAtSubmit && mainElement()?.querySelector<HTMLElement>("[data-row-index] a[href]");
    if (!link) return;
    // Cleared even if the focus stays where it is, so a later render can't move it.
    setFocusAtSubmit(undefined);
    const { element, text } = getFocusState();
    if (element === focusAtSubmit.element && text === focusAtSubmit.text) link.focus();
  });
  // Call this when a search starts, and call its result when the search has finished.
  return () => {
    const focusState = getFocusState();
    // No results or several results also cancel a focus move that is still waiting.
    return ({ items }: ProductSearchResult) => setFocusAtSubmit(items.length === 1 ? focusState : undefined);
  };
}

const STEPS = [
  [
    "Find the product.",
    "Paste an ASIN to open it, or search by barcode (UPC, EAN, ISBN) or keywords. A search is one request to your Amazon catalog, sent when you press Search.",
  ],
  ["Enter your cost.", "See profit, ROI and the most you can pay (Max cost) after Amazon fees."],
  ["Save it as a lead.", "Track promising products through your pipeline, or add them to a watchlist."],
] as const;

const ResearchSteps = () => (
  <ol className="grid list-decimal gap-2 pl-4">
    {STEPS.map(([title, text]) => (
      <li key={title}>
        <strong className="font-semibold text-ink">{title}</strong> {text}
      </li>
    ))}
  </ol>
);
