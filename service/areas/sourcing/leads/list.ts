/*
 * Selects, sorts and summarizes the leads of the request's plane, for the list page and for the
 * CSV download. Both go through `findMatchingLeads`, so the same filters give the same leads in
 * either place. Figures such as profit and ROI are worked out from the records through a shared
 * figure context, and records become `Lead` responses only for the rows that are returned.
 */
import { z } from "zod";
import type { CsvValue } from "#core/api/csv.ts";
import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { toIsoDate } from "#service/kernel/clock.ts";
import { repeatable } from "#service/kernel/fields.ts";
import { createCsvResponse, formatPercentCell, getWorkspaceSlug } from "#service/kernel/files.ts";
import { getOffsetPage, offsetQuery, searchItems, sortByKey } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { getMean } from "#shared/arithmetic.ts";
import { getEarnings, getFigureContext, getLeadEligibility, getScore, toLeadResponse } from "./figures.ts";
import { getLeads, hasTag } from "./leads.ts";
import type { LeadRecord } from "./record.ts";

/**
 * Values arrive as text, so `min_roi` is converted to a number. `status` can be repeated, and no
 * status at all means every stage.
 */
const filterQuery = z.object({
  status: repeatable(z.enum(LEAD_STATUSES)),
  q: z.string().optional(),
  tag: z.string().optional(),
  min_roi: z.coerce.number().optional(),
  eligibility: z.enum(["eligible", "restricted", "unknown"]).optional(),
});

/**
 * Applies the stage filter last and returns the leads from before and after it, because the counts
 * per stage must not depend on the chosen stage.
 */
function findMatchingLeads(member: Context) {
  const { workspace, plane, parseQuery } = member;
  const context = getFigureContext(member);
  const { status, q, tag, min_roi, eligibility } = parseQuery(filterQuery);
  function matchesFilters(lead: LeadRecord): boolean {
    if (tag && !hasTag(lead, tag)) return false;
    // Compares with undefined, so that a minimum of 0 still filters: it keeps an ROI of 0 and
    // drops one of -5. Leads without an ROI fail any minimum.
    if (min_roi !== undefined) {
      const { roi } = getEarnings(context, lead);
      if (roi === null || roi < min_roi) return false;
    }
    return !eligibility || getLeadEligibility(workspace, lead) === eligibility;
  }
  const leadsInAnyStage = searchItems(getLeads(workspace, plane), q, (it) => [
    it.title,
    it.asin,
    it.brand,
    it.supplier_name,
    it.supplier_sku,
  ]).filter(matchesFilters);
  return {
    leadsInAnyStage,
    leads: leadsInAnyStage.filter((lead) => status.length === 0 || status.includes(lead.status)),
  };
}

export function getLeadPage(member: Context): LeadListPage {
  const context = getFigureContext(member);
  // Reads only sorting and paging. The filters are parsed separately in `findMatchingLeads`.
  const { sort, ...paging } = member.parseQuery(
    offsetQuery.extend({ sort: z.string().default("-discovered_at") }),
  );
  const { leads, leadsInAnyStage } = findMatchingLeads(member);
  // Sorts all matching leads before the page is cut out, so the order holds across pages.
  const sortedLeads = sortByKey(
    leads,
    {
      profit: (lead) => getEarnings(context, lead).profit,
      roi_pct: (lead) => getEarnings(context, lead).roi,
      opportunity_score: (lead) => getScore(context, lead),
      discovered_at: (lead) => lead.discoveredAt,
      updated_at: (lead) => lead.updatedAt,
    },
    sort,
  );
  const { items, total } = getOffsetPage(sortedLeads, paging);
  // Covers all matching leads, not just this page. Leads without an ROI don't count as zero: 10,
  // null and 30 give a count of 2 and an average of "20.0000".
  const rois = leads.map((lead) => getEarnings(context, lead).roi).filter((roi) => roi !== null);
  return {
    items: items.map((lead) => toLeadResponse(context, lead)),
    total,
    stage_counts: Object.fromEntries(
      LEAD_STATUSES.map((stage) => [stage, leadsInAnyStage.filter(({ status }) => status === stage).length]),
    ),
    roi_count: rois.length,
    avg_roi_pct: rois.length > 0 ? getMean(rois).toFixed(4) : null,
  };
}

/**
 * The order of the entries is the order of the columns, for the header and the cells alike. Rows
 * are found by their leading ASIN in the tests, so that column has to stay first.
 */
const COLUMNS: Record<string, (lead: Lead) => CsvValue> = {
  ASIN: (it) => it.asin,
  Title: (it) => it.title,
  Brand: (it) => it.brand,
  Stage: (it) => it.status && LEAD_STATUS_LABELS[it.status],
  Supplier: (it) => it.supplier_name,
  "Supplier URL": (it) => it.supplier_url,
  "Supplier SKU": (it) => it.supplier_sku,
  "Pack quantity": (it) => it.pack_quantity,
  "Cost per unit": (it) => it.acquisition_cost,
  "Sale price": (it) => it.sale_price,
  Profit: (it) => it.profit,
  "ROI %": (it) => formatPercentCell(it.roi_pct),
  "Margin %": (it) => formatPercentCell(it.margin_pct),
  "Max cost": (it) => it.max_cost,
  "Est. monthly sales": (it) => it.est_monthly_sales,
  Score: (it) => it.opportunity_score,
  Eligibility: (it) => it.eligibility,
  // Warnings are either plain strings or objects with a code, and share one cell.
  Warnings: (it) => it.risk_flags.map((flag) => (typeof flag === "string" ? flag : flag.code)).join("; "),
  Tags: (it) => it.tags?.join("; "),
  Notes: (it) => it.notes,
  Discovered: (it) => it.discovered_at,
  Refreshed: (it) => it.refreshed_at,
  // Takes the method that the fees were calculated with, which exists even if the user didn't
  // enter one. Without fee assumptions the cell has no value.
  Fulfillment: (it) => it.fee_assumptions?.fulfillment,
};

/**
 * Exports every matching lead, since `sort` and paging parameters aren't read here.
 */
export function createLeadFile(member: Context): Response {
  const context = getFigureContext(member);
  const rows = findMatchingLeads(member).leads.map((record) => {
    const lead = toLeadResponse(context, record);
    return Object.values(COLUMNS).map((cell) => cell(lead));
  });
  member.addAuditDetails({ details: { rows: rows.length } });
  const subject = member.plane === "keepa" ? "keepa-leads" : "leads";
  const name = `zanquill-${subject}-${getWorkspaceSlug(member.workspace)}-${toIsoDate(member.now)}.csv`;
  return createCsvResponse(name, Object.keys(COLUMNS), rows);
}
