/*
 * Shows a product's opportunity score with its confidence and the factors behind it.
 * opportunityWithheldText decides first whether the score may appear: a reason from it takes the
 * place of the score and hides the confidence meter. The factors and the list of missing data
 * don't depend on that decision, so they stay visible when the score is withheld.
 */
import type { ProductOpportunity } from "#core/api/records/research.ts";
import { opportunityWithheldText } from "#features/profit/product-helpers.ts";
import { capitalize, formatInteger, humanizeLabel } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { LevelMeter } from "#ui/display/level-meter.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import type { Tone } from "#ui/display/tone.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel, PanelSubhead } from "#ui/page/panel.tsx";
import { formatFactorWeight } from "../product-format.ts";
import { ScoreBar } from "../score-bar.tsx";

/**
 * Partial makes the type admit that a confidence value may have no entry. The lookup then gives
 * undefined, and spreading that adds no props, so the meter gets its text without a level or tone.
 */
const CONFIDENCE_LEVELS: Partial<Record<string, { level: number; tone: Tone }>> = {
  high: { level: 3, tone: "pass" },
  medium: { level: 2, tone: "neutral" },
  low: { level: 1, tone: "warn" },
};

/**
 * The layout follows the panel's own width through container queries, not the window's. In a
 * narrow panel the two columns stack and the factor bars are hidden, but each factor's weight and
 * number remain.
 */
export function ProductOpportunityTab({ opportunity }: { opportunity: ProductOpportunity }) {
  const { score, confidence, components, missing, disclaimer } = opportunity;
  // A withheld score and a null score are separate cases. With a reason, the reason is shown and
  // the meter is hidden. With no reason but a null score, the text is "Unknown" and the meter
  // stays. A score of 0 is neither, because the check is for null, so it shows as 0 out of 100.
  const withheldReason = opportunityWithheldText(opportunity);
  return (
    <Panel
      title="Opportunity"
      headingAs="h3"
      description="A triage score from profit, demand, competition and risk; not a forecast."
      actions={
        !withheldReason && (
          <LevelMeter
            label="Confidence"
            text={`${capitalize(confidence)} confidence`}
            className="text-label"
            {...CONFIDENCE_LEVELS[confidence]}
          />
        )
      }
      footer={
        (missing.length > 0 || disclaimer) && (
          <>
            {missing.length > 0 && (
              <p className="text-ink-2">
                <strong className="font-medium text-ink">Left out (no data):</strong>{" "}
                {missing.map(humanizeLabel).join(", ")}
              </p>
            )}
            {disclaimer}
          </>
        )
      }
      className="@container"
      bodyClassName="grid gap-x-12 gap-y-4 @3xl:grid-cols-[16rem_minmax(0,1fr)]"
    >
      {withheldReason || score == null ? (
        <p className="pt-1 font-semibold text-ink-3 text-stat">{withheldReason ?? "Unknown"}</p>
      ) : (
        <div className="grid content-start gap-3 pt-1">
          <p className="text-copy text-ink-3">
            <span className={`${FIGURE_STYLE} mr-1 text-hero`}>{formatInteger(score)}</span> out of 100
          </p>
          <ScoreBar label="Opportunity score" score={score} />
        </div>
      )}
      <div>
        <PanelSubhead as="h4" className="mb-1">
          Factors
        </PanelSubhead>
        <KeyValueList>
          {components.map(({ key, score: factorScore, weight, explanation }) => (
            <KeyValueRow
              key={key}
              label={humanizeLabel(key)}
              hint={explanation}
              valueClassName="flex-nowrap items-center"
            >
              <ScoreBar
                label={`${humanizeLabel(key)} score`}
                score={factorScore}
                className="hidden w-40 @lg:block"
              />
              <span className="w-24 text-ink-3 text-label">{formatFactorWeight(weight)}</span>
              <span className="w-16 font-medium">{formatInteger(factorScore) ?? <PlainUnknownValue />}</span>
            </KeyValueRow>
          ))}
        </KeyValueList>
      </div>
    </Panel>
  );
}
