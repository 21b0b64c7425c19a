import type { CompetitionResult } from "#core/api/records/market.ts";
import { sellerLink } from "#features/sellers/seller-links.ts";
import { formatCurrency, formatInteger } from "#ui/format.ts";
import { LevelMeter } from "#ui/level-meter.tsx";
import { Link } from "#ui/link.tsx";
import { Panel } from "#ui/panel.tsx";
import { StatGrid } from "#ui/stat-grid.tsx";
import { Fact } from "../parts/fact.tsx";
import { channelSplit, competitionLevel } from "./competition-words.ts";
import { SELLER_LINK } from "./offer-cells.tsx";

export const CompetitionSummary = ({ result }: { result: CompetitionResult }) => (
  <Panel title="Competition summary" headingAs="h3">
    <StatGrid cols={4}>
      {competitionFacts(result).map(({ detail, ...fact }) => (
        <Fact key={fact.label} {...fact} detail={fact.value && detail} />
      ))}
    </StatGrid>
  </Panel>
);

function competitionFacts(result: CompetitionResult) {
  const { featured_seller_id: holder, amazon_present: hasAmazon } = result;
  const score = result.score.score ?? null;
  return [
    {
      label: "Featured Offer",
      value: formatCurrency(result.featured_offer_price),
      unknown: "No Featured Offer right now",
      detail: holder ? (
        <Link href={sellerLink(holder)} className={SELLER_LINK}>
          Held by {holder}
        </Link>
      ) : (
        "Holder not given"
      ),
    },
    {
      label: "New offers",
      value: formatInteger(result.total_offers),
      unknown: "Amazon didn't give an offer count",
      detail: channelSplit(result),
    },
    {
      label: "Amazon sells it",
      value: hasAmazon ? <span className="text-negative">Yes</span> : hasAmazon === false ? "No" : null,
      unknown: "Amazon's offer list didn't say",
      detail: hasAmazon ? "Hard to win the Featured Offer against Amazon" : "Not among the offers returned",
    },
    {
      label: "Competition score",
      value:
        score === null ? null : (
          <>
            {score.toFixed(1)} <span className="font-normal text-copy text-ink-3">/ 10</span>
          </>
        ),
      unknown: "Not enough data yet",
      detail: score !== null && <Verdict score={score} />,
    },
  ];
}

function Verdict({ score }: { score: number }) {
  const { level, word, tone, verdict } = competitionLevel(score);
  return (
    <>
      <LevelMeter label="Competition" level={level} text={word} tone={tone} />
      <p>{verdict}</p>
    </>
  );
}
