/*
 * Connects the lead list's view state to the shared filter bar and to the panel for describing a
 * search. Values go out through the converters in lead-filters.ts and come back the same way, so
 * the view state stays the single source and the bar keeps no copy. The bar's button and the panel
 * are separate components: the parent holds the open flag, and a shared element ID links the two
 * for assistive technology.
 */
import { Sparkles } from "lucide-react";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { SavedSearchesMenu } from "#ui/filter/saved-searches-menu.tsx";
import { useLatestCallback } from "#ui/hooks/use-latest-callback.ts";
import { Surface } from "#ui/page/surface.tsx";
import { ToolbarButton } from "#ui/page/toolbar.tsx";
import { TableViewOptions } from "#ui/table/table-view-options.tsx";
import { LeadTagManager } from "../../tags/lead-tag-manager.tsx";
import { isSameTag } from "../../tags/tag-names.ts";
import { useLeadTags, useLeadTagUsage } from "../../tags/use-lead-tags.ts";
import { DescribeFilterBox } from "./describe-filter-box.tsx";
import {
  fromFacetValues,
  fromSavedSearch,
  getOfferedTags,
  leadFacets,
  leadFiltersFromDescription,
  toFacetValues,
  toSavedSearch,
} from "./lead-filters.ts";
import type { LeadList } from "./use-lead-list.ts";
import type { LeadViewState } from "./use-lead-view.ts";

/**
 * The button's aria-controls and the panel's id must both use this value. As it is fixed, a page
 * can hold just one such panel.
 */
const DESCRIBE_PANEL_ID = "leads-describe";

interface LeadFilterBarProps {
  view: LeadViewState;
  list: LeadList;
  /** True in a small window with open details. The bar then only shows the filters that are set. */
  isCompact: boolean;
  isDescribePanelOpen: boolean;
  onDescribePanelChange: (open: boolean) => void;
}

export function LeadFilterBar({
  view,
  list,
  isCompact,
  isDescribePanelOpen,
  onDescribePanelChange,
}: LeadFilterBarProps) {
  const { q, filters } = view.values;
  // Tags on the loaded leads are passed in too, so a tag can be offered even if the catalogue or
  // the usage counts don't have it yet.
  const tagNames = getOfferedTags(
    useLeadTags().tags,
    useLeadTagUsage(list.planes),
    filters.tag,
    list.items.flatMap(({ tags }) => tags ?? []),
  );
  // Renaming a tag that is the current filter has to move the filter along. Otherwise, the list
  // would still be filtered by the old name.
  const followRename = useLatestCallback((oldName: string, newName: string) => {
    if (isSameTag(filters.tag, oldName)) view.setFilters({ ...filters, tag: newName });
  });
  return (
    <FilterBar
      label="Lead filters"
      className="@container/bar"
      search={{
        value: q,
        onChange: (q) => view.change({ q }),
        placeholder: "Search title, ASIN, brand, supplier",
        label: "Search leads by title, ASIN, brand or supplier",
      }}
      facets={leadFacets(tagNames, filters)}
      maxVisibleFacets={isCompact ? 0 : 3}
      values={toFacetValues(filters)}
      onFacetsChange={(values) => view.setFilters(fromFacetValues(values))}
      onClear={view.clear}
      views={
        <SavedSearchesMenu
          kind="leads"
          current={toSavedSearch(view.values)}
          onLoad={(saved) => view.change(fromSavedSearch(saved))}
        />
      }
      viewOptions={<TableViewOptions />}
      actions={
        <>
          <ToolbarButton
            title="Describe a filter"
            active={isDescribePanelOpen}
            aria-pressed={isDescribePanelOpen}
            aria-expanded={isDescribePanelOpen}
            aria-controls={DESCRIBE_PANEL_ID}
            onClick={() => onDescribePanelChange(!isDescribePanelOpen)}
          >
            <Sparkles aria-hidden="true" />
            <span className="@max-5xl/bar:sr-only">Describe a filter</span>
          </ToolbarButton>
          <LeadTagManager onRename={followRename} />
        </>
      }
    />
  );
}

/**
 * Applying a description replaces the stage, the search text and all filters, including those that
 * the description doesn't mention. The sort order isn't part of the converted result, so it isn't
 * passed on.
 */
export const DescribePanel = ({ view }: { view: LeadViewState }) => (
  <Surface as="div" id={DESCRIBE_PANEL_ID}>
    <DescribeFilterBox
      target="leads"
      placeholder="e.g. approved leads with ROI over 40% tagged Q4"
      example="restricted leads still researching"
      onApply={({ leads }) => view.change(leadFiltersFromDescription(leads))}
    />
  </Surface>
);
