/*
 * Shows the observed brands as a filtered, paged table beside a detail pane, with a coverage panel
 * above and a research dialog on top. `useObservedBrands` returns one `brandList` object, which
 * the filter bar, table, page buttons and fallback all read, so they describe the same request.
 * The tab itself remembers only the selected brand and the brand in the dialog, both by name.
 */
import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight, Search } from "lucide-react";
import { useId, useState } from "react";
import type { BrandListPage } from "#core/api/records/brands.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { Panel } from "#ui/page/panel.tsx";
import { getRowNavigation, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { pageRange } from "#ui/table/model.ts";
import { PageButton } from "#ui/table/table-pagination.tsx";
import { ResearchBrandDialog } from "../parts/research-brand-dialog.tsx";
import { BrandFilterBar } from "./brand-filter-bar.tsx";
import { BRAND_PAGE_SIZE, type BrandListState } from "./brand-filters.ts";
import { ObservedBrandDetail } from "./observed-brand-detail.tsx";
import { ObservedBrandsTable } from "./observed-brands-table.tsx";
import { type ObservedBrandList, useObservedBrands } from "./use-observed-brands.ts";

export function ObservedBrandsTab({ initial }: { initial: BrandListState }) {
  const brandList = useObservedBrands(initial);
  const { rows, updating, list } = brandList;
  // Stores the name and not the row, so the pane shows fresh figures after a reload.
  const [selectedBrand, setSelectedBrand] = useState<string | null>(null);
  // `null` means that the dialog is closed, and "" that it was opened without a name. A check for
  // a falsy value would confuse the two.
  const [dialogBrand, setDialogBrand] = useState<string | null>(null);
  // Undefined when the selected brand isn't among the current rows, for example after a change of
  // page. The pane is then empty, but the name is kept, so the brand is selected again if it comes
  // back. Names must be unique within the rows, because the first match wins.
  const selectedRow = rows.find(({ brand }) => brand === selectedBrand);
  // Defined only when there are rows to show. The table, description and page buttons depend on
  // it, so a loaded but empty list shows the fallback instead. The coverage panel reads
  // `list.data` directly and therefore stays visible when no brand matches.
  const pageWithRows = rows.length > 0 ? list.data : undefined;

  return (
    <>
      {list.data ? (
        <CoveragePanel data={list.data} />
      ) : (
        brandList.loading && <Skeleton className="h-25 rounded-panel aura:h-29" />
      )}
      <BrandFilterBar brandList={brandList} />
      <SplitView
        storageKey="brands-database"
        inspectorLabel={selectedRow ? `${selectedRow.brand} · Amazon observations` : "Brand"}
        caption="Amazon observations"
        fullPageHref={selectedRow && brandLink(selectedRow.brand)}
        {...getRowNavigation(
          rows.map(({ brand }) => brand),
          selectedBrand,
          setSelectedBrand,
        )}
        onClose={() => setSelectedBrand(null)}
        inspector={selectedRow && <ObservedBrandDetail row={selectedRow} onResearch={setDialogBrand} />}
        list={
          <Panel
            flush={Boolean(pageWithRows)}
            data-scroll-anchor=""
            title="Observed by your Amazon connection"
            description={
              pageWithRows &&
              `${formatInteger(pageWithRows.total)} brands from ${formatInteger(pageWithRows.observed_products)} observed products${updating ? " · updating" : ""}`
            }
            actions={
              <Button variant="amazon" size="sm" onClick={() => setDialogBrand("")}>
                <Search aria-hidden="true" />
                Research a brand
              </Button>
            }
            footer={
              pageWithRows && (
                <BrandPagination
                  data={pageWithRows}
                  page={brandList.page}
                  onPage={brandList.controls.setPage}
                />
              )
            }
          >
            {pageWithRows ? (
              <ObservedBrandsTable
                rows={rows}
                updating={updating}
                selectedBrand={selectedBrand}
                onSelect={setSelectedBrand}
                onResearch={setDialogBrand}
              />
            ) : (
              <BrandListFallback brandList={brandList} />
            )}
          </Panel>
        }
      />
      <ResearchBrandDialog initial={dialogBrand} onClose={() => setDialogBrand(null)} />
    </>
  );
}

/**
 * Explains what the data covers. The reasons for missing figures start collapsed.
 */
function CoveragePanel({ data }: { data: BrandListPage }) {
  const [isOpen, setOpen] = useState(false);
  // Links the button to the list through `aria-controls`. The list is hidden and not removed, so
  // the id refers to an existing element even while collapsed.
  const listId = useId();
  return (
    <Panel
      title="What this database covers"
      actions={
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isOpen}
          aria-controls={listId}
          onClick={() => setOpen(!isOpen)}
        >
          <ChevronRight aria-hidden="true" className={isOpen ? "rotate-90" : undefined} />
          Not available: estimated sales and revenue, reviews, market share
        </Button>
      }
      bodyClassName="pt-0! pb-3 text-label text-ink-3"
    >
      <p>{data.coverage_note}</p>
      <ul id={listId} hidden={!isOpen} className="mt-2 list-disc pl-5 text-copy text-ink-2">
        {Object.entries(data.unavailable).map(([key, reason]) => (
          <li key={key}>{reason}</li>
        ))}
      </ul>
    </Panel>
  );
}

/**
 * Explains why there is no table. The order of the checks matters, because several of the
 * conditions can be true at once.
 */
function BrandListFallback({
  brandList: { list, loading, isFiltered, isInvalid },
}: {
  brandList: ObservedBrandList;
}) {
  // Comes first because a failed load may also leave `list.data` empty. The check for missing data
  // would then show a skeleton, with no way to retry.
  if (list.error) return <ErrorState dataName="the brands" error={list.error} onRetry={list.retry} />;
  // Comes before the loading check because the list doesn't update while a number is invalid. A
  // skeleton would suggest that rows are on their way.
  if (isInvalid) return <EmptyState title="A filter isn't a number">{NUMBER_OR_BLANK_MESSAGE}</EmptyState>;
  if (loading || !list.data) return <TableSkeleton rows={8} />;
  // Data has loaded by this point, so the list really is empty. With filters the user can clear
  // them, and without them the workspace has no observed brands yet.
  return isFiltered ? (
    <EmptyState title="No brands match these filters">
      Clear the search or filters to see every brand.
    </EmptyState>
  ) : (
    <EmptyState title="No brands observed yet">
      Brands appear as your workspace observes Amazon products: when you research products, when Seller
      Tracking checks offers, or when you research a brand.
    </EmptyState>
  );
}

/**
 * Shows the range of rows and the page buttons. Pages count from 0 in the code and from 1 in the
 * text.
 */
function BrandPagination({
  data,
  page: requestedPage,
  onPage,
}: {
  data: BrandListPage;
  page: number;
  onPage: (page: number) => void;
}) {
  // The label and the buttons use the page that `pageRange` returns, not the requested one, so
  // they agree with the range shown beside them.
  const { page, pages, from, to, total } = pageRange(data.total, requestedPage, BRAND_PAGE_SIZE);
  // The limits keep each target within the list. With 120 brands there are 3 pages, so on page 1,
  // shown as "Page 2 of 3", the targets are 0, 0, 2 and 2. On the last page, "Next page" gives
  // min(2, 3) = 2, the current page.
  const steps = [
    ["First page", 0, ChevronsLeft],
    ["Previous page", Math.max(0, page - 1), ChevronLeft],
    ["Next page", Math.min(pages - 1, page + 1), ChevronRight],
    ["Last page", pages - 1, ChevronsRight],
  ] as const;
  // A button is disabled when its target is the current page. This covers both ends of the list,
  // and a list with a single page, without separate checks.
  return (
    <nav aria-label="Pages" className="flex w-full flex-wrap items-center gap-1 text-ink-3 text-label">
      <span className="mr-auto">
        {formatInteger(from)} to {formatInteger(to)} of {formatInteger(total)} ·{" "}
        {formatInteger(data.observed_products)} observed products
      </span>
      <span className="mr-2">
        Page {page + 1} of {pages}
      </span>
      {steps.map(([label, target, Icon]) => (
        <PageButton key={label} label={label} target={target} disabled={target === page} onPage={onPage}>
          <Icon aria-hidden="true" />
        </PageButton>
      ))}
    </nav>
  );
}
