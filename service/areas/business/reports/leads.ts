import { earningsOf, leadEligibility, type Reader } from "#service/areas/sourcing/leads/figures.ts";
import { leadsOf } from "#service/areas/sourcing/leads/leads.ts";
import { iso } from "#service/kernel/clock.ts";
import { capitalize, countOf } from "#shared/format.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#ui/product/lead-status.ts";
import { type MetricRow, metricsSection, notesSection, type ReportBody, tableSection } from "./sections.ts";

const source = "Your leads";
const inHundredths = (value: number | null) => value?.toFixed(2) ?? null;

export function leadsReport(reader: Reader): ReportBody {
  const { workspace } = reader;
  const leads = leadsOf(workspace);
  const stages = Map.groupBy(leads, ({ status }) => status);
  const ofKeepa = leads.filter(({ plane }) => plane === "keepa").length;
  return {
    title: "Leads pipeline",
    subtitle: countOf(leads.length, "lead"),
    sections: [
      metricsSection(
        "By stage",
        LEAD_STATUSES.map((it): MetricRow => [LEAD_STATUS_LABELS[it], "count", stages.get(it)?.length ?? 0]),
        { source, columns: ["Leads"] },
      ),
      tableSection(
        "Leads",
        leads,
        [
          ["ASIN", "text", ({ asin }) => asin],
          ["Product", "text", ({ title }) => title],
          ["Stage", "text", ({ status }) => LEAD_STATUS_LABELS[status]],
          ["Buy cost", "usd", (lead) => lead.acquisition_cost],
          ["Sale price", "usd", (lead) => earningsOf(reader, lead).price],
          ["Profit / unit", "usd", (lead) => inHundredths(earningsOf(reader, lead).profit)],
          ["ROI", "pct", (lead) => inHundredths(earningsOf(reader, lead).roi)],
          ["Fulfillment", "text", (lead) => earningsOf(reader, lead).fulfillment],
          ["Eligibility", "text", (lead) => capitalize(leadEligibility(workspace, lead))],
          ["Supplier", "text", (lead) => lead.supplier_name, "None"],
          ["Research", "text", ({ plane }) => capitalize(plane)],
          ["Saved", "date", ({ discoveredAt }) => iso(discoveredAt)],
        ],
        { source, empty_message: "No leads yet." },
      ),
      notesSection(
        ofKeepa > 0 &&
          `Combines ${countOf(leads.length - ofKeepa, "lead")} from Amazon research and ${countOf(ofKeepa, "lead")} from Keepa research.`,
        "Profit and ROI are estimates, from each product's last analysis and your buying criteria.",
      ),
    ],
  };
}
