import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight, Search } from "lucide-react";
import { useId, useState } from "react";
import type { BrandListPage } from "#core/api/records/brands.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { Panel } from "#ui/page/panel.tsx";
import { rowSteps, SplitView } from "#ui/page/split-view.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { pageRange } from "#ui/table/model.ts";
import { PageButton } from "#ui/table/table-pagination.tsx";
import { ResearchBrandDialog } from "../parts/research-brand-dialog.tsx";
import { BrandFilterBar } from "./brand-filter-bar.tsx";
import { BRAND_PAGE_SIZE, type BrandList } from "./brand-filters.ts";
import { ObservedBrandDetail } from "./observed-brand-detail.tsx";
import { ObservedBrandsTable } from "./observed-brands-table.tsx";
import { type ObservedBrands, useObservedBrands } from "./use-observed-brands.ts";

export function ObservedBrandsTab({ initial }: { initial: BrandList }) {
  const brands = useObservedBrands(initial);
  const { rows, updating, list } = brands;
  const [selected, setSelected] = useState<string | null>(null);
  const [inDialog, setInDialog] = useState<string | null>(null);
  const open = rows.find(({ brand }) => brand === selected);
  const listed = rows.length > 0 ? list.answer : undefined;

  return (
    <>
      {list.answer ? (
        <Coverage answer={list.answer} />
      ) : (
        brands.loading && <Skeleton className="h-25 rounded-panel aura:h-29" />
      )}
      <BrandFilterBar brands={brands} />
      <SplitView
        storageKey="brands-database"
        inspectorLabel={open ? `${open.brand} · Amazon observations` : "Brand"}
        caption="Amazon observations"
        fullPageHref={open && brandLink(open.brand)}
        {...rowSteps(
          rows.map(({ brand }) => brand),
          selected,
          setSelected,
        )}
        onClose={() => setSelected(null)}
        inspector={open && <ObservedBrandDetail row={open} onResearch={setInDialog} />}
        list={
          <Panel
            flush={Boolean(listed)}
            data-scroll-anchor=""
            title="Observed by your Amazon connection"
            description={
              listed &&
              `${formatInteger(listed.total)} brands from ${formatInteger(listed.observed_products)} observed products${updating ? " · updating" : ""}`
            }
            actions={
              <Button variant="amazon" size="sm" onClick={() => setInDialog("")}>
                <Search aria-hidden="true" />
                Research a brand
              </Button>
            }
            footer={
              listed && <BrandPages answer={listed} page={brands.page} onPage={brands.controls.setPage} />
            }
          >
            {listed ? (
              <ObservedBrandsTable
                rows={rows}
                updating={updating}
                selected={selected}
                onSelect={setSelected}
                onResearch={setInDialog}
              />
            ) : (
              <NoBrands brands={brands} />
            )}
          </Panel>
        }
      />
      <ResearchBrandDialog initial={inDialog} onClose={() => setInDialog(null)} />
    </>
  );
}

function Coverage({ answer }: { answer: BrandListPage }) {
  const [isOpen, setOpen] = useState(false);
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
      <p>{answer.coverage_note}</p>
      <ul id={listId} hidden={!isOpen} className="mt-2 list-disc pl-5 text-copy text-ink-2">
        {Object.entries(answer.unavailable).map(([key, sentence]) => (
          <li key={key}>{sentence}</li>
        ))}
      </ul>
    </Panel>
  );
}

function NoBrands({ brands: { list, loading, filtered, isInvalid } }: { brands: ObservedBrands }) {
  if (list.error) return <ErrorState thing="the brands" error={list.error} onRetry={list.retry} />;
  if (isInvalid) return <EmptyState title="A filter isn't a number">{NUMBER_OR_BLANK_MESSAGE}</EmptyState>;
  if (loading || !list.answer) return <TableSkeleton rows={8} />;
  return filtered ? (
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

function BrandPages({
  answer,
  page: asked,
  onPage,
}: {
  answer: BrandListPage;
  page: number;
  onPage: (page: number) => void;
}) {
  const { page, pages, from, to, total } = pageRange(answer.total, asked, BRAND_PAGE_SIZE);
  const steps = [
    ["First page", 0, ChevronsLeft],
    ["Previous page", Math.max(0, page - 1), ChevronLeft],
    ["Next page", Math.min(pages - 1, page + 1), ChevronRight],
    ["Last page", pages - 1, ChevronsRight],
  ] as const;
  return (
    <nav aria-label="Pages" className="flex w-full flex-wrap items-center gap-1 text-ink-3 text-label">
      <span className="mr-auto">
        {formatInteger(from)} to {formatInteger(to)} of {formatInteger(total)} ·{" "}
        {formatInteger(answer.observed_products)} observed products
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
