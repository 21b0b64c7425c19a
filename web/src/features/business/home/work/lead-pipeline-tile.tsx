/*
 * Shows the lead pipeline as three figures, a bar of stages with a linked list below it, and the
 * leads to act on next. The tile waits for the leads query, but takes only the total and the
 * number of loaded leads from its answer. The figures, stage counts and next leads come from the
 * dashboard's pipeline object, and each part below gets just what it draws. If the pipeline is
 * missing or the total is zero, a note with a link to research replaces them all.
 */
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { productLinkFor } from "#frame/navigation/page-links.ts";
import { formatCount, formatCurrency, formatInteger, formatPercent } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import type { HomePipeline } from "../data/pipeline.ts";
import {
  HomeEmptyNote,
  HomeFigure,
  HomeFigures,
  HomePartsBar,
  HomeSwatch,
  HomeTile,
  RowLink,
  TILE_ROW_STYLE,
  type TileProps,
  TileSection,
} from "../tile-kit.tsx";
import {
  ALL_LEADS_LINK,
  LEAD_STATUS_COLORS,
  LeadPriceCell,
  LeadStatusDot,
  RESEARCH_LINK,
} from "./lead-parts.tsx";

export function LeadPipelineTile({ dashboard: { queries, pipeline } }: TileProps) {
  const { leads } = queries;
  // The total counts all leads, while items holds only the loaded ones. With 200 loaded of 350,
  // the closing line says that ROI and next leads come from the newest 200. With all loaded, the
  // line is left out. The context stays blank until the query has data.
  return (
    <HomeTile
      tier="group"
      title="Lead pipeline"
      context={leads.data && formatCount(leads.data.total, "lead")}
      description="Open leads by stage and the next to act on."
      link={ALL_LEADS_LINK}
    >
      <QueryContent query={leads} dataName="your leads" loading={<TableSkeleton rows={5} />}>
        {({ total: totalLeads, items }) =>
          pipeline && totalLeads > 0 ? (
            <>
              <PipelineFigures pipeline={pipeline} />
              <StageBar stageCounts={pipeline.stageCounts} />
              <NextLeads leads={pipeline.next} />
              {items.length < totalLeads && (
                <p className="text-ink-3 text-meta">
                  ROI and next leads: from the newest {formatCount(items.length, "lead")}
                </p>
              )}
            </>
          ) : (
            <HomeEmptyNote title="Nothing in the pipeline yet" action={RESEARCH_LINK}>
              Save a product from Product Research and it starts here as Discovered. The stages, the cost to
              buy what you approve and the average ROI fill in as leads move.
            </HomeEmptyNote>
          )
        }
      </QueryContent>
    </HomeTile>
  );
}

/**
 * Explains the buy cost, or why there is none. With a known cost, 12 ready and 8 of them loaded,
 * it returns "For 8 of 12 approved leads". With all 12 loaded, it returns "For one of each
 * approved lead".
 */
function describeReadyCost({ ready, readyCost, loadedReadyCount }: HomePipeline): string {
  // Compared with null so that a cost of 0 still counts as known.
  if (readyCost !== null) {
    return loadedReadyCount < ready
      ? `For ${formatInteger(loadedReadyCount)} of ${formatInteger(ready)} approved leads`
      : "For one of each approved lead";
  }
  // The cost is unknown from here on. This check must come before the next one: with no approved
  // lead at all, the next line would blame the newest leads. With 3 ready and 0 loaded, that line
  // is right, because the approved leads are older than the loaded ones.
  if (ready === 0) return "No lead approved yet";
  return loadedReadyCount > 0 ? "An approved lead has no buy cost" : "None of the newest leads are approved";
}

function PipelineFigures({ pipeline }: { pipeline: HomePipeline }) {
  const { open, ready, readyCost, avgRoi, withRoi } = pipeline;
  // "None" needs both no approved lead and no cost. If leads are approved but the cost is unknown,
  // formatCurrency gets the null, and the detail below explains what's missing.
  return (
    <HomeFigures>
      <HomeFigure label="Open" value={formatInteger(open)} detail="Not bought yet" />
      <HomeFigure
        label="Buy cost"
        // The costs of leads are always in dollars, regardless of the workspace's currency.
        value={ready === 0 && readyCost === null ? "None" : formatCurrency(readyCost)}
        detail={describeReadyCost(pipeline)}
      />
      <HomeFigure
        label="Average ROI"
        value={formatPercent(avgRoi)}
        detail={withRoi > 0 ? `Across ${withRoi} open` : "No open lead has one"}
      />
    </HomeFigures>
  );
}

/**
 * The bar and the list read the same counts and colours in the same order, so the list is the
 * bar's legend. A stage with a count of 0 keeps its row in a fainter colour. The status also goes
 * into the link, where it filters the leads page.
 */
const StageBar = ({ stageCounts }: Pick<HomePipeline, "stageCounts">) => (
  <div className="grid gap-2">
    <HomePartsBar
      parts={stageCounts.map(({ status, count }) => ({
        key: status,
        value: count,
        color: LEAD_STATUS_COLORS[status],
      }))}
    />
    <ul aria-label="By stage" className="grid grid-cols-[auto_auto] gap-x-4 text-label">
      {stageCounts.map(({ status, count }) => (
        <li key={status}>
          <RowLink
            href={`/leads?status=${status}`}
            name={`${LEAD_STATUS_LABELS[status]}: ${count}`}
            className="gap-2 py-1"
          >
            <HomeSwatch color={LEAD_STATUS_COLORS[status]} />
            <span className="flex-1 truncate text-ink-2">{LEAD_STATUS_LABELS[status]}</span>
            <span className={count === 0 ? "text-ink-3" : "font-medium"}>{count}</span>
          </RowLink>
        </li>
      ))}
    </ul>
  </div>
);

/**
 * This list can be empty although the pipeline has leads, so it has a note of its own.
 */
const NextLeads = ({ leads }: { leads: HomePipeline["next"] }) =>
  leads.length === 0 ? (
    <HomeEmptyNote>No lead is being researched, waiting on approval or ready to buy.</HomeEmptyNote>
  ) : (
    <TileSection title="Next to act on" headingNote="Profit / unit">
      <ul aria-label="Next leads to act on">
        {leads.map((lead) => {
          // An empty result drops the whole ROI part, with its separator, from the detail line.
          const roi = formatPercent(lead.roi_pct);
          return (
            <li key={lead.id}>
              <Link href={productLinkFor(lead)} className={TILE_ROW_STYLE}>
                <ProductLine
                  name={lead.title ?? lead.asin}
                  detail={
                    <>
                      <LeadStatusDot lead={lead} />
                      {roi && ` · ROI ${roi}`}
                    </>
                  }
                />
                <LeadPriceCell value={lead.profit} />
              </Link>
            </li>
          );
        })}
      </ul>
    </TileSection>
  );
