import type { SellerSearchRequest, SellerSearchTokens } from "#core/api/records/sellers.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { Pager } from "#ui/table/pager.tsx";
import { SellerProfilesTable } from "../table/seller-profiles-table.tsx";
import { olderSearchKey, savedSellerSearch } from "./finder-form.ts";
import { searchPageCount } from "./search-page.ts";
import type { FoundSellers } from "./use-seller-requests.tsx";

interface SellerSearchResultsProps extends FoundSellers {
  pending: boolean;
  onSearch: (body: SellerSearchRequest) => void;
}

export function SellerSearchResults({ page, body, pending, onSearch }: SellerSearchResultsProps) {
  const pages = searchPageCount(page);
  const frame = {
    title: page.total == null ? "Results" : `${formatInteger(page.total)} sellers match`,
    description: page.coverage_note,
    actions: (
      <SaveToFolderButton
        item={savedSellerSearch(body)}
        existingKeys={[olderSearchKey(body)]}
        label="Save search"
      />
    ),
    footer: (
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
        <SellerSearchTokenLine tokens={page.tokens} />
        {pages > 1 && (
          <Pager
            page={page.page}
            hasNext={page.page + 1 < pages}
            disabled={pending}
            onPage={(next) => onSearch({ ...body, page: next })}
          >
            Page {page.page + 1} of {formatInteger(pages)}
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
          {...frame}
        />
      ) : (
        <Panel {...frame}>
          <EmptyState title="No sellers on this page">Try fewer filters, or a shorter name.</EmptyState>
        </Panel>
      )}
    </section>
  );
}

export function SellerSearchTokenLine({ tokens }: { tokens: SellerSearchTokens }) {
  const finder = tokens.finder_consumed ?? 0;
  const profiles = tokens.profiles_consumed ?? 0;
  const parts = [
    `search ${formatInteger(finder)}`,
    tokens.cached && "from cache",
    `profiles ${formatInteger(profiles)}`,
    `${formatInteger(tokens.profiles_cached ?? 0)} already in your database`,
  ].filter(Boolean);
  const left = formatInteger(tokens.tokens_left);
  return (
    <p>
      Keepa tokens: {formatInteger(finder + profiles)} used ({parts.join(", ")}){left && ` · ${left} left`}
    </p>
  );
}
