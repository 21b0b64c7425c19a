/*
 * Builds the report on the workspace's saved leads: a count for each stage, a table with a row per
 * lead, and closing notes. The leads are read once, and the counts, the table and the notes all
 * use that list, so their totals agree. Prices, profit and eligibility are worked out per lead
 * while the table is built.
 */
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import {
  type FigureContext,
  getEarnings,
  getLeadEligibility,
} from "#service/areas/sourcing/leads/figures.ts";
import { getLeads } from "#service/areas/sourcing/leads/leads.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { capitalize, formatCount } from "#shared/format.ts";
import {
  createMetricsSection,
  createNotesSection,
  createTableSection,
  type MetricRow,
  type ReportBody,
} from "./sections.ts";

const source = "Your leads";
/**
 * Turns 12.5 into "12.50" and 0 into "0.00". Null stays null, so an unknown profit isn't shown as
 * zero.
 */
const toTwoDecimals = (value: number | null) => value?.toFixed(2) ?? null;

export function createLeadsReport(figureContext: FigureContext): ReportBody {
  const { workspace } = figureContext;
  const leads = getLeads(workspace);
  // A stage without leads has no entry in this map. The metrics go through `LEAD_STATUSES` instead
  // and fall back to 0, so empty stages are still listed.
  const stages = Map.groupBy(leads, ({ status }) => status);
  // The note counts every other lead as Amazon research: with 10 leads and 4 from Keepa, it names
  // 6 and 4. Without Keepa leads, the note is left out.
  const keepaCount = leads.filter(({ plane }) => plane === "keepa").length;
  return {
    title: "Leads pipeline",
    subtitle: formatCount(leads.length, "lead"),
    sections: [
      createMetricsSection(
        "By stage",
        LEAD_STATUSES.map((it): MetricRow => [LEAD_STATUS_LABELS[it], "count", stages.get(it)?.length ?? 0]),
        { source, columns: ["Leads"] },
      ),
      createTableSection(
        "Leads",
        leads,
        [
          ["ASIN", "text", ({ asin }) => asin],
          ["Product", "text", ({ title }) => title],
          ["Stage", "text", ({ status }) => LEAD_STATUS_LABELS[status]],
          ["Buy cost", "usd", (lead) => lead.acquisition_cost],
          ["Sale price", "usd", (lead) => getEarnings(figureContext, lead).price],
          ["Profit / unit", "usd", (lead) => toTwoDecimals(getEarnings(figureContext, lead).profit)],
          ["ROI", "pct", (lead) => toTwoDecimals(getEarnings(figureContext, lead).roi)],
          ["Fulfillment", "text", (lead) => getEarnings(figureContext, lead).fulfillment],
          ["Eligibility", "text", (lead) => capitalize(getLeadEligibility(workspace, lead))],
          ["Supplier", "text", (lead) => lead.supplier_name, "None"],
          ["Research", "text", ({ plane }) => capitalize(plane)],
          ["Saved", "date", ({ discoveredAt }) => toIsoString(discoveredAt)],
        ],
        { source, empty_message: "No leads yet." },
      ),
      createNotesSection(
        keepaCount > 0 &&
          `Combines ${formatCount(leads.length - keepaCount, "lead")} from Amazon research and ${formatCount(keepaCount, "lead")} from Keepa research.`,
        "Profit and ROI are estimates, from each product's last analysis and your buying criteria.",
      ),
    ],
  };
}
