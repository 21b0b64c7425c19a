/*
 * Lays out the settings of one listing in sections: repricing, limits and costs, the Profit
 * optimiser and the plan's usage. The two forms receive the whole detail and do their own saving,
 * while the optimiser and plan sections only display what was loaded. Nothing is kept in state
 * here, so a refetched detail is what changes these sections.
 */
import type { RepricerListingDetail } from "#core/api/records/repricer.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { Section } from "#ui/page/section.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { Amount } from "../parts/amount.tsx";
import { planLimitLabel, planUsageText, REPRICER_NOTES } from "../parts/vocabulary.ts";
import { getAggressiveness } from "../strategies/plain-words.ts";
import { LimitsAndCostsForm } from "./limits-form.tsx";
import { ListingRepricingForm } from "./repricing-form.tsx";

type DetailProps = { detail: RepricerListingDetail };

/**
 * The Plan section is left out when the detail lists no limits, which avoids a heading above an
 * empty list.
 */
export const SettingsTab = ({ detail }: DetailProps) => (
  <Surface as="div" padding="lg" className="max-w-4xl">
    <Section
      headingAs="h2"
      title="Repricing"
      description="Strategy, on/off, priority repricing, notes and a manual fixed price."
    >
      <ListingRepricingForm detail={detail} />
    </Section>
    <Section
      headingAs="h2"
      divider
      title="Min, max, MAP and costs"
      description="Enforced on the server before any price is sent."
    >
      <LimitsAndCostsForm detail={detail} />
    </Section>
    <Section
      headingAs="h2"
      divider
      title="Profit optimiser"
      bodyClassName="grid justify-items-start gap-3 text-copy text-ink-2"
    >
      <OptimiserPanel detail={detail} />
    </Section>
    {detail.limits.length > 0 && (
      <Section headingAs="h2" divider title="Plan">
        <KeyValueList>
          {detail.limits.map((usage) => (
            <KeyValueRow key={usage.key} label={planLimitLabel(usage.key)}>
              {planUsageText(usage)}
            </KeyValueRow>
          ))}
        </KeyValueList>
      </Section>
    )}
  </Surface>
);

/**
 * The optional chaining lets one test cover two cases: no strategy at all, and a strategy of
 * another kind. Both get the explanation, with the strategy's name or "no strategy" filled in.
 * Past this point the strategy is known to exist and to be a Profit optimiser.
 */
function OptimiserPanel({ detail: { strategy, maven } }: DetailProps) {
  if (strategy?.kind !== "maven")
    return (
      <p>
        This listing uses {strategy ? `“${strategy.name}”` : "no strategy"}. Choose a Profit optimiser
        strategy to let it optimise expected profit per day. {REPRICER_NOTES.maven}
      </p>
    );
  // Belongs to the strategy's config, not to the listing, so the text says it applies to all
  // listings on it and links to the strategies page for changing it. The text and the bar share
  // this one value on a scale of 100. The last decision is separate and may be absent for a
  // listing that has just been assigned.
  const aggressiveness = getAggressiveness(strategy.config);
  return (
    <>
      <p>{REPRICER_NOTES.maven}</p>
      <div className="grid w-full max-w-md gap-1.5">
        <p className="text-ink">
          Aggressiveness of “{strategy.name}” (all listings on it): {aggressiveness}/100
        </p>
        <ProgressBar value={aggressiveness} aria-label={`Aggressiveness ${aggressiveness} of 100`} />
        <p className="flex justify-between text-ink-3 text-label">
          <span>Margin first</span>
          <span>Velocity first</span>
        </p>
      </div>
      <TextLink href="/repricer/strategies">Change it in Strategies</TextLink>
      {maven ? (
        <div>
          <p className="text-ink">
            Last decision <Age timestamp={maven.at} />: <Amount value={maven.new_price} />
          </p>
          <p>{maven.explanation}</p>
        </div>
      ) : (
        <p>The Profit optimiser hasn't decided for this listing yet.</p>
      )}
    </>
  );
}
