/*
 * Shows a score from 0 to 10 as a colored bar, and can add the factors behind it. `FactorScore`
 * passes its overall score and `invert` on to `ScoreMeter`, then lists the factors in the order it
 * receives them. Null means that there is no data and is shown as unknown, while 0 is a real score
 * with an empty bar.
 */
import { clampPercent } from "#shared/arithmetic.ts";
import { FIGURE_STYLE } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { UnknownValue } from "../overlay/explain.tsx";

interface ScoreFactor {
  /**
   * Identifies the list item for React, so it must be unique among the factors of one score.
   */
  key: string;
  label: string;
  /** From 0 to 10. Null if there is no data. */
  score: number | null;
  /**
   * Shown only if the factor has a score. Otherwise, a fixed sentence about the missing data takes
   * its place.
   */
  explanation: string;
  /** The value that the score is based on. */
  value?: string | null;
  /** From 0 to 1. */
  weight: number;
}

export interface FactorScoreRecord {
  /** From 0 to 10. */
  score: number | null;
  /** The share of factors with data, from 0 to 1. */
  coverage: number;
  factors: readonly ScoreFactor[];
  note?: string | null;
}

const MAX_SCORE = 10;

/**
 * The limits are symmetric around 5, so an inverted score can use them too: a score of 8 is passed
 * in as 10 - 8 = 2 and turns negative.
 */
function getScoreColor(score: number): string {
  if (score >= 6.5) return "bg-positive";
  return score >= 3.5 ? "bg-warning" : "bg-negative";
}

interface ScoreMeterProps {
  score?: number | null;
  label?: string;
  /** Whether a high score is bad. This changes the bar's color, but not its length. */
  invert?: boolean;
}

/**
 * The loose null check also covers an omitted score. The bar's width comes from the score itself,
 * even with `invert`: a score of 7 fills 70%. The numbers under the bar are hidden from screen
 * readers, because the meter's attributes already give them the range.
 */
export const ScoreMeter = ({ score, label, invert = false }: ScoreMeterProps) =>
  score == null ? (
    <UnknownValue why="Not enough data to score." className="font-normal" />
  ) : (
    <div className="max-w-64">
      <div
        role="meter"
        aria-label={label || "Score"}
        aria-valuemin={0}
        aria-valuemax={MAX_SCORE}
        aria-valuenow={score}
        className="h-1.5 overflow-hidden rounded-pill bg-track"
      >
        <div
          className={`h-full rounded-pill ${getScoreColor(invert ? MAX_SCORE - score : score)}`}
          style={{ width: `${clampPercent((score / MAX_SCORE) * 100)}%` }}
        />
      </div>
      <div aria-hidden="true" className="mt-1 flex justify-between text-ink-3 text-meta">
        <span>0</span>
        <span>{MAX_SCORE}</span>
      </div>
    </div>
  );

/**
 * Each share is rounded separately, so the displayed weights may not add up to 100%. Three weights
 * of one third appear as 33% each.
 */
const formatShare = (share: number) => `${Math.round(share * 100)}%`;

interface FactorScoreProps {
  score: FactorScoreRecord;
  invert?: boolean;
  /** Hides the large score, for pages that already show it elsewhere. */
  hideScore?: boolean;
}

/**
 * Without a score, "of 10" is left out, but the coverage stays. The overall score is printed as it
 * is, while factor scores get one decimal, so 7 becomes "7.0". A factor without data still shows
 * its weight.
 */
export const FactorScore = ({
  score: { score, coverage, factors, note },
  invert,
  hideScore = false,
}: FactorScoreProps) => (
  <div data-slot="factor-score" className="grid min-w-0 gap-3">
    <div>
      <p className="mb-2 flex flex-wrap items-baseline gap-x-2 text-copy text-ink-3">
        {!hideScore && (
          <span className={mergeClasses(FIGURE_STYLE, "text-hero", score === null && "text-ink-3")}>
            {score ?? "Unknown"}
          </span>
        )}
        <span>
          {score !== null && !hideScore && "of 10 · "}
          {formatShare(coverage)} of factors had data
        </span>
      </p>
      <ScoreMeter score={score} invert={invert} />
    </div>
    <ul>
      {factors.map((factor) => (
        <li
          key={factor.key}
          className="grid grid-cols-[minmax(0,1fr)_auto] gap-x-6 border-rule not-first:border-t py-2.5 text-copy"
        >
          <p className="font-medium text-ink">{factor.label}</p>
          <p className={`text-right ${factor.score === null ? "text-ink-3" : "font-medium text-ink"}`}>
            {factor.score?.toFixed(1) ?? "Unknown"}
          </p>
          <div className="col-span-full flex flex-wrap justify-between gap-x-6 text-ink-3 text-label">
            <p>
              {factor.score === null
                ? "No data yet, so it doesn't count toward the score."
                : factor.explanation}
            </p>
            <p>
              {factor.value || "missing"} · weight {formatShare(factor.weight)}
            </p>
          </div>
        </li>
      ))}
    </ul>
    {note && <p className="text-ink-3 text-label">{note}</p>}
  </div>
);
