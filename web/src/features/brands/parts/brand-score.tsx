/*
 * Shows a brand's opportunity score with its supporting figures, in a form chosen by the layout.
 * Both forms take the same props and convert the figures with toStats, so callers needn't know
 * which one is rendered.
 */
import type { ReactNode } from "react";
import { UNKNOWN_TEXT } from "#features/sellers/entity-format.ts";
import { opportunityLevel, opportunityVerdictText } from "#features/sellers/opportunity.ts";
import { OpportunityScorePanel } from "#features/sellers/opportunity-score.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";

/** Whether the layout shows a brand's main figures in the page header. If so, they aren't repeated below. */
export const BRAND_HEADER = byLayout({ hasFigures: false }, { hasFigures: true });

interface BrandScoreProps {
  title: string;
  score: number | null;
  unknownReason: string;
  /** The values, by label. */
  figures: Record<string, string>;
  footnote: string;
  /** Without a frame, for use in a side panel. */
  flat?: boolean;
}

/**
 * Turns the unknown text back into null, so that the score components can tell a missing value
 * from a real one. The stats keep the order of the figures.
 */
const toStats = (figures: BrandScoreProps["figures"]) =>
  Object.entries(figures).map(([label, value]) => ({ label, value: value === UNKNOWN_TEXT ? null : value }));

/**
 * The rest object carries unknownReason and footnote on to the figure. A null score leaves its
 * value undefined.
 */
function ScoreAsVerdict({ title, score, figures, flat, ...texts }: BrandScoreProps) {
  const verdict = (
    <VerdictFigure
      {...texts}
      caption={flat ? `${title}, out of 10` : "Out of 10"}
      size={flat ? "md" : "lg"}
      value={score?.toFixed(1)}
      stats={toStats(figures)}
      verdict={opportunityLevel(score)}
      verdictText={opportunityVerdictText(score)}
    />
  );
  // A flat score has no panel to show the title, which is why the caption includes it in that
  // case.
  return flat ? verdict : <Panel title={title}>{verdict}</Panel>;
}

const ScoreWithMeter = ({ title, figures, ...rest }: BrandScoreProps) => (
  <OpportunityScorePanel {...rest} caption={`${title}, out of 10`} stats={toStats(figures)} />
);

export const BrandScore = byLayout<(props: BrandScoreProps) => ReactNode>(ScoreAsVerdict, ScoreWithMeter);
