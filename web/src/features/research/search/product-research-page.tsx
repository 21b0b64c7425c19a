import { useEffect, useState } from "react";
import type { ProductIdType, ProductSearchResult } from "#core/api/records/research.ts";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { mainElement } from "#ui/keyboard/focus.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Contained } from "#ui/status/contained.tsx";
import { productPage } from "./catalog-item.ts";
import { lookUp, readSearch, searchLink } from "./lookup.ts";
import { LookupPanel } from "./lookup-panel.tsx";
import { ResearchStart } from "./research-start.tsx";
import { SearchResults } from "./search-results.tsx";
import { useProductSearch } from "./use-product-search.ts";

export function ProductResearchPage() {
  const router = useAppRouter();
  const search = readSearch(useSearchParams());
  const { state, run } = useProductSearch(search);
  const fields = useFieldsKey(search.q);
  const focusOnlyResult = useOnlyResultFocus();

  function onLookUp(typed: string, idType: ProductIdType): void {
    const found = lookUp(typed, idType);
    if (!found) return;
    if ("asin" in found) {
      router.push(productPage(found.asin));
      return;
    }
    run(found, focusOnlyResult());
    fields.expect(found.q);
    if (searchLink(found) !== searchLink(search)) router.push(searchLink(found));
  }

  return (
    <div className={search.q ? undefined : "mx-auto max-w-[760px]"}>
      <PageHeader
        title="Product Research"
        description="Look up any Amazon product to see fees, eligibility, competition and the most you can pay for it."
        about={<About />}
        secondaryActions={
          <Button asChild variant="secondary">
            <Link href="/calculator">Profit Calculator</Link>
          </Button>
        }
      />
      <div className="grid gap-page">
        <LookupPanel key={fields.key} search={search} onLookUp={onLookUp} />
        {search.q ? (
          <Contained thing="the search results">
            <SearchResults key={search.q} search={search} state={state} onSearch={() => run(search)} />
          </Contained>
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
  const [{ shown, expected, key }, set] = useState({ shown: q, expected: q, key: 0 });
  if (q !== shown)
    set(expected === shown ? { shown: q, expected: q, key: key + 1 } : { shown: q, expected, key });
  return { key, expect: (next: string) => set((now) => ({ ...now, expected: next })) };
}

function focusNow() {
  const element = document.activeElement;
  return { element, text: element instanceof HTMLInputElement ? element.value : null };
}

/**
 * If a search finds a single product, moves the focus to its link, so Enter opens it. Does nothing if the user has
 * already moved on, for example to scan the next product.
 */
function useOnlyResultFocus() {
  const [pressedAt, setPressedAt] = useState<ReturnType<typeof focusNow>>();
  useEffect(() => {
    const link = pressedAt && mainElement()?.querySelector<HTMLElement>("[data-row-index] a[href]");
    if (!link) return;
    setPressedAt(undefined);
    const { element, text } = focusNow();
    if (element === pressedAt.element && text === pressedAt.text) link.focus();
  });
  return () => {
    const pressed = focusNow();
    return ({ items }: ProductSearchResult) => setPressedAt(items.length === 1 ? pressed : undefined);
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

const About = () => (
  <ol className="grid list-decimal gap-2 pl-4">
    {STEPS.map(([lead, text]) => (
      <li key={lead}>
        <strong className="font-semibold text-ink">{lead}</strong> {text}
      </li>
    ))}
  </ol>
);
