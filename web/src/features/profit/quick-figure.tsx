import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { TONE_TEXT_CLASS, toneOf } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";

interface QuickFigureProps {
  label: string;
  value: string | null;
  tone?: "up" | "down";
  /** Why there is no value. */
  reason?: string;
}

/** A large figure with its label, for use in a `dl`. */
export const QuickFigure = ({ label, value, tone: signal, reason }: QuickFigureProps) => (
  <div className="min-w-0">
    <dt className={`truncate ${LABEL_STYLE}`}>{label}</dt>
    <dd className={mergeClasses(FIGURE_STYLE, "mt-1 text-stat", TONE_TEXT_CLASS[toneOf(signal)])}>
      {value || <UnknownValue why={reason} className="text-lead" />}
    </dd>
  </div>
);
