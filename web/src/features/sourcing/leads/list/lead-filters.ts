/** The lead list's filters, and how to convert them for facets, saved searches and descriptions. */

import type { NlSearchResult } from "#core/api/records/assistant.ts";
import type { LeadEligibility, LeadStatus, LeadTag, SavedSearch } from "#core/api/records/sourcing.ts";
import { toNumberOrNull } from "#shared/format.ts";
import type { FacetDef, FacetValues } from "#ui/filter/facets.ts";
import type { TableSort } from "#ui/table/model.ts";
import { LEAD_STAGE_OPTIONS, toStage } from "../../lead-stages.ts";
import { getTagKey, hasTag, isSameTag } from "../../tags/tag-names.ts";
import { toTextOrBlank } from "../lead-texts.ts";

/**
 * Filters that can be set together. In each field, the empty value (no statuses, a blank tag or
 * null) means that the field doesn't restrict the list.
 */
export interface LeadFilters {
  statuses: LeadStatus[];
  tag: string;
  /**
   * In percent. 0 is a real threshold, so test for null and not for a falsy value.
   */
  min_roi: number | null;
  eligibility: LeadEligibility | null;
}

/** Everything that decides which leads are listed, and in which order. */
export interface LeadView {
  /** The single stage from the pipeline strip or the URL. */
  status: LeadStatus | null;
  q: string;
  sort: LeadSort;
  filters: LeadFilters;
}

export const NO_LEAD_FILTERS: LeadFilters = { statuses: [], tag: "", min_roi: null, eligibility: null };

export const hasLeadFilters = ({ statuses, tag, min_roi, eligibility }: LeadFilters) =>
  statuses.length > 0 || tag !== "" || min_roi !== null || eligibility !== null;

/** The service's sort fields, by table column. */
const LEAD_SORT_KEYS = {
  profit: "profit",
  roi: "roi_pct",
  score: "opportunity_score",
  added: "discovered_at",
  updated: "updated_at",
} as const;

/**
 * id is the table column and field is the service's name for it, so the two can differ: column
 * "roi" sorts by "roi_pct".
 */
export interface LeadSort extends TableSort {
  field: (typeof LEAD_SORT_KEYS)[keyof typeof LEAD_SORT_KEYS];
}

/**
 * Both directions for each column. The lookups below return these same objects, so an unchanged
 * sort keeps its identity between renders, which the memoized page in use-lead-list.ts depends on.
 */
const LEAD_SORTS = Object.entries(LEAD_SORT_KEYS).flatMap(([id, field]): LeadSort[] => [
  { id, field, dir: "asc" },
  { id, field, dir: "desc" },
]);

export const NEWEST_FIRST: LeadSort = { id: "added", field: "discovered_at", dir: "desc" };

/**
 * The service's notation marks descending order with a minus sign: ROI from high to low becomes
 * "-roi_pct", and from low to high "roi_pct".
 */
export const toSortParam = ({ field, dir }: LeadSort) => (dir === "desc" ? `-${field}` : field);

/**
 * Having no sort, or a column that the service can't sort by, leads to the default order.
 */
export const toLeadSort = (sort: TableSort | null) =>
  LEAD_SORTS.find(({ id, dir }) => id === sort?.id && dir === sort.dir) ?? NEWEST_FIRST;

const LEAD_ELIGIBILITY_OPTIONS = [
  { value: "eligible", label: "Eligible" },
  { value: "restricted", label: "Restricted" },
  { value: "unknown", label: "Unknown" },
] as const;

const LEAD_ROI_THRESHOLDS = [20, 30, 50, 100];

/**
 * Builds the options so that the current filter always has one to match, even if it came from a
 * saved search or a description. With min_roi 40, the thresholds become 20, 30, 40, 50, 100; with
 * 30, the set prevents a duplicate.
 */
export function leadFacets(tagNames: readonly string[], { tag, min_roi }: LeadFilters): FacetDef[] {
  const tags = !tag || hasTag(tagNames, tag) ? tagNames : [...tagNames, tag];
  const thresholds = new Set(LEAD_ROI_THRESHOLDS);
  if (min_roi !== null) thresholds.add(min_roi);
  // Without the comparison function, sort would compare as text and put 100 before 20.
  const sortedThresholds = [...thresholds].sort((a, b) => a - b);
  return [
    // Use the filter's own spelling as the value. Otherwise, it wouldn't match an option with a different case.
    {
      id: "tag",
      label: "Tag",
      kind: "single",
      options: tags.map((name) => ({ value: isSameTag(name, tag) ? tag : name, label: name })),
    },
    { id: "eligibility", label: "Eligibility", kind: "single", options: LEAD_ELIGIBILITY_OPTIONS },
    {
      id: "roi",
      label: "ROI",
      kind: "single",
      options: sortedThresholds.map((minRoi) => ({ value: String(minRoi), label: `At least ${minRoi}%` })),
    },
    { id: "stages", label: "Several stages", kind: "multi", options: LEAD_STAGE_OPTIONS },
  ];
}

/**
 * A blank tag becomes null, the facets' value for nothing selected. A min_roi of 0 survives as "0"
 * because only null is replaced.
 */
export const toFacetValues = ({ tag, eligibility, min_roi, statuses }: LeadFilters): FacetValues => ({
  tag: tag || null,
  eligibility,
  roi: min_roi?.toString() ?? null,
  stages: statuses,
});

/** Drops invalid values. */
export const fromFacetValues = ({ tag, eligibility, roi, stages }: Record<string, unknown>): LeadFilters => ({
  statuses: Array.isArray(stages) ? [...new Set(stages.map(toStage).filter((stage) => stage !== null))] : [],
  tag: toTextOrBlank(tag),
  min_roi: toNumberOrNull(roi),
  eligibility: LEAD_ELIGIBILITY_OPTIONS.find(({ value }) => value === eligibility)?.value ?? null,
});

/**
 * Returns the tags to offer as filters: those in use (or all, until usage is known), the current one, and those on the
 * page.
 */
export function getOfferedTags(
  catalogue: readonly LeadTag[],
  leadCountByTag: ReadonlyMap<string, number> | null,
  currentTag: string,
  pageTags: readonly string[],
): string[] {
  // Counts are looked up by tag key, not by spelling. A tag with a count of 0, or with none, is
  // unused.
  const isUsed = (name: string) => !leadCountByTag || Boolean(leadCountByTag.get(getTagKey(name)));
  const usedNames = catalogue
    .map(({ name }) => name)
    .filter((name) => isUsed(name) || isSameTag(name, currentTag));
  // If a tag is spelled in two ways, use the spelling on the page.
  const nameByKey = new Map([...usedNames, ...pageTags].map((name) => [getTagKey(name), name]));
  // A Map keeps the position of a key's first entry but the value of its last. So a catalogue tag
  // "q4" that the page spells "Q4" stays in its place and is shown as "Q4".
  return [...nameByKey.values()];
}

/**
 * Stores the filters flat, next to the stage, search text and sort, under their names in
 * LeadFilters. fromSavedSearch relies on these names.
 */
export const toSavedSearch = ({ status, q, sort, filters }: LeadView): SavedSearch["filters"] => ({
  status,
  q: q.trim(),
  sort: toSortParam(sort),
  ...filters,
});

/**
 * Treats the saved values as unchecked input. An unknown sort is left out of the result instead of
 * being replaced by the default, while invalid filters become empty.
 */
export function fromSavedSearch(savedFilters: SavedSearch["filters"]): Partial<LeadView> {
  const sort = LEAD_SORTS.find((option) => toSortParam(option) === savedFilters.sort);
  return {
    status: toStage(savedFilters.status),
    q: toTextOrBlank(savedFilters.q),
    ...(sort && { sort }),
    filters: fromFacetValues({ ...savedFilters, roi: savedFilters.min_roi, stages: savedFilters.statuses }),
  };
}

/**
 * Missing fields, or no lead filters at all, give a blank search and empty filters rather than
 * undefined values.
 */
export function leadFiltersFromDescription(
  describedFilters: NlSearchResult["leads"],
): Omit<LeadView, "sort"> {
  const filters = fromFacetValues({
    tag: describedFilters?.tag?.trim(),
    eligibility: describedFilters?.eligibility,
    roi: describedFilters?.min_roi,
    stages: describedFilters?.status,
  });
  // Counted after invalid and repeated stages are gone. A single stage moves to status, where the
  // pipeline strip can show it as selected: ["researching"] gives status "researching" and empty
  // statuses. Two or more stay in the "Several stages" facet.
  const hasOneStage = filters.statuses.length === 1;
  return {
    status: hasOneStage ? toStage(filters.statuses[0]) : null,
    q: describedFilters?.q?.trim() ?? "",
    filters: hasOneStage ? { ...filters, statuses: [] } : filters,
  };
}
