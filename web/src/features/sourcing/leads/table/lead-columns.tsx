import type { Decimal } from "#core/api/records/common.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { productLinkFor } from "#frame/navigation/page-links.ts";
import { formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { Tag } from "#ui/display/badge.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { LEAD_STATUS_LABELS } from "#ui/product/lead-status.ts";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { RowButtons } from "#ui/table/row-actions.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import { stageOf } from "../../lead-stages.ts";
import {
  LeadEligibility,
  LeadFulfillment,
  LeadMaxCost,
  LeadScoreCell,
  LeadWarningsCell,
} from "../lead-marks.tsx";
import { criticalWarnings, leadFigureWhy, NO_SALES_ESTIMATE } from "../lead-texts.ts";
import { LeadStageCell } from "./stage-select.tsx";

/**
 * Hides the stage if open details make the table narrow. This leaves room for the column that the list is sorted by.
 */
const NO_ROOM_FOR_STAGE = "@max-[32rem]/table:hidden";

type ColorOf = (tag: string) => string;

export const isSampleLead = (lead: PlaneLead) => lead.data_source === "sample";

interface Setting {
  /** True if the list has both sample leads and real ones. */
  marksSamples: boolean;
  /**
   * Whether the inspector is open. The table is then narrower, and the inspector shows the values of the hidden
   * columns.
   */
  isInspecting: boolean;
  colorOf: ColorOf;
}

export const leadColumns = ({
  marksSamples,
  isInspecting,
  colorOf,
}: Setting): DataTableColumn<PlaneLead>[] => [
  {
    id: "product",
    header: "Product",
    hideable: false,
    width: 320,
    maxWidth: 320,
    sticky: "start",
    className: "min-w-80 in-data-snug:min-w-55 @max-[46rem]/table:in-data-snug:min-w-44",
    cell: (lead) => <ProductCell lead={lead} isMarked={marksSamples && isSampleLead(lead)} />,
  },
  {
    id: "stage",
    header: "Stage",
    minWidth: 128,
    className: NO_ROOM_FOR_STAGE,
    headerClassName: NO_ROOM_FOR_STAGE,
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
    cell: (lead) => (
      <>
        <LeadFulfillment lead={lead} />
        {earning(lead, lead.profit, formatCurrency, "font-semibold")}
      </>
    ),
  },
  {
    id: "roi",
    header: "ROI",
    numeric: true,
    sortable: true,
    cell: (lead) => earning(lead, lead.roi_pct, formatPercent),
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
    cell: (lead) => <LeadWarningsCell flags={lead.risk_flags} />,
  },
  {
    id: "tags",
    header: "Tags",
    priority: "low",
    cell: (lead) => <LeadTagsCell tags={lead.tags ?? []} colorOf={colorOf} />,
  },
  {
    id: "added",
    header: "Added",
    sortable: true,
    priority: "low",
    className: "text-ink-2",
    cell: (lead) => when(lead.discovered_at),
  },
  {
    id: "updated",
    header: "Updated",
    sortable: true,
    defaultHidden: true,
    className: "text-ink-2",
    cell: (lead) => when(lead.updated_at),
  },
  {
    id: "actions",
    header: "Actions",
    actions: true,
    sticky: "end",
    width: 40,
    hideable: false,
    cell: () => <RowButtons />,
  },
];

function earning(
  lead: PlaneLead,
  value: Decimal | null,
  format: (value: unknown) => string | null,
  className = "",
) {
  const text = format(value);
  if (!text) return <UnknownCell reason={leadFigureWhy(lead)} />;
  return <span className={`${className} ${Number(value) < 0 ? "text-negative" : ""}`}>{text}</span>;
}

const when = (time: string | null) => <RelativeTime at={time} fallback={<Muted>Not recorded</Muted>} />;

function ProductCell({ lead, isMarked }: { lead: PlaneLead; isMarked: boolean }) {
  const { title, asin, brand, supplier_name: supplier, supplier_sku: sku } = lead;
  const warnings = criticalWarnings(lead);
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
            {isMarked && (
              <StatusText tone="warn" title="Sample (demo) data, not real Amazon data" className="mr-1.5">
                Sample
              </StatusText>
            )}
            <span className="hidden text-ink-2 @max-[32rem]/table:inline">
              {LEAD_STATUS_LABELS[stageOf(lead)]} ·{" "}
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

const TAGS_SHOWN = 2;

const LeadTagsCell = ({ tags, colorOf }: { tags: readonly string[]; colorOf: ColorOf }) =>
  tags.length === 0 ? (
    <Muted>None</Muted>
  ) : (
    <span title={tags.join(", ")} className="flex items-center gap-1">
      {tags.slice(0, TAGS_SHOWN).map((name) => (
        <Tag key={name} color={colorOf(name)} className="max-w-24">
          {name}
        </Tag>
      ))}
      {tags.length > TAGS_SHOWN && <span className="text-ink-3 text-label">+{tags.length - TAGS_SHOWN}</span>}
    </span>
  );
