/*
 * Arranges the product's summary sections: flags on top, price and offers side by side below them,
 * and opportunity and notes in a context column. The column widths follow the container and not
 * the window, so on a narrow container everything stacks. The sections receive parts of one
 * analysis, and each gets the same `onOpen` callback to move to the tab with the details.
 */
import { ArrowRight } from "lucide-react";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { formatCount } from "#shared/format.ts";
import { Rule, Surface } from "#ui/page/surface.tsx";
import { concernFlags, flagCounts, isConcern, type ProductFlag } from "../flags/flag-model.ts";
import { FLAG_ROW_STYLE, FlagLine } from "../flags/flag-status.tsx";
import { NotesSummarySection, OpportunitySummarySection } from "./context-sections.tsx";
import { OffersSummarySection, PriceAndRankSection } from "./market-sections.tsx";
import { HeadlineFigure, type OpenTabProps, OverviewSection } from "./overview-parts.tsx";

interface ProductOverviewProps extends OpenTabProps {
  analysis: ProductAnalysis;
  flags: readonly ProductFlag[];
}

/** Summarizes the other tabs. */
export const ProductOverview = ({ analysis, flags, onOpen }: ProductOverviewProps) => (
  <div className="@container">
    <div className="grid items-start gap-x-8 gap-y-6 @4xl:grid-cols-[minmax(0,1fr)_17rem] @6xl:grid-cols-[minmax(0,1fr)_20rem]">
      <div className="@container grid gap-4">
        <Surface as="div" padding="none" className="p-panel">
          <OverviewFlagsSection flags={flags} onOpen={onOpen} />
        </Surface>
        <Surface
          as="div"
          padding="none"
          className="grid *:p-panel @xl:grid-cols-2 *:border-rule *:last:border-t @xl:*:last:border-t-0 @xl:*:last:border-l"
        >
          <PriceAndRankSection analysis={analysis} onOpen={onOpen} />
          <OffersSummarySection analysis={analysis} onOpen={onOpen} />
        </Surface>
      </div>
      <section aria-label="Context" className="grid gap-5 px-panel @4xl:px-0 @4xl:pt-panel">
        <OpportunitySummarySection opportunity={analysis.opportunity} onOpen={onOpen} />
        <Rule />
        <NotesSummarySection asin={analysis.asin} onOpen={onOpen} />
      </section>
    </div>
  </div>
);

function OverviewFlagsSection({ flags, onOpen }: Omit<ProductOverviewProps, "analysis">) {
  const concernCount = flags.filter(isConcern).length;
  // The headline already counts the concerns, so the caption lists just the remaining groups.
  const otherCounts = flagCounts(flags).filter((count) => !isConcern(count));
  // The "ip" flag is listed even if it is no concern, in which case it comes last. If it is one,
  // it appears in both arrays, and the `Set` keeps the first entry, provided that `concernFlags`
  // returns the same objects: A, ip and ip become A, ip.
  const listedFlags = [...new Set([...concernFlags(flags), ...flags.filter(({ id }) => id === "ip")])];
  // The list can follow even when nothing raised a concern, because of the "ip" line. A click on a
  // line passes the flag's id as well as the tab, whereas the section's own button goes by the
  // tab.
  return (
    <OverviewSection
      title="Flags"
      description="The checks before you buy, worst first."
      tab="eligibility"
      onOpen={onOpen}
    >
      <HeadlineFigure
        label="Need a look"
        value={concernCount === 0 ? "Nothing raised a concern" : formatCount(concernCount, "flag")}
        tone={concernCount === 0 ? "neutral" : "warn"}
        caption={otherCounts.map(({ text }) => text).join(" · ")}
      />
      {listedFlags.length > 0 && (
        <ul className="-mx-panel -mb-2">
          {listedFlags.map((flag) => (
            <li key={flag.id} className="border-rule border-t">
              <button
                type="button"
                className={`${FLAG_ROW_STYLE} px-panel`}
                onClick={() => onOpen("eligibility", flag.id)}
              >
                <FlagLine flag={flag} />
                <ArrowRight aria-hidden="true" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </OverviewSection>
  );
}
