/*
 * Draws the top of a lead's details: the product, its main figures, a verdict with cautions, and
 * buttons for the next steps. Helpers derive each of these states from the lead, and the
 * components choose the layout and the colours. LeadHero and LeadFigures both call
 * leadMaxCostState with the same lead, so the figure in the grid and the reason below it can't
 * drift apart. Nothing is stored here; a changed lead simply gives a new picture.
 */
import { Copy } from "lucide-react";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { leadMaxCostState } from "#features/profit/max-cost.ts";
import { PastAnalysisNote } from "#features/profit/past-analysis.tsx";
import { formatCurrency, formatPercent } from "#shared/format.ts";
import { copyAsin } from "#ui/clipboard.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, toneOf } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ExplainText, UnknownValue } from "#ui/overlay/explain.tsx";
import { NoMaxCostMark } from "#ui/product/max-cost.tsx";
import { OpenOnAmazonButton } from "#ui/product/product-links.tsx";
import { isBeforePurchase } from "../../lead-stages.ts";
import { SaveToFolderButton } from "../../save-to-folder.tsx";
import { getResearchAction, leadSavedItem } from "../lead.ts";
import { LeadFulfillment } from "../lead-marks.tsx";
import { getLeadCautions, leadFigureWhy, leadProfitState } from "../lead-texts.ts";

export function LeadHero({ lead }: { lead: PlaneLead }) {
  const { title, asin, brand } = lead;
  // The verdict sets the colour and the text says why. Together they form the key below, so React
  // replaces the paragraph when either changes, inside a status region that screen readers
  // announce.
  const { verdict, text } = leadProfitState(lead);
  // A maximum cost of kind "none" comes with a reason, which gets its own paragraph under the
  // verdict. The other kinds show nothing there.
  const maxCost = leadMaxCostState(lead);
  const research = getResearchAction(lead);
  // An empty title falls back to "Untitled product", just like a missing one. The note about a
  // past analysis needs four things: a good verdict, the "amazon" plane, a stage before purchase
  // and a known analysis time. Moving the lead to "purchased" therefore removes it.
  return (
    <div className="grid grid-cols-1 gap-3">
      <div>
        <h3 title={title ?? undefined} className="line-clamp-3 font-semibold text-ink text-subhead">
          {title || "Untitled product"}
        </h3>
        <p className="flex items-center gap-1 text-ink-3 text-label">
          <span className="font-mono">{asin}</span>
          <Button
            type="button"
            variant="ghost"
            size="icon-xs"
            aria-label="Copy ASIN"
            title="Copy ASIN"
            onClick={() => copyAsin(asin, `Copied ${asin}`)}
          >
            <Copy aria-hidden="true" />
          </Button>
          {brand && <span className="truncate">· {brand}</span>}
        </p>
      </div>
      <LeadFigures lead={lead} />
      <div role="status" className="grid gap-1">
        <StatusText key={verdict + text} as="p" tone={toneOf(verdict)} className="whitespace-normal">
          {text}
        </StatusText>
        {getLeadCautions(lead).map((caution) => (
          <StatusText key={caution} as="p" tone="warn" className="whitespace-normal">
            {caution}
          </StatusText>
        ))}
        {verdict === "up" && lead.plane === "amazon" && isBeforePurchase(lead) && lead.refreshed_at && (
          <PastAnalysisNote analysis={{ retrieved_at: lead.refreshed_at }} />
        )}
      </div>
      {maxCost.kind === "none" && <p className="text-ink-2 text-label">{maxCost.reason}</p>}
      <div className="flex flex-wrap gap-2">
        <Button asChild variant="secondary" size="sm">
          <Link href={research.href}>{research.label}</Link>
        </Button>
        <OpenOnAmazonButton asin={asin} />
        <SaveToFolderButton item={leadSavedItem(lead)} />
      </div>
    </div>
  );
}

/**
 * Profit can be coloured both ways: "4.20" is positive, "-1.00" is negative, and "0" or a missing
 * profit stays neutral. ROI is coloured only when it's below zero.
 */
function LeadFigures({ lead }: { lead: PlaneLead }) {
  const profit = formatCurrency(lead.profit);
  const maxCost = leadMaxCostState(lead);
  // Profit and ROI share this mark, so both give the same reason when they are missing.
  const unknown = <UnknownValue why={leadFigureWhy(lead)} className="text-copy" />;
  // Accepts false as well as a class name, so that the result of getLossStyle can be passed on
  // directly.
  const getFigureStyle = (className?: string | false) =>
    mergeClasses(FIGURE_STYLE, "mt-0.5 text-stat", className);
  // Number(null) is 0 and Number(undefined) is NaN. Neither is below zero, so a missing value
  // isn't coloured as a loss.
  const getLossStyle = (value: unknown) => Number(value) < 0 && "text-negative";
  // The label on the profit figure repeats the amount or says "unknown", because the visible mark
  // for a missing value has no amount to read out.
  return (
    <dl className="grid grid-cols-[repeat(auto-fit,minmax(7rem,1fr))] gap-x-3 gap-y-2">
      <div>
        <dt className={LABEL_STYLE}>Profit per unit</dt>
        <dd className={getFigureStyle(Number(lead.profit) > 0 ? "text-positive" : getLossStyle(lead.profit))}>
          <figure aria-label={`Profit per unit: ${profit ?? "unknown"}`}>
            {profit ?? unknown} <LeadFulfillment lead={lead} />
          </figure>
        </dd>
      </div>
      <div>
        <dt className={LABEL_STYLE}>ROI</dt>
        <dd className={getFigureStyle(getLossStyle(lead.roi_pct))}>
          {formatPercent(lead.roi_pct) ?? unknown}
        </dd>
      </div>
      <div>
        <dt className={LABEL_STYLE}>
          <ExplainText why="The most you can pay per unit and still hit your profit targets">
            Max buy cost
          </ExplainText>
        </dt>
        <dd className={getFigureStyle()}>
          {maxCost.value ?? <NoMaxCostMark d={maxCost} short className="text-copy" />}
        </dd>
      </div>
    </dl>
  );
}
