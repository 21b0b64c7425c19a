/*
 * Offers the next steps for a product that a seller offers, and shows what the product means for
 * the user's own account. One hook reads the stored product data and runs the analysis, both when
 * the details open and when the button is pressed. Its data and error go to a result block that
 * shows an error, a verdict or a placeholder. Saving a lead runs separately and builds the lead
 * from the offer record, so it doesn't wait for the analysis.
 */
import { Check, Plus } from "lucide-react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { OfferWatchProduct } from "#core/api/records/alerts.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { maxCostNoneReason, maxCostState, maxCostTargetHint } from "#features/profit/max-cost.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { researchLink } from "#frame/navigation/page-links.ts";
import { formatCurrency, humanizeLabel } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { useAmazonResearch } from "#ui/hooks/use-amazon-research.ts";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { OpenOnAmazonButton } from "#ui/product/product-links.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { offerFulfillmentLabel, offerPriceText } from "../../offer-change-text.ts";
import { eligibilityVerdict } from "./offer-texts.ts";

/**
 * Marks where the user came from. The saved lead, the watchlist entry and the link to Product
 * Research all carry the same value.
 */
const SOURCE = "amazon_research";

/** Shows actions for a seller's product, and its eligibility and fees for the user's account. */
export function ProductResearch({ product }: { product: OfferWatchProduct }) {
  // Reading and running are keyed by ASIN and not by seller, so the same product opened under
  // another seller shares its cached data.
  const { asin } = product;
  const { data, loading, running, runError, run } = useAmazonResearch({
    queryKey: qk.product(asin),
    // Reads what is already there, while the run below asks for a new analysis. After a run, the
    // queries listed as affected by an analysis are refreshed.
    read: () => endpoints.product(asin),
    // Both the automatic run and the button pass an empty input, so they ask for the same
    // analysis.
    run: (input: object) => endpoints.analyze(asin, input),
    invalidates: affectedBy.analysis,
    runKey: [...qk.productAll(asin), "analyze"],
    runOnOpen: { vars: {} },
  });
  // Reading and running count alike: either one disables the button, which prevents overlapping
  // runs, and keeps the result section visible with its placeholder.
  const isBusy = loading || running;
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Button
          type="button"
          variant="amazon"
          title="Runs the Amazon analysis of this product again for your account (eligibility and fees)."
          loading={isBusy}
          disabled={isBusy}
          onClick={() => run({})}
        >
          {isBusy ? "Checking eligibility & fees…" : "Recheck eligibility & fees"}
        </Button>
        <SaveLeadButton product={product} />
        <AddToWatchlistPopover asin={asin} source={SOURCE} />
        <OpenOnAmazonButton asin={asin} />
        <LinkButton href={researchLink(asin, SOURCE)} variant="ghost">
          Open in Product Research
        </LinkButton>
      </div>
      {(runError || data || isBusy) && (
        <div>
          <PanelSubhead as="h4">Your account: eligibility and fees</PanelSubhead>
          <AnalysisResult analysis={data} error={runError} />
        </div>
      )}
    </>
  );
}

/** Shows a placeholder until there is an analysis or an error. */
function AnalysisResult({ analysis, error }: { analysis?: ProductAnalysis | null; error: unknown }) {
  // The error comes first, so a failed recheck is shown even when an earlier analysis is still
  // held; otherwise the old figures would pass for the new result.
  if (error) return <ErrorState dataName="the analysis" error={error} />;
  return analysis ? <Analysis analysis={analysis} /> : <TableSkeleton rows={3} />;
}

/**
 * The note is plain text made from the offer as it is now, so it keeps the seller, price and
 * fulfillment from the moment of saving even if the offer changes later. The quantity of 1 and the
 * "discovered" status are fixed starting values, and the lead asks for an analysis of its own.
 */
const toNewLead = (product: OfferWatchProduct): NewLead => ({
  asin: product.asin,
  title: product.title,
  brand: product.brand,
  pack_quantity: 1,
  status: "discovered",
  tags: ["competitor"],
  notes: `Seen in Offer watch: ${product.competitor_name} offers it at ${offerPriceText(product.price)} (${offerFulfillmentLabel(product.fulfillment)}).`,
  source: SOURCE,
  analyze: true,
});

/**
 * The plus turns into a check mark once the save has returned data. The button is disabled only
 * while a save is in progress.
 */
function SaveLeadButton({ product }: { product: OfferWatchProduct }) {
  const save = useSaveLead();
  const Icon = save.data ? Check : Plus;
  return (
    <Button type="button" disabled={save.pending} onClick={() => save.run(toNewLead(product))}>
      <Icon aria-hidden="true" />
      Save to leads
    </Button>
  );
}

/**
 * Every part of the analysis may be missing, hence the optional access throughout. Without an
 * eligibility result, the verdict falls back to "unknown". At most two reasons are listed, each
 * keyed by its message.
 */
function Analysis({ analysis }: { analysis: ProductAnalysis }) {
  const { eligibility, quick_info, profit, settings_used } = analysis;
  // Shown only if it converts to a number other than zero: "12.50" appears as a price, while
  // "0.00", null or undefined gives no figure, and the reasons passed along explain its absence.
  const maxCost = quick_info?.max_cost;
  return (
    <VerdictFigure
      plane="amazon"
      caption="Max cost: the most you can pay"
      value={Number(maxCost) ? offerPriceText(maxCost) : null}
      tone={maxCostTargetHint(profit).tone}
      unknownReason={maxCostState(profit, settings_used, maxCost).reason}
      noneReason={maxCostNoneReason(analysis)}
      stats={[
        { label: "Price used", value: formatCurrency(quick_info?.sale_price) },
        { label: "Amazon fees (estimate)", value: formatCurrency(profit?.amazon_fees_total) },
        { label: "You can sell it", value: eligibility && humanizeLabel(eligibility.status) },
      ]}
      {...eligibilityVerdict(eligibility?.status)}
      footnote={
        <>
          {eligibility?.reasons?.slice(0, 2).map(({ message }) => (
            <span key={message} className="block">
              {message}
            </span>
          ))}
          From your own seller account. It is never shared with, or combined into, another workspace.
        </>
      }
    />
  );
}
