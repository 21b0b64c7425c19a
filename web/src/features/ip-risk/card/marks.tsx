/** Small components that the card and the report share. */
import type { IpRiskAssessment, IpRiskConfidence, IpRiskStrength } from "#core/api/records/ip-risk.ts";
import { LevelMeter } from "#ui/display/level-meter.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, TONE_TEXT_CLASS } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { formatIpRiskIndex, getIpRiskCategoryTone, IP_RISK_INDEX_LABEL } from "../vocabulary.ts";
import type { Figure } from "../wording/figures.ts";
import {
  getConfidenceLabel,
  IP_RISK_LIKELIHOOD_LABELS,
  IP_RISK_LIKELIHOOD_TONES,
  IP_RISK_STRENGTHS,
} from "../wording/labels.ts";

/** Has a fixed width, so that the meters in a list line up. */
export function StrengthMeter({ strength, className }: { strength?: IpRiskStrength; className?: string }) {
  // A missing strength, or one that the table doesn't list, counts as weak: both make the left
  // side `undefined`, and `??` then picks the weak entry.
  const { label, level } = (strength && IP_RISK_STRENGTHS[strength]) ?? IP_RISK_STRENGTHS.weak;
  return (
    <LevelMeter
      label="Strength"
      level={level}
      tone="warn"
      text={label}
      className={mergeClasses("w-28 shrink-0", className)}
    />
  );
}

/**
 * Steps of the meter, from 1 for low to 3 for high. No `max` is passed along with them, unlike in
 * the category chip, so the length of the scale is the default of `LevelMeter`.
 */
const CONFIDENCE_LEVELS = { low: 1, moderate: 2, high: 3 };

/**
 * The number of steps depends on `level` alone, but the text is made from the whole confidence
 * object and can therefore say more than the meter does.
 */
export const DataConfidenceMeter = ({ confidence }: { confidence: IpRiskConfidence }) => (
  <LevelMeter
    label="Data confidence"
    level={CONFIDENCE_LEVELS[confidence.level]}
    text={getConfidenceLabel(confidence)}
  />
);

/** Shows the risk index, with a label saying that it isn't a probability. */
export const RiskIndex = ({ assessment, large }: { assessment: IpRiskAssessment; large?: boolean }) => (
  <p className="flex flex-wrap items-baseline gap-x-2">
    <span
      className={mergeClasses(
        FIGURE_STYLE,
        large ? "text-stat" : "text-section",
        TONE_TEXT_CLASS[getIpRiskCategoryTone(assessment.category)],
      )}
    >
      {formatIpRiskIndex(assessment) ?? "Unknown"}
    </span>
    <span className="text-ink-3 text-label">{assessment.index_label || IP_RISK_INDEX_LABEL}</span>
  </p>
);

/**
 * The value is looked up as it is in two tables, one for the tone and one for the label. Neither
 * lookup has a fallback here, so a new likelihood needs an entry in both.
 */
export const Likelihood = ({ value, className }: { value: string; className?: string }) => (
  <StatusText tone={IP_RISK_LIKELIHOOD_TONES[value]} className={className}>
    {IP_RISK_LIKELIHOOD_LABELS[value]}
  </StatusText>
);

/**
 * Gives `false`, which React doesn't render, when there are no figures. The comparison with 0
 * matters: with `figures.length &&` alone, an empty list would print a 0 on the page.
 */
export const InlineFigures = ({ figures }: { figures: readonly Figure[] }) =>
  figures.length > 0 && (
    <ul aria-label="Figures" className="flex flex-wrap gap-x-4 gap-y-0.5 text-label">
      {figures.map(({ key, label, value }) => (
        <li key={key} className="text-ink-3">
          {label} <span className="font-medium text-ink">{value}</span>
        </li>
      ))}
    </ul>
  );
