/** Combines the responses of one or both planes into one page of the list. */

import type { DataPlane } from "#core/api/plane.ts";
import type { Lead, LeadListPage, PlaneLead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { clamp, sumBy } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { mergePlaneLists } from "#ui/product/record-planes.ts";
import type { StageCounts } from "../../lead-stages.ts";
import { withPlane } from "../lead.ts";
import type { LeadSort } from "./lead-filters.ts";

/** The most leads that the service returns at once. */
export const MAX_LEADS = 500;

export interface Paging {
  /** Starts at 0. */
  page: number;
  size: number;
}

export interface AverageRoi {
  avg: number | null;
  count: number;
}

export interface LeadPage {
  items: PlaneLead[];
  total: number;
  stages: StageCounts;
  roi: AverageRoi;
  /** True if a plane has more leads than the service returns at once, so the merged list is incomplete. */
  isTruncated: boolean;
}

const clampLimit = (count: number) => clamp(Math.floor(count) || 1, 1, MAX_LEADS);

/**
 * A merged page combines leads from both planes, so any earlier lead could end up on it. Request each plane's leads
 * from the beginning, not just from this page's offset.
 */
export const getRange = ({ page, size }: Paging, isMerged: boolean) =>
  isMerged
    ? { limit: clampLimit((page + 1) * size), offset: 0 }
    : { limit: clampLimit(size), offset: page * clampLimit(size) };

const sumValues = (values: unknown[]) => sumBy(values, (value) => toNumberOrNull(value) ?? 0);

/** Weights each response's average by the number of its leads. */
function calculateAverageRoi(responses: LeadListPage[]): AverageRoi {
  const responsesWithRoi = responses.filter(
    ({ roi_count, avg_roi_pct }) => roi_count > 0 && toNumberOrNull(avg_roi_pct) !== null,
  );
  const count = sumBy(responsesWithRoi, ({ roi_count }) => roi_count);
  if (count === 0) return { avg: null, count };
  const total = sumBy(responsesWithRoi, (it) => Number(it.avg_roi_pct) * it.roi_count);
  return { avg: total / count, count };
}

function sumTotals(responses: LeadListPage[]) {
  const stages = LEAD_STATUSES.map((stage) => [
    stage,
    sumValues(responses.map((it) => it.stage_counts?.[stage])),
  ]);
  return {
    total: sumValues(responses.map(({ total }) => total)),
    stages: Object.fromEntries(stages) as StageCounts,
    roi: calculateAverageRoi(responses),
  };
}

export const buildPlanePage = (response: LeadListPage, plane: DataPlane): LeadPage => ({
  ...sumTotals([response]),
  items: response.items.map(withPlane(plane)),
  isTruncated: false,
});

export function buildMergedPage(
  amazon: LeadListPage,
  keepa: LeadListPage,
  { field, dir }: LeadSort,
  { page, size }: Paging,
): LeadPage {
  const getSortValue = (lead: Lead) =>
    field === "discovered_at" || field === "updated_at" ? lead[field] : toNumberOrNull(lead[field]);
  const mergedLeads = mergePlaneLists(
    { amazon: amazon.items, keepa: keepa.items },
    getSortValue,
    dir === "asc",
  );
  return {
    ...sumTotals([amazon, keepa]),
    items: mergedLeads.slice(page * size, (page + 1) * size),
    isTruncated: Math.max(amazon.total, keepa.total) > MAX_LEADS,
  };
}
