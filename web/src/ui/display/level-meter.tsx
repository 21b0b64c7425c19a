/*
 * Turns a number into a row of small bars with a text beside it. The level is first reduced to a
 * count of filled bars, and the bars, the text and the screen reader label all follow from that
 * count and from whether the level is known.
 */
import type { ReactNode } from "react";
import { clamp } from "#shared/arithmetic.ts";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText } from "../overlay/explain.tsx";
import { StatusText, type Tone } from "./tone.tsx";

/**
 * Only filled segments use these colors. An unknown level fills none, so all its segments have the
 * empty color.
 */
const FILL_CLASSES: Record<Tone, string> = {
  pass: "bg-positive",
  warn: "bg-warning",
  fail: "bg-negative",
  info: "bg-ink-2",
  neutral: "bg-ink-2",
  unknown: "bg-line-2",
};

interface LevelMeterProps {
  /**
   * Null, undefined, NaN and infinite values all count as unknown.
   */
  level?: number | null;
  max?: number;
  label: string;
  text?: ReactNode;
  tone?: Tone;
  why?: ReactNode;
  hideText?: boolean;
  className?: string;
}

/** Shows a level, such as 2 of 3, as segments and text. */
export function LevelMeter({
  level,
  max = 3,
  label,
  text,
  tone = "neutral",
  why,
  hideText = false,
  className,
}: LevelMeterProps) {
  const isKnown = typeof level === "number" && Number.isFinite(level);
  // With a `max` of 3, a level of 1.6 fills 2 segments, 7 fills 3 and -1 fills none.
  const filledCount = isKnown ? clamp(Math.round(level), 0, max) : 0;
  // An unknown level overrides the caller's tone, so missing data never looks like a pass or a
  // failure.
  const effectiveTone = isKnown ? tone : "unknown";
  const fallback = isKnown ? `${filledCount} of ${max}` : "Unknown";
  const content = text ?? fallback;
  // An `aria-label` can only hold a string, so an element passed as `text` is replaced by the
  // fallback there, such as "2 of 3".
  const isPlainText = typeof content === "string" || typeof content === "number";

  return (
    <span
      data-slot="level-meter"
      data-level={isKnown ? filledCount : "unknown"}
      data-tone={effectiveTone}
      className={mergeClasses("inline-flex items-center gap-2 whitespace-nowrap", className)}
    >
      <span
        role="img"
        aria-label={`${label}: ${isPlainText ? content : fallback}`}
        className="inline-flex gap-0.5"
      >
        {Array.from({ length: max }, (_, index) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: the segments have no ids
            key={index}
            aria-hidden="true"
            data-filled={index < filledCount || undefined}
            className={mergeClasses(
              "h-2.5 w-1 rounded-[1px]",
              index < filledCount ? FILL_CLASSES[effectiveTone] : "bg-line-2",
            )}
          />
        ))}
      </span>
      {!hideText && (
        <StatusText tone={effectiveTone} aria-hidden={(isPlainText && !why) || undefined}>
          <ExplainText why={why}>{content}</ExplainText>
        </StatusText>
      )}
    </span>
  );
}
