import { ListFilter } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator } from "../page/toolbar.tsx";
import { BarPopover } from "./bar-popover.tsx";
import { FacetChip } from "./facet-chip.tsx";
import { FacetEditor } from "./facet-editor.tsx";
import { type FacetDef, type FacetValue, type FacetValues, isFacetActive } from "./facets.ts";
import { FilterSearch } from "./filter-search.tsx";

interface FilterBarProps {
  search?: FilterSearch;
  facets?: readonly FacetDef[];
  values?: FacetValues;
  /** Called with the values of all facets after one of them has changed. */
  onFacetsChange?: (values: FacetValues) => void;
  /** The number of facets that are always in the bar. Other facets are under "More filters" until they have a value. */
  maxVisibleFacets?: number;
  /** Whether one of the page's own controls is set. If so, "Clear" is enabled. */
  filtered?: boolean;
  onClear?: () => void;
  /** The page's own controls. They come after the facets. */
  children?: ReactNode;
  views?: ReactNode;
  viewOptions?: ReactNode;
  exportMenu?: ReactNode;
  actions?: ReactNode;
  /** Content below the bar, usually a `SegmentedFilter`. */
  segments?: ReactNode;
  label?: string;
  className?: string;
}

/** The search, filters and actions above a list. The page stores the values, and `onClear` resets them. */
export function FilterBar({
  search,
  facets = [],
  values = {},
  onFacetsChange,
  maxVisibleFacets = 5,
  filtered = false,
  onClear,
  children,
  views,
  viewOptions,
  exportMenu,
  actions,
  segments,
  label = "Filters",
  className,
}: FilterBarProps) {
  /** While a facet is being edited, it stays in its place, whatever its value. */
  const [openChipId, setOpenChipId] = useState<string | null>(null);
  const [openOverflowIds, setOpenOverflowIds] = useState<readonly FacetDef["id"][] | null>(null);

  const isSet = (facet: FacetDef) => isFacetActive(facet, values[facet.id]);
  const visibleFacets = facets.filter(
    (facet, index) => index < maxVisibleFacets || isSet(facet) || facet.id === openChipId,
  );
  const overflowFacets = facets.filter((facet) => !visibleFacets.includes(facet));
  const popoverFacets = openOverflowIds
    ? facets.filter(({ id }) => openOverflowIds.includes(id))
    : overflowFacets;
  const canClear = onClear && (filtered || Boolean(search?.value) || facets.some(isSet));
  const hasFilters = visibleFacets.length > 0 || overflowFacets.length > 0 || children || canClear;
  const hasView = views || viewOptions || exportMenu;

  const getControlProps = (facet: FacetDef) => ({
    facet,
    value: values[facet.id],
    onChange: (value: FacetValue) => onFacetsChange?.({ ...values, [facet.id]: value }),
  });

  return (
    <div data-slot="filter-bar" className={className}>
      <Toolbar label={label} className="gap-x-4 overflow-x-clip">
        {search && (
          <ToolbarGroup label="Search" grow>
            <FilterSearch {...search} />
          </ToolbarGroup>
        )}
        {hasFilters && (
          <ToolbarGroup label="Filters" className="relative gap-1">
            {search && <GapSeparator />}
            {visibleFacets.map((facet) => (
              <FacetChip
                key={facet.id}
                {...getControlProps(facet)}
                open={facet.id === openChipId}
                onOpenChange={(open) => setOpenChipId(open ? facet.id : null)}
              />
            ))}
            {popoverFacets.length > 0 && (
              <BarPopover
                label="More filters"
                open={openOverflowIds !== null}
                onOpenChange={(open) => setOpenOverflowIds(open ? overflowFacets.map(({ id }) => id) : null)}
                className="max-h-[min(70vh,var(--radix-popover-content-available-height))] w-80 gap-4 overflow-y-auto"
                button={
                  overflowFacets.length > 0 && (
                    <ToolbarButton>
                      <ListFilter aria-hidden="true" />
                      More filters
                    </ToolbarButton>
                  )
                }
              >
                {popoverFacets.map((facet) => (
                  <section key={facet.id} className="grid gap-1.5">
                    <h3 className="font-medium text-ink-2 text-label">{facet.label}</h3>
                    <FacetEditor {...getControlProps(facet)} />
                  </section>
                ))}
              </BarPopover>
            )}
            {children}
            {canClear && <ToolbarButton onClick={onClear}>Clear</ToolbarButton>}
          </ToolbarGroup>
        )}
        {(hasView || actions) && (
          <div className="ml-auto flex min-w-0 flex-wrap items-center justify-end gap-x-4 gap-y-1">
            {hasView && (
              <ToolbarGroup label="View">
                {views}
                {viewOptions}
                {exportMenu}
              </ToolbarGroup>
            )}
            {actions && (
              <ToolbarGroup label="Actions" className="relative">
                {hasView && <GapSeparator />}
                {actions}
              </ToolbarGroup>
            )}
          </div>
        )}
      </Toolbar>
      {segments && <div className="mt-2">{segments}</div>}
    </div>
  );
}

/**
 * Positioned in the gap before its group. If the group starts a new line, the separator is outside the bar and isn't
 * visible.
 */
const GapSeparator = () => (
  <div className="absolute -left-3.5 max-sm:hidden">
    <ToolbarSeparator />
  </div>
);
