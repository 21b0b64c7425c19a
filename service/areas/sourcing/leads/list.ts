import { z } from "zod";
import type { CsvValue } from "#core/api/csv.ts";
import type { Lead, LeadListPage } from "#core/api/records/sourcing.ts";
import { isoDate } from "#service/kernel/clock.ts";
import { listOf } from "#service/kernel/fields.ts";
import { csv, percentCell, sellerInName } from "#service/kernel/files.ts";
import { offsetPage, offsetQuery, searched, sortedByKey } from "#service/kernel/lists.ts";
import type { Context } from "#service/kernel/route.ts";
import { meanOf } from "#shared/arithmetic.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#ui/product/lead-status.ts";
import { earningsOf, leadAnswer, leadEligibility, readerOf, scoreOf } from "./figures.ts";
import { hasTag, leadsOf } from "./leads.ts";

const filterQuery = z.object({
  status: listOf(z.enum(LEAD_STATUSES)),
  q: z.string().optional(),
  tag: z.string().optional(),
  min_roi: z.coerce.number().optional(),
  eligibility: z.enum(["eligible", "restricted", "unknown"]).optional(),
});

function matching(member: Context) {
  const { workspace, plane, query } = member;
  const reader = readerOf(member);
  const { status, q, tag, min_roi, eligibility } = query(filterQuery);
  const inAnyStage = searched(leadsOf(workspace, plane), q, (it) => [
    it.title,
    it.asin,
    it.brand,
    it.supplier_name,
    it.supplier_sku,
  ]).filter(
    (lead) =>
      (!tag || hasTag(lead, tag)) &&
      (min_roi === undefined || (earningsOf(reader, lead).roi ?? -Infinity) >= min_roi) &&
      (!eligibility || leadEligibility(workspace, lead) === eligibility),
  );
  return {
    inAnyStage,
    leads: inAnyStage.filter((lead) => status.length === 0 || status.includes(lead.status)),
  };
}

export function leadPage(member: Context): LeadListPage {
  const reader = readerOf(member);
  const { sort, ...position } = member.query(
    offsetQuery.extend({ sort: z.string().default("-discovered_at") }),
  );
  const { leads, inAnyStage } = matching(member);
  const ordered = sortedByKey(
    leads,
    {
      profit: (lead) => earningsOf(reader, lead).profit,
      roi_pct: (lead) => earningsOf(reader, lead).roi,
      opportunity_score: (lead) => scoreOf(reader, lead),
      discovered_at: (lead) => lead.discoveredAt,
      updated_at: (lead) => lead.updatedAt,
    },
    sort,
  );
  const { items, total } = offsetPage(ordered, position);
  const rois = leads.flatMap((lead) => earningsOf(reader, lead).roi ?? []);
  return {
    items: items.map((lead) => leadAnswer(reader, lead)),
    total,
    stage_counts: Object.fromEntries(
      LEAD_STATUSES.map((stage) => [stage, inAnyStage.filter(({ status }) => status === stage).length]),
    ),
    roi_count: rois.length,
    avg_roi_pct: rois.length > 0 ? meanOf(rois).toFixed(4) : null,
  };
}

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
  "ROI %": (it) => percentCell(it.roi_pct),
  "Margin %": (it) => percentCell(it.margin_pct),
  "Max cost": (it) => it.max_cost,
  "Est. monthly sales": (it) => it.est_monthly_sales,
  Score: (it) => it.opportunity_score,
  Eligibility: (it) => it.eligibility,
  Warnings: (it) => it.risk_flags.map((flag) => (typeof flag === "string" ? flag : flag.code)).join("; "),
  Tags: (it) => it.tags?.join("; "),
  Notes: (it) => it.notes,
  Discovered: (it) => it.discovered_at,
  Refreshed: (it) => it.refreshed_at,
  Fulfillment: (it) => it.fee_assumptions?.fulfillment,
};

export function leadFile(member: Context): Response {
  const reader = readerOf(member);
  const rows = matching(member).leads.map((record) => {
    const lead = leadAnswer(reader, record);
    return Object.values(COLUMNS).map((cell) => cell(lead));
  });
  member.note({ details: { rows: rows.length } });
  const subject = member.plane === "keepa" ? "keepa-leads" : "leads";
  const name = `zanquill-${subject}-${sellerInName(member.workspace)}-${isoDate(member.now)}.csv`;
  return csv(name, Object.keys(COLUMNS), rows);
}
