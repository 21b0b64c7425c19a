/*
 * Shows the path to the current level, with the brand filter beside it, and offers to save the
 * category to a folder. Each button passes a complete target to `onNavigate`, so whatever it
 * leaves out is removed from the scope. The component holds no state and redraws from the scope it
 * is given.
 */
import { ChevronRight, X } from "lucide-react";
import type { SubcategoryQuery } from "#core/api/records/market.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { Button } from "#ui/controls/button.tsx";
import { type Scope, toSavedCategory } from "./scope.ts";

/**
 * The look of the current crumb depends on `aria-current`, so the attribute can't be dropped
 * without losing the highlight.
 */
const CRUMB_STYLE =
  "wrap-anywhere rounded-tag text-left text-ink-2 hover:text-ink aria-[current]:font-medium aria-[current]:text-ink";
const CHEVRON = <ChevronRight aria-hidden="true" className="size-4 text-ink-3" />;

interface ScopeBreadcrumbProps {
  scope: Scope;
  onNavigate: (target: SubcategoryQuery) => void;
}

/**
 * The first two crumbs remove the brand as well, while the button beside the brand keeps category
 * and subcategory. The subcategory is plain text because no level lies below it. Saving needs a
 * category, so it isn't offered for a brand alone.
 */
export const ScopeBreadcrumb = ({
  scope: { category, subcategory, brand },
  onNavigate,
}: ScopeBreadcrumbProps) => (
  <div className="flex min-h-7 items-center justify-between gap-4">
    <nav aria-label="Breadcrumb" className="flex flex-wrap items-center gap-1.5 text-control">
      <button
        type="button"
        aria-current={category ? undefined : "page"}
        className={CRUMB_STYLE}
        onClick={() => onNavigate({})}
      >
        All categories
      </button>
      {category && (
        <>
          {CHEVRON}
          <button
            type="button"
            aria-current={subcategory ? undefined : "page"}
            className={CRUMB_STYLE}
            onClick={() => onNavigate({ category })}
          >
            {category}
          </button>
        </>
      )}
      {subcategory && (
        <>
          {CHEVRON}
          <span aria-current="page" className={CRUMB_STYLE}>
            {subcategory}
          </span>
        </>
      )}
      {brand && (
        <span className="ml-1.5 inline-flex items-center gap-1 rounded-tag bg-well pl-2 text-ink">
          Brand: {brand}
          <Button
            type="button"
            variant="ghost"
            size="icon-xs"
            aria-label="Remove brand filter"
            onClick={() => onNavigate({ category, subcategory })}
          >
            <X aria-hidden="true" />
          </Button>
        </span>
      )}
    </nav>
    {category && <SaveToFolderButton item={toSavedCategory(category, subcategory)} />}
  </div>
);
