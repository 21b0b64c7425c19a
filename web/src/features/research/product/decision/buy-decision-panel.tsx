/*
 * Draws the card that answers whether to buy the product, with everything in it taken from one
 * analysis. The reason for missing figures is worked out first, because the verdict, the line
 * beside it and the unit figures share it. Edits leave through `pageState`, and new figures come
 * back as props, so the panel keeps no figures of its own. Figures that may lag behind the fields
 * are dimmed, while the fields keep their full opacity.
 */
import { type ReactNode, useId } from "react";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { PastAnalysisNote } from "#features/profit/past-analysis.tsx";
import { missingInputsText } from "#features/profit/product-helpers.ts";
import { ProfitWarnings } from "#features/profit/profit-breakdown.tsx";
import { Button } from "#ui/controls/button.tsx";
import { StatusText, toneOf } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Eyebrow } from "#ui/page/surface.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { FLAG_STATUSES, type ProductFlag } from "../flags/flag-model.ts";
import type { ProductPageState } from "../use-product-analysis.ts";
import { DecisionFields } from "./decision-fields.tsx";
import { MaxCostBlock, UnitFigures } from "./decision-figures.tsx";
import { buyVerdict, VERDICT_LABELS } from "./verdict.ts";
import { YourTargets } from "./your-targets.tsx";

interface BuyDecisionPanelProps {
  pageState: ProductPageState;
  analysis: ProductAnalysis;
  flags: readonly ProductFlag[];
  /** The text in the cost field. `lastUsed` is set if it comes from the last analysis. */
  cost: { value: string; lastUsed: string | null };
  onOpenProfit: () => void;
  /**
   * Rendered between the figures and the targets without a wrapper, so any padding or border has
   * to come from the node itself.
   */
  notice: ReactNode;
  /**
   * Stands beside the targets in the widest layout and below them in a narrower panel.
   */
  footer: ReactNode;
}

/** Says in one word whether to buy the product at this cost, and shows the reasons. */
export function BuyDecisionPanel({
  pageState,
  analysis,
  flags,
  cost,
  onOpenProfit,
  notice,
  footer,
}: BuyDecisionPanelProps) {
  const headingId = useId();
  const { isUpdating, quote, research } = pageState;
  const { profit, quick_info: quickInfo } = analysis;
  // The text is trimmed, so a cost field that holds just spaces counts as not entered.
  const reason = missingInputsText(profit.missing_inputs, cost.value.trim() !== "");
  // The net profit comes from the quick info, which `UnitFigures` shows too, so the verdict and
  // the displayed profit agree. `profit` supplies the target checks.
  const { verdict, text } = buyVerdict(profit, quickInfo.profit, quickInfo.eligibility, reason);
  // If the request failed, the figures don't match the fields either.
  const isOutdated = isUpdating || (Boolean(research.error) && quote.state !== "exact");
  // With `isUpdating` false, an error dims the figures in the quote states idle, pending and
  // failed, but not in exact, where the quote hook returns an analysis made for the current
  // inputs. The transition class is in both branches, so the opacity fades in both directions.
  const outdatedStyle = isOutdated ? "opacity-60 transition-opacity" : "transition-opacity";

  // For an unknown verdict the paragraph shows the bare reason, because `text` would repeat the
  // "No verdict yet" of the label beside it.
  return (
    <Panel aria-labelledby={headingId} aria-busy={isUpdating} className="@container">
      <div className="grid gap-x-6 p-panel @2xl:grid-cols-[minmax(0,1fr)_auto]">
        <Eyebrow as="h2" id={headingId}>
          Your buy decision
        </Eyebrow>
        <div
          className={`col-span-full mt-1.5 flex flex-wrap items-baseline gap-x-4 gap-y-1 ${outdatedStyle}`}
        >
          <StatusText
            role="status"
            tone={toneOf(verdict)}
            className="font-semibold font-title text-grand tracking-tight"
          >
            {/* The key makes screen readers announce the verdict again if only the reason has changed. */}
            <span key={text}>{VERDICT_LABELS[verdict]}</span>
          </StatusText>
          <p className="text-ink-2 text-lead">{verdict === "unknown" ? reason : text}</p>
          <PastAnalysisNote analysis={analysis} />
          <FlagProblems flags={flags} />
        </div>
        <p
          aria-live="polite"
          className="flex h-4 items-center gap-1.5 text-ink-3 text-label @2xl:col-start-2 @2xl:row-start-1"
        >
          <UpdateStatus isUpdating={isUpdating} quote={quote} />
        </p>
      </div>

      <div className="grid gap-x-8 gap-y-5 border-rule border-t p-panel @xl:grid-cols-2 @5xl:grid-cols-[minmax(0,4fr)_minmax(0,5fr)_minmax(0,5fr)]">
        <MaxCostBlock analysis={analysis} cost={cost.value} className={outdatedStyle} />
        <DecisionFields
          analysis={analysis}
          pageState={pageState}
          cost={cost}
          className="self-start @5xl:order-last"
        />
        <UnitFigures
          analysis={analysis}
          reason={reason}
          quote={quote.state}
          className={`@xl:@max-5xl:col-span-2 ${outdatedStyle}`}
        />
      </div>

      {notice}

      <div className="grid gap-x-8 gap-y-3 border-rule border-t px-panel py-3 @5xl:grid-cols-[minmax(0,9fr)_minmax(0,5fr)]">
        <div className="grid content-start gap-2">
          <YourTargets checks={profit.target_checks} onOpenProfit={onOpenProfit} />
          <ProfitWarnings warnings={profit.warnings} />
        </div>
        {footer}
      </div>
    </Panel>
  );
}

/** Repeats the problems here, because the flags are too far down to be seen on a laptop. */
const FlagProblems = ({ flags }: Pick<BuyDecisionPanelProps, "flags">) => {
  // The verdict already covers the profit.
  const problems = flags.filter(({ id, status }) => status === "bad" && id !== "profit");
  // Each problem becomes "name: fact", in the order of the flags. The comparison with 0 matters: a
  // bare `problems.length` would make React print "0" for an empty list.
  return (
    problems.length > 0 && (
      <StatusText as="p" tone={FLAG_STATUSES.bad.tone} className="text-copy">
        {problems.map(({ name, fact }) => `${name}: ${fact}`).join(" · ")}
      </StatusText>
    )
  );
};

/**
 * Returns the content of the live region, which stays mounted in the panel even if this is null,
 * so that later messages are announced.
 */
function UpdateStatus({ isUpdating, quote }: Pick<ProductPageState, "isUpdating" | "quote">) {
  // Checked before `isUpdating`, so the retry button stays available during an update. A retry
  // sets the quote to pending, which replaces the button with the spinner.
  if (quote.state === "failed")
    return (
      <>
        <span className="text-warning">Interim estimate: Amazon's fees at this price weren't available</span>
        <Button type="button" variant="link" className="text-label aura:text-label" onClick={quote.retry}>
          Retry fee quote
        </Button>
      </>
    );
  // The states idle and exact need no message unless the analysis itself is updating.
  if (quote.state !== "pending" && !isUpdating) return null;
  return (
    <>
      <Spinner />
      {quote.state === "pending" ? "Interim estimate: getting Amazon's fees at this price…" : "Updating…"}
    </>
  );
}
