/*
 * Defines the columns of the lead table and how each cell shows its value, including what appears
 * when a value is missing. The column list is built from three options: whether to mark sample
 * leads, whether the inspector is open and how to color a tag. Several cells depend on each other
 * across columns: in a narrow table, the product cell takes over the stage and the critical
 * warnings from their own columns. Widths and priorities therefore have to be changed together
 * with the product cell.
 */
import type { Decimal } from "#core/api/records/common.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { productLinkFor } from "#frame/navigation/page-links.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { Tag } from "#ui/display/badge.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { RowButtons } from "#ui/table/row-actions.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import { getStage } from "../../lead-stages.ts";
import {
  LeadEligibility,
  LeadFulfillment,
  LeadMaxCost,
  LeadScoreCell,
  LeadWarningsCell,
} from "../lead-marks.tsx";
import { getCriticalWarnings, leadFigureWhy, NO_SALES_ESTIMATE } from "../lead-texts.ts";
import { LeadStageCell } from "./stage-select.tsx";

/**
 * Hides the stage if open details make the table narrow. This leaves room for the column that the list is sorted by.
 */
const HIDE_STAGE_IF_NARROW = "@max-[32rem]/table:hidden";

/**
 * Passed in by the caller, so the cells hold no tag colors of their own.
 */
type GetTagColor = (tag: string) => string;

/**
 * Any other source, or none, counts as real.
 */
export const isSampleLead = (lead: PlaneLead) => lead.data_source === "sample";

interface LeadColumnOptions {
  /** True if the list has both sample leads and real ones. */
  shouldMarkSamples: boolean;
  /**
   * Whether the inspector is open. The table is then narrower, and the inspector shows the values of the hidden
   * columns.
   */
  isInspecting: boolean;
  colorOf: GetTagColor;
}

/**
 * The result depends on the options, so it has to be built again when one changes. An open
 * inspector only affects eligibility and max buy cost, which then get medium priority; the other
 * columns keep theirs.
 */
export const createLeadColumns = ({
  shouldMarkSamples,
  isInspecting,
  colorOf,
}: LeadColumnOptions): DataTableColumn<PlaneLead>[] => [
  {
    id: "product",
    header: "Product",
    hideable: false,
    width: 320,
    maxWidth: 320,
    sticky: "start",
    className: "min-w-80 in-data-snug:min-w-55 @max-[46rem]/table:in-data-snug:min-w-44",
    // A lead is marked only in a mixed list. If every row is a sample, the label would tell the
    // rows apart from nothing, so it's left out.
    cell: (lead) => <ProductCell lead={lead} isMarkedAsSample={shouldMarkSamples && isSampleLead(lead)} />,
  },
  {
    id: "stage",
    header: "Stage",
    minWidth: 128,
    className: HIDE_STAGE_IF_NARROW,
    headerClassName: HIDE_STAGE_IF_NARROW,
    // Hidden below the same 32rem at which the product cell starts to show the stage as text. Keep
    // both widths equal, or the stage appears twice or not at all.
    cell: (lead) => <LeadStageCell lead={lead} />,
  },
  {
    id: "eligibility",
    header: "Eligibility",
    minWidth: 96,
    priority: isInspecting ? "medium" : undefined,
    cell: (lead) => <LeadEligibility lead={lead} />,
  },
  {
    id: "profit",
    header: "Profit / unit",
    numeric: true,
    sortable: true,
    // Unlike the other money and percent cells, this one also shows the fulfillment, placed before
    // the figure.
    cell: (lead) => (
      <>
        <LeadFulfillment lead={lead} />
        {renderFigure(lead, lead.profit, formatCurrency, "font-semibold")}
      </>
    ),
  },
  {
    id: "roi",
    header: "ROI",
    numeric: true,
    sortable: true,
    cell: (lead) => renderFigure(lead, lead.roi_pct, formatPercent),
  },
  {
    id: "max_cost",
    header: "Max buy cost",
    label: "Max buy cost (the most you can pay per unit and still hit your targets)",
    numeric: true,
    priority: isInspecting ? "medium" : undefined,
    cell: (lead) => <LeadMaxCost lead={lead} />,
  },
  {
    id: "sales",
    header: "Sales / mo",
    numeric: true,
    priority: "medium",
    // Only a null result counts as unknown, so an estimate of 0 still appears as a number.
    cell: (lead) => formatInteger(lead.est_monthly_sales) ?? <UnknownCell reason={NO_SALES_ESTIMATE} />,
  },
  {
    id: "score",
    header: "Score",
    label: "Score (0–100: how attractive this lead looks overall)",
    numeric: true,
    sortable: true,
    priority: "medium",
    cell: (lead) => <LeadScoreCell lead={lead} />,
  },
  {
    id: "warnings",
    header: "Warnings",
    priority: "low",
    // The product cell repeats the critical warnings in an element with `data-fold="low"`. That
    // value matches this column's priority, so change the two together.
    cell: (lead) => <LeadWarningsCell flags={lead.risk_flags} />,
  },
  {
    id: "tags",
    header: "Tags",
    priority: "low",
    // Leads without a tag list are treated like leads with an empty one, and both show "None".
    cell: (lead) => <LeadTagsCell tags={lead.tags ?? []} colorOf={colorOf} />,
  },
  {
    id: "added",
    header: "Added",
    sortable: true,
    priority: "low",
    className: "text-ink-2",
    cell: (lead) => renderTime(lead.discovered_at),
  },
  {
    id: "updated",
    header: "Updated",
    sortable: true,
    defaultHidden: true,
    className: "text-ink-2",
    cell: (lead) => renderTime(lead.updated_at),
  },
  {
    id: "actions",
    header: "Actions",
    actions: true,
    sticky: "end",
    width: 40,
    hideable: false,
    // The buttons get nothing from the lead here, so this column is the same for each row.
    cell: () => <RowButtons />,
  },
];

/**
 * Shared by profit and ROI, so that both explain a missing figure and mark a loss in the same way.
 */
function renderFigure(
  lead: PlaneLead,
  value: Decimal | null,
  format: (value: unknown) => string | null,
  className = "",
) {
  // A null value goes to the formatter too, which signals "no figure" by returning null or an
  // empty string.
  const text = format(value);
  if (!text) return <UnknownCell reason={leadFigureWhy(lead)} />;
  // The sign is read from the raw value, not from the formatted text, which may contain a currency
  // or percent sign. For example, -3.2 gets the negative color, while 0 and 4.5 don't.
  return <span className={`${className} ${Number(value) < 0 ? "text-negative" : ""}`}>{text}</span>;
}

/**
 * Used for both date columns, so a missing time reads "Not recorded" in each.
 */
const renderTime = (time: string | null) => (
  <RelativeTime timestamp={time} fallback={<MutedText>Not recorded</MutedText>} />
);

/**
 * The second line joins its parts with dots and skips the empty ones. With supplier "S" and item
 * number "12" it ends in "S #12"; without a supplier it ends in "#12". A supplier without an item
 * number isn't shown.
 */
function ProductCell({ lead, isMarkedAsSample }: { lead: PlaneLead; isMarkedAsSample: boolean }) {
  const { title, asin, brand, supplier_name: supplier, supplier_sku: sku } = lead;
  // Only the critical warnings fit here; the Warnings column gets all risk flags.
  const warnings = getCriticalWarnings(lead);
  return (
    <span className="flex items-center gap-2.5">
      <span className="@max-[46rem]/table:in-data-snug:hidden">
        <ProductThumbnail src={lead.image_url} />
      </span>
      <span className="w-0 flex-1">
        <Link
          href={productLinkFor(lead)}
          data-by-key
          className="block w-fit max-w-full font-medium text-ink hover:underline"
        >
          <OneLineTitle>{title || "Untitled product"}</OneLineTitle>
        </Link>
        <span className="flex gap-1.5 text-ink-3 text-label">
          {/* Replaces the Warnings column when it's hidden. */}
          {warnings.length > 0 && (
            <span data-fold="low" className="shrink-0">
              <StatusText tone="fail">{warnings.join(", ")}</StatusText>
            </span>
          )}
          <span className="truncate">
            {isMarkedAsSample && (
              <StatusText tone="warn" title="Sample (demo) data, not real Amazon data" className="mr-1.5">
                Sample
              </StatusText>
            )}
            <span className="hidden text-ink-2 @max-[32rem]/table:inline">
              {LEAD_STATUS_LABELS[getStage(lead)]} ·{" "}
            </span>
            <span className="tabular-nums">{asin}</span>
            {brand && ` · ${brand}`}
            {sku && (
              <span
                title={`${supplier || "Supplier"} item number`}
              >{` · ${supplier ? `${supplier} ` : ""}#${sku}`}</span>
            )}
          </span>
        </span>
      </span>
    </span>
  );
}

/**
 * With five tags, a row shows the first two and "+3". The full list is in the tooltip.
 */
const MAX_TAGS_SHOWN = 2;

/**
 * The name serves as the React key, so a lead's tags need to be distinct. The first tags in the
 * lead's own order are shown, without sorting.
 */
const LeadTagsCell = ({ tags, colorOf }: { tags: readonly string[]; colorOf: GetTagColor }) =>
  tags.length === 0 ? (
    <MutedText>None</MutedText>
  ) : (
    <span title={tags.join(", ")} className="flex items-center gap-1">
      {tags.slice(0, MAX_TAGS_SHOWN).map((name) => (
        <Tag key={name} color={colorOf(name)} className="max-w-24">
          {name}
        </Tag>
      ))}
      {tags.length > MAX_TAGS_SHOWN && (
        <span className="text-ink-3 text-label">+{tags.length - MAX_TAGS_SHOWN}</span>
      )}
    </span>
  );
