/*
 * Draws the frame around the result rows of a brand search, which the caller passes in as
 * children. The headline, description and footer all read the state built by useBrandSearch. That
 * state sets keepaResult or catalogResult according to the current source, so at most one of the
 * two footers renders. The Keepa footer moves between pages that replace the rows, while the
 * catalog footer asks for more rows to add to those shown.
 */
import type { ReactNode } from "react";
import type { KeepaBrandSearchResult } from "#core/api/records/brands.ts";
import { formatCountOrUnknown } from "#features/sellers/entity-format.ts";
import { sum } from "#shared/arithmetic.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { scrollListToTop } from "#ui/page/scroll-list-top.ts";
import { PanelNote } from "../parts/columns.tsx";
import type { BrandSearchState } from "./use-brand-search.ts";

/**
 * A consumed count of 0 is kept, because ?? skips only null and undefined; the estimate is used
 * when there is no count. The balance is tested by type rather than truthiness, so "0 left" still
 * shows.
 */
const BrandSearchTokenLine = ({ consumed, estimated, tokens_left }: KeepaBrandSearchResult["tokens"]) => (
  <p className="text-ink-2">
    Keepa tokens: {formatInteger(consumed ?? estimated ?? 0)} used
    {typeof tokens_left === "number" && ` · ${formatInteger(tokens_left)} left`} (cached results cost nothing)
  </p>
);

function formatHeadline({ mode, brand_count, exact }: KeepaBrandSearchResult): string | null {
  if (mode === "category")
    return `Keepa counts ${formatCountOrUnknown(brand_count)} brands in this category. Below: the brands behind its best-ranked products on this page, plus Keepa's top brands.`;
  // Null when Keepa returned no exact match, and BrandResultsPanel then leaves out the note.
  return (
    exact &&
    `Keepa tracks ${formatCountOrUnknown(exact.asin_total)} products under the brand “${exact.brand}”.`
  );
}

export function BrandResultsPanel({ search, children }: { search: BrandSearchState; children: ReactNode }) {
  const { keepaResult, hits } = search;
  const headline = keepaResult && formatHeadline(keepaResult);
  return (
    <Panel
      flush
      data-scroll-anchor=""
      title="Brands found"
      description={keepaResult ? `Page ${keepaResult.page + 1}` : `${formatInteger(hits.length)} brands`}
      footer={
        <div className="flex w-full items-center justify-between gap-6 text-ink-3 text-label">
          <KeepaFooter search={search} />
          <CatalogFooter search={search} />
        </div>
      }
    >
      {headline && <PanelNote>{headline}</PanelNote>}
      {children}
    </Panel>
  );
}

function KeepaFooter({ search: { keepaResult, isSearching, goToPage } }: { search: BrandSearchState }) {
  if (!keepaResult) return null;
  const { page, has_more, tokens, coverage_note } = keepaResult;
  // Pages count from 0, but the text adds 1. On page 0 the label reads "Page 1" and Previous would
  // target -1, which is why hasPage has to disable it. Both buttons are also off during a search,
  // so clicks can't queue up several pages.
  const renderPageButton = (label: string, targetPage: number, hasPage: boolean) => (
    <Button
      size="sm"
      disabled={!hasPage || isSearching}
      onClick={({ currentTarget }) => {
        goToPage(targetPage);
        scrollListToTop(currentTarget);
      }}
    >
      {label}
    </Button>
  );
  return (
    <>
      <div>
        <BrandSearchTokenLine {...tokens} />
        <p>{coverage_note}</p>
      </div>
      <nav aria-label="Result pages" className="flex shrink-0 items-center gap-2.5">
        {renderPageButton("Previous", page - 1, page > 0)}
        <span>Page {page + 1}</span>
        {renderPageButton("Next page", page + 1, has_more)}
      </nav>
    </>
  );
}

function CatalogFooter({ search: { catalogResult, isSearching, loadMore } }: { search: BrandSearchState }) {
  if (!catalogResult) return null;
  const { coverage_note, items, api_calls, next_page_token } = catalogResult;
  // Adds up the calls whatever their keys: { a: 2, b: 1 } shows as 3 catalog calls.
  const callCount = sum(Object.values(api_calls));
  return (
    <>
      <p>
        {coverage_note} {formatInteger(items)} listings on the last page · {callCount} catalog calls.
      </p>
      {next_page_token && (
        <Button variant="amazon" size="sm" loading={isSearching} disabled={isSearching} onClick={loadMore}>
          Load more
        </Button>
      )}
    </>
  );
}
