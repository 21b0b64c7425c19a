/*
 * Shows one page of seller search results with its pager, save button and token cost. The filled
 * table and the empty state share one set of panel props, so the pager and the save button remain
 * when a page has no sellers. Paging keeps no state here: the pager sends the completed search's
 * body back through `onSearch` with a new page number, and the next page arrives through props.
 */
import type { SellerSearchRequest, SellerSearchTokens } from "#core/api/records/sellers.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { Pager } from "#ui/table/pager.tsx";
import { SellerProfilesTable } from "../table/seller-profiles-table.tsx";
import { getOlderSearchKey, toSavedSellerSearch } from "./finder-form.ts";
import { countSearchPages } from "./search-page.ts";
import type { CompletedSearch } from "./use-seller-requests.tsx";

interface SellerSearchResultsProps extends CompletedSearch {
  pending: boolean;
  onSearch: (body: SellerSearchRequest) => void;
}

export function SellerSearchResults({ page, body, pending, onSearch }: SellerSearchResultsProps) {
  // An unknown total counts as 0 pages, which hides the pager. `page.page` starts at zero: 120
  // matches at 50 per page make 3 pages, so on page 2 the label reads `Page 3 of 3` and `hasNext`
  // is false because 3 < 3 fails.
  const pageCount = countSearchPages(page);
  const panelProps = {
    title: page.total == null ? "Results" : `${formatInteger(page.total)} sellers match`,
    description: page.coverage_note,
    actions: (
      <SaveToFolderButton
        item={toSavedSellerSearch(body)}
        existingKeys={[getOlderSearchKey(body)]}
        label="Save search"
      />
    ),
    footer: (
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
        <SellerSearchTokenLine tokens={page.tokens} />
        {pageCount > 1 && (
          <Pager
            page={page.page}
            hasNext={page.page + 1 < pageCount}
            disabled={pending}
            onPage={(next) => onSearch({ ...body, page: next })}
          >
            Page {page.page + 1} of {formatInteger(pageCount)}
          </Pager>
        )}
      </div>
    ),
  };
  return (
    <section aria-label="Search results">
      {page.items.length > 0 ? (
        <SellerProfilesTable
          rows={page.items}
          caption="Seller search results"
          refetching={pending}
          {...panelProps}
        />
      ) : (
        <Panel {...panelProps}>
          <EmptyState title="No sellers on this page">Try fewer filters, or a shorter name.</EmptyState>
        </Panel>
      )}
    </section>
  );
}

/**
 * Missing counts are treated as 0. A search that consumed 11 tokens and profiles that consumed 5
 * read as 16 used, with both amounts listed in the brackets.
 */
export function SellerSearchTokenLine({ tokens }: { tokens: SellerSearchTokens }) {
  const searchTokens = tokens.finder_consumed ?? 0;
  const profileTokens = tokens.profiles_consumed ?? 0;
  // The cache entry is `false` or missing for an uncached search, and the filter removes it so
  // that `join` adds no stray text.
  const parts = [
    `search ${formatInteger(searchTokens)}`,
    tokens.cached && "from cache",
    `profiles ${formatInteger(profileTokens)}`,
    `${formatInteger(tokens.profiles_cached ?? 0)} already in your database`,
  ].filter(Boolean);
  // The check below is on the formatted text, not the number, so a balance of 0 still shows as `0
  // left`.
  const tokensLeft = formatInteger(tokens.tokens_left);
  return (
    <p>
      Keepa tokens: {formatInteger(searchTokens + profileTokens)} used ({parts.join(", ")})
      {tokensLeft && ` · ${tokensLeft} left`}
    </p>
  );
}
