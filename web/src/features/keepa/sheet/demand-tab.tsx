/*
 * Shows a product's demand and competition as two panels in the sheet. Each one combines a grid of
 * facts with a list of notices, and the competition panel adds its score in the header and the
 * breakdown of that score beside the facts. The texts come from the functions in
 * `demand-facts.ts`, so this code decides only on layout and on what to omit.
 */
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { noticeFinding } from "#features/ip-risk/findings.ts";
import { Figure } from "#ui/display/figure.tsx";
import { FindingsList } from "#ui/product/findings.tsx";
import { KeepaFactsGrid, KeepaUnknownMark, ScoreBreakdown } from "../rows/keepa-facts.tsx";
import { formatScore, KEEPA_FIGURES } from "../rows/keepa-figures.ts";
import { competitionFacts, formatBuyBoxShares, getDemandFacts } from "./demand-facts.ts";
import { KeepaPanel } from "./keepa-panel.tsx";

export function DemandTab({ analysis: { demand, competition } }: { analysis: KeepaProductAnalysis }) {
  // If there is no score text, the header shows the unknown mark with its reason instead of a
  // figure.
  const score = formatScore(competition.score);
  // An empty string if no shares are known, in which case the whole paragraph is left out.
  const shares = formatBuyBoxShares(competition.buy_box_shares);
  return (
    <>
      <KeepaPanel
        id="demand-title"
        title="Demand"
        description="Sales rank now and over time, Amazon's bought-in-past-month figure, and how steady demand is."
        footer={`${demand.bsr_note}. ${demand.monthly_sold_note}.`}
      >
        <KeepaFactsGrid columns={2} facts={getDemandFacts(demand)} />
        <Notices
          label="Demand warnings"
          texts={demand.warnings}
          prefix="demand"
          eyebrow="Demand"
          source="Keepa sales rank history"
        />
      </KeepaPanel>
      <KeepaPanel
        id="comp-title"
        title="Competition"
        description="Who else sells it and how often Amazon does; a higher score means less competition."
        actions={
          score ? (
            <Figure size="primary" value={score} />
          ) : (
            <KeepaUnknownMark why={KEEPA_FIGURES.competition_score.unknownReason} />
          )
        }
        footer={competition.score_note}
        className="@container"
      >
        <div className="grid gap-x-10 gap-y-5 @2xl:grid-cols-2">
          <div className="grid content-start gap-4">
            <KeepaFactsGrid facts={competitionFacts(competition)} />
            {shares && <p className="text-ink-3 text-label">Buy Box share: {shares}</p>}
            <Notices
              label="Price-war signals"
              texts={competition.price_war_signals}
              prefix="pw"
              eyebrow="Price-war signal"
              source="Keepa offer history"
            />
          </div>
          <ScoreBreakdown kind="score" parts={competition.score_parts} />
        </div>
      </KeepaPanel>
    </>
  );
}

/**
 * Apart from the texts, all props are required strings. `eyebrow` and `source` are handed to every
 * finding.
 */
type NoticesProps = { texts: readonly string[] } & Record<"label" | "prefix" | "eyebrow" | "source", string>;

/**
 * Renders nothing for an empty list. The IDs are made of the prefix and the text, such as `pw-`
 * plus the signal, so the texts within one list must differ to keep their IDs unique.
 */
const Notices = ({ label, texts, prefix, ...origin }: NoticesProps) =>
  texts.length > 0 && (
    <FindingsList
      label={label}
      grouped={false}
      findings={texts.map((text) => noticeFinding(text, { id: `${prefix}-${text}`, ...origin }))}
    />
  );
