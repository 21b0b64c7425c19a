/*
 * Condenses a competition result into four headline figures in a grid. `competitionFacts` builds
 * plain objects whose fields are spread into `EntityStat` as props, and the score's note adds a
 * meter and a verdict based on `competitionLevel`. Rendering depends only on `result`.
 */
import type { CompetitionResult } from "#core/api/records/market.ts";
import { EntityStat } from "#features/sellers/entity-parts.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatCurrency, formatInteger, yesNo } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { LevelMeter } from "#ui/display/level-meter.tsx";
import { StatGrid } from "#ui/display/stat-grid.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { competitionLevel, formatOfferChannels } from "./competition-format.ts";
import { SELLER_LINK_STYLE } from "./offer-cells.tsx";

export const CompetitionSummary = ({ result }: { result: CompetitionResult }) => (
  <Panel title="Competition summary" headingAs="h3">
    <StatGrid cols={4}>
      {competitionFacts(result).map((fact) => (
        <EntityStat key={fact.label} {...fact} />
      ))}
    </StatGrid>
  </Panel>
);

/**
 * Every fact carries a `reason` that explains a missing value, even if the value is known. The
 * `label` is also the React key, so it must be unique within the list.
 */
function competitionFacts(result: CompetitionResult) {
  const { featured_seller_id: sellerId, amazon_present: hasAmazon } = result;
  // Folds undefined into null, so that the checks below can compare with null alone. A truthiness
  // check would treat a score of 0 as missing, whereas it is shown as "0.0 / 10".
  const score = result.score.score ?? null;
  return [
    {
      label: "Featured Offer",
      value: formatCurrency(result.featured_offer_price),
      reason: "No Featured Offer right now",
      note: sellerId ? (
        <Link href={sellerLink(sellerId)} className={SELLER_LINK_STYLE}>
          Held by {sellerId}
        </Link>
      ) : (
        "Holder not given"
      ),
    },
    {
      label: "New offers",
      value: formatInteger(result.total_offers),
      reason: "Amazon didn't give an offer count",
      note: formatOfferChannels(result),
    },
    {
      label: "Amazon sells it",
      value: hasAmazon ? <span className="text-negative">Yes</span> : yesNo(hasAmazon),
      reason: "Amazon's offer list didn't say",
      note: hasAmazon ? "Hard to win the Featured Offer against Amazon" : "Not among the offers returned",
    },
    {
      label: "Competition score",
      value:
        score === null ? null : (
          <>
            {score.toFixed(1)} <span className="font-normal text-copy text-ink-3">/ 10</span>
          </>
        ),
      reason: "Not enough data yet",
      note: score !== null && <CompetitionVerdict score={score} />,
    },
  ];
}

/**
 * Takes the exact score although `competitionFacts` displays it with one decimal. A score of 3.46
 * therefore reads "3.5 / 10" but gets the verdict for light competition.
 */
function CompetitionVerdict({ score }: { score: number }) {
  const { level, word, tone, verdict } = competitionLevel(score);
  return (
    <>
      <LevelMeter label="Competition" level={level} text={word} tone={tone} />
      <p>{verdict}</p>
    </>
  );
}
