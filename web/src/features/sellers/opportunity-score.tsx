/*
 * Displays an opportunity score in three sizes: a badge with the number, a line with the verdict,
 * and a panel with a meter and supporting figures. Each takes its color and wording from the level
 * of the unrounded score, so they agree for the same seller. A missing score is a state of its
 * own, with its own text, and is never drawn as a low score.
 */
import type { ReactNode } from "react";
import { Figure } from "#ui/display/figure.tsx";
import { LevelMeter } from "#ui/display/level-meter.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, toneOf } from "#ui/display/tone.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { UNKNOWN_TEXT } from "./entity-format.ts";
import { ValueOrUnknown } from "./entity-parts.tsx";
import { type OpportunityScore, opportunityLevel, opportunityVerdictText } from "./opportunity.ts";

/**
 * Filled steps for each level. Null keeps an unknown score apart from the lowest level, which
 * still fills one step.
 */
const METER_STEPS = { up: 3, caution: 2, down: 1, unknown: null };

const getScoreTone = (score: OpportunityScore) => toneOf(opportunityLevel(score));

/**
 * The `typeof` test covers both null and undefined, and lets a score of 0 through as "0.0".
 */
export const OpportunityScoreBadge = ({ score }: { score: OpportunityScore }) =>
  typeof score === "number" ? (
    <StatusText tone={getScoreTone(score)} className="tabular-nums">
      {score.toFixed(1)}
    </StatusText>
  ) : (
    <ValueOrUnknown v={UNKNOWN_TEXT} reason={opportunityVerdictText(score)} />
  );

export const OpportunityVerdict = ({ score }: { score: OpportunityScore }) => (
  <StatusText tone={getScoreTone(score)}>{opportunityVerdictText(score)}</StatusText>
);

interface OpportunityScorePanelProps {
  score: OpportunityScore;
  caption: string;
  /**
   * Shown under the figure only when there is no score.
   */
  unknownReason?: ReactNode;
  /** `unknown` is shown instead of a missing value. */
  stats?: readonly { label: string; value: ReactNode; unknown?: string }[];
  footnote?: ReactNode;
  /** Leaves out the frame, for use inside another panel. */
  flat?: boolean;
}

export function OpportunityScorePanel({
  score,
  caption,
  unknownReason,
  stats = [],
  footnote,
  flat = false,
}: OpportunityScorePanelProps) {
  // Undefined for a missing score. A score of 0 gives "0.0", a non-empty string, so the
  // `!scoreText` test below doesn't mistake it for a missing one.
  const scoreText = score?.toFixed(1);
  // Built once for both layouts. In the stats, only null, undefined and an empty string count as
  // missing, so a 0 is shown. Labels serve as React keys and must differ from each other.
  const content = (
    <div className="grid gap-4">
      <div className="grid gap-1">
        <Figure size="hero" value={scoreText} suffix=" / 10" />
        {!scoreText && unknownReason && <p className="text-ink-3 text-label">{unknownReason}</p>}
        <LevelMeter
          level={METER_STEPS[opportunityLevel(score)]}
          label={caption}
          tone={getScoreTone(score)}
          text={opportunityVerdictText(score)}
          className="whitespace-normal"
        />
      </div>
      {stats.length > 0 && (
        <div className={flat ? "rounded-card border border-rule p-3" : "border-rule border-t pt-4"}>
          <StatGrid cols={2}>
            {stats.map(({ label, value, unknown }) => (
              <StatCell key={label} label={label} size="sm">
                {(value ?? "") === "" ? <UnknownValue>{unknown}</UnknownValue> : value}
              </StatCell>
            ))}
          </StatGrid>
        </div>
      )}
      {footnote && <p className="text-ink-3 text-label">{footnote}</p>}
    </div>
  );
  // The flat version has no `Panel` to show the caption, so it renders the caption itself and puts
  // the score in the section's accessible name.
  if (!flat) return <Panel title={caption}>{content}</Panel>;
  return (
    <section aria-label={`${caption}: ${scoreText ?? "unknown"}`} className="grid content-start gap-1">
      <p className={LABEL_STYLE}>{caption}</p>
      {content}
    </section>
  );
}
