/** Combines the responses of one or both planes into one page of the list. */

import type { DataPlane } from "#core/api/plane.ts";
import type { Lead, LeadListPage, PlaneLead } from "#core/api/records/sourcing.ts";
import { clamp, sumOf } from "#shared/arithmetic.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { LEAD_STATUSES } from "#ui/product/lead-status.ts";
import { mergePlaneLists } from "#ui/product/record-planes.ts";
import type { StageCounts } from "../../lead-stages.ts";
import { onPlane } from "../lead.ts";
import type { LeadSort } from "./lead-filters.ts";

/** The most leads that the service returns at once. */
export const MOST_LEADS = 500;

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
  truncated: boolean;
}

const limitOf = (count: number) => clamp(Math.floor(count) || 1, 1, MOST_LEADS);

/**
 * A merged page combines leads from both planes, so any earlier lead could end up on it. Request each plane's leads
 * from the beginning, not just from this page's offset.
 */
export const rangeOf = ({ page, size }: Paging, merged: boolean) =>
  merged
    ? { limit: limitOf((page + 1) * size), offset: 0 }
    : { limit: limitOf(size), offset: page * limitOf(size) };

const sum = (values: unknown[]) => sumOf(values, (value) => toNumberOrNull(value) ?? 0);

function totalsOf(answers: LeadListPage[]) {
  const withRoi = answers.filter(
    ({ roi_count, avg_roi_pct }) => roi_count > 0 && toNumberOrNull(avg_roi_pct) !== null,
  );
  const count = sum(withRoi.map(({ roi_count }) => roi_count));
  const stages = LEAD_STATUSES.map((stage) => [stage, sum(answers.map((it) => it.stage_counts?.[stage]))]);
  return {
    total: sum(answers.map(({ total }) => total)),
    stages: Object.fromEntries(stages) as StageCounts,
    roi: {
      count,
      avg: count > 0 ? sum(withRoi.map((it) => Number(it.avg_roi_pct) * it.roi_count)) / count : null,
    },
  };
}

export const pageOfPlane = (answer: LeadListPage, plane: DataPlane): LeadPage => ({
  ...totalsOf([answer]),
  items: answer.items.map(onPlane(plane)),
  truncated: false,
});

export function mergedPage(
  amazon: LeadListPage,
  keepa: LeadListPage,
  { field, dir }: LeadSort,
  { page, size }: Paging,
): LeadPage {
  const keyOf = (lead: Lead) =>
    field === "discovered_at" || field === "updated_at" ? lead[field] : toNumberOrNull(lead[field]);
  const all = mergePlaneLists({ amazon: amazon.items, keepa: keepa.items }, keyOf, dir === "asc");
  return {
    ...totalsOf([amazon, keepa]),
    items: all.slice(page * size, (page + 1) * size),
    truncated: Math.max(amazon.total, keepa.total) > MOST_LEADS,
  };
}
