/*
 * Guides a user with an empty repricer through three steps: import listings, look at the default
 * strategy, and add the listings. The first two link to other pages, while the third adds the
 * listings right here. The number added comes back from the button through a callback and rewrites
 * the text of the third step.
 */
import { type ReactNode, useState } from "react";
import { formatCount } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { Section } from "#ui/page/section.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { useRepricerRole } from "../parts/requests.ts";
import { strategySummary } from "../strategies/plain-words.ts";
import { AddStoredListingsButton } from "./add-stored-listings.tsx";

/**
 * Undefined means that no sync has finished yet, which differs from 0, a sync that found nothing.
 * So undefined gives the introduction, 0 asks for an import, and 3 reports three added listings.
 */
function describeSync(addedCount: number | undefined): string {
  if (addedCount === undefined)
    return "Adds every stored listing that isn't here yet. Repricing stays off until you turn it on.";
  return addedCount > 0
    ? `Added ${formatCount(addedCount, "listing")}.`
    : "Nothing to add yet: import your listings first.";
}

/**
 * The steps aren't enforced: each link and button works whatever was done before, and no step is
 * ticked off.
 */
export function RepricerFirstRun() {
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  const { canWrite } = useRepricerRole();
  // Undefined while the strategies load, if loading fails, or if none is the default; step 2 then
  // shows a general sentence. Only Amazon's strategies are read, which is why the specific
  // sentence speaks of new Amazon listings.
  const defaultStrategy = useRepricerStrategies("amazon").data?.find((strategy) => strategy.is_default);
  // Starts undefined rather than 0, so that step 3 doesn't claim there is nothing to add before
  // the user has tried.
  const [addedCount, setAddedCount] = useState<number>();
  return (
    <Surface aria-labelledby="start-repricing-heading">
      <Section
        as="div"
        id="start-repricing"
        headingAs="h2"
        title="Start repricing"
        description="No listings in the repricer yet. Three steps, all on this page or one click away."
      >
        <ol>
          <Step
            number={1}
            title="Get your listings"
            body="Import your Amazon listings, or your Walmart items. Zanquill only reads them."
          >
            <LinkButton size="sm" href="/listings" variant="secondary">
              Import Amazon listings
            </LinkButton>
            <LinkButton size="sm" href="/settings/repricer" variant="ghost">
              Walmart items
            </LinkButton>
          </Step>
          <Step
            number={2}
            title="Choose the default strategy"
            body={
              defaultStrategy
                ? `New Amazon listings get “${defaultStrategy.name}”: ${formatCurrencyLabel(strategySummary(defaultStrategy.config))}`
                : "New listings get the channel's default strategy."
            }
          >
            <LinkButton size="sm" href="/repricer/strategies" variant="ghost">
              Review strategies
            </LinkButton>
          </Step>
          {/* This step comes after choosing the default strategy, because the added listings get that strategy. */}
          <Step number={3} title="Bring them into the repricer" body={describeSync(addedCount)}>
            {canWrite && <AddStoredListingsButton existingCount={0} onAdded={setAddedCount} />}
          </Step>
        </ol>
      </Section>
    </Surface>
  );
}

/**
 * The body is a live region because the text of step 3 changes after a sync, and screen readers
 * should announce that.
 */
const Step = ({
  number,
  title,
  body,
  children,
}: {
  number: number;
  title: string;
  body: string;
  /**
   * Can be empty: a user without write access sees step 3 without its button.
   */
  children: ReactNode;
}) => (
  <li className="flex items-center gap-3 border-rule border-t py-3.5 last:pb-0">
    <span className="grid size-6 shrink-0 place-items-center rounded-pill bg-well font-medium text-ink-2 text-label">
      {number}
    </span>
    <div className="min-w-0 flex-1 text-copy">
      <h3 className="font-medium text-ink">{title}</h3>
      <p aria-live="polite" className="text-ink-2">
        {body}
      </p>
    </div>
    {children}
  </li>
);
