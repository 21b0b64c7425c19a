/*
 * Holds the tones and the handling of missing values that the other figure components build on. A
 * blank value is shown as unknown and never as an empty space or a zero.
 */
import type { ReactNode } from "react";
import { toNumberOrNull } from "#shared/format.ts";
import { TONE_TEXT_CLASS } from "../display/tone.tsx";
import { PlainUnknownValue, UnknownValue } from "../overlay/explain.tsx";
import { CARD_STYLE } from "../page/surface.tsx";

export type MetricTone = "positive" | "negative" | "neutral";

export const TONE_CLASS: Record<MetricTone, string> = {
  positive: TONE_TEXT_CLASS.pass,
  negative: TONE_TEXT_CLASS.fail,
  neutral: "",
};

/** The styles of a panel with figures. The panel is positioned, so it can contain absolutely positioned elements. */
export const METRIC_PANEL_CLASS = `relative ${CARD_STYLE}`;

/**
 * Zero is not blank, so a plain truthiness check can't replace this.
 */
export const isBlankValue = (value: ReactNode) => value === undefined || value === null || value === "";

export function signTone(value: unknown): MetricTone {
  const number = toNumberOrNull(value);
  // Covers both null, for a value that isn't a number, and 0, which has no sign.
  if (!number) return "neutral";
  return number > 0 ? "positive" : "negative";
}

export const UnknownStat = ({ reason }: { reason?: string }) => <PlainUnknownValue why={reason} />;

interface MetricValueProps {
  value?: ReactNode;
  unknownReason?: ReactNode;
  tone?: MetricTone;
}

/**
 * The reason appears as visible text below the placeholder, whereas `UnknownStat` hands it to the
 * placeholder itself.
 */
export const MetricValue = ({ value, unknownReason, tone = "neutral" }: MetricValueProps) =>
  isBlankValue(value) ? (
    <span data-unknown="true">
      <UnknownValue />
      {unknownReason && <span className="block text-ink-3 text-label">{unknownReason}</span>}
    </span>
  ) : (
    <span data-tone={tone} className={TONE_CLASS[tone]}>
      {value}
    </span>
  );
