/*
 * Shows a percentage change as signed text with an arrow and a tone. Both exported components skip
 * unknown changes and share `ChangeFigure`, but each formats its own text.
 */
import { ArrowDown, ArrowUp } from "lucide-react";
import type { MetricTone } from "./metric.tsx";

type Change = number | null | undefined;

/**
 * False for null and undefined, and also for NaN and the infinities, so none of these are ever
 * shown.
 */
const isKnown = (change: Change): change is number => Number.isFinite(change);

/** Returns text such as "+12.3%". Negative numbers get a real minus sign. */
export function formatDeltaPercent(delta: Change, decimals = 1): string | null {
  if (!isKnown(delta)) return null;
  // The sign comes from the unrounded number, so -0.04 becomes "−0.0%". Zero gets no sign.
  let sign = "";
  if (delta > 0) sign = "+";
  if (delta < 0) sign = "−";
  return `${sign}${Math.abs(delta).toFixed(decimals)}%`;
}

/** Returns the color for a change. With `invert`, a decrease is good. */
export function deltaTone(delta: Change, invert = false): MetricTone {
  if (!isKnown(delta) || delta === 0) return "neutral";
  // With `invert`, -5 gives false !== true, so it is "positive", and 5 is "negative".
  return delta > 0 !== invert ? "positive" : "negative";
}

/**
 * The aura layout colors the text and the arrow, the sleek layout only the arrow.
 */
const TONES: Record<MetricTone, string> = {
  positive: "aura:text-positive sleek:[&_svg]:text-positive",
  negative: "aura:text-negative sleek:[&_svg]:text-negative",
  neutral: "",
};

interface ChangeFigureProps {
  slot: string;
  change: number;
  text: string | null;
  invert?: boolean;
}

function ChangeFigure({ slot, change, text, invert }: ChangeFigureProps) {
  const tone = deltaTone(change, invert);
  // The arrow follows the direction of the change, and only the tone follows `invert`. A falling
  // cost can thus have a down arrow in the positive color.
  const Arrow = change > 0 ? ArrowUp : ArrowDown;
  return (
    <span
      data-slot={slot}
      data-tone={tone}
      title="Change vs the previous period of the same length"
      className={`inline-flex items-baseline gap-0.5 whitespace-nowrap font-medium text-ink-3 text-label tracking-normal ${TONES[tone]}`}
    >
      {change !== 0 && <Arrow aria-hidden="true" className="size-3 self-center" />}
      {text}
    </span>
  );
}

interface DeltaChipProps {
  delta?: number | null;
  invert?: boolean;
}

export const DeltaChip = ({ delta, invert }: DeltaChipProps) =>
  isKnown(delta) && (
    <ChangeFigure slot="delta-chip" change={delta} text={formatDeltaPercent(delta)} invert={invert} />
  );

interface ChangeBadgeProps {
  change?: number | null;
  invert?: boolean;
}

/** Like `DeltaChip`, but with a hyphen as the minus sign. */
export const ChangeBadge = ({ change, invert }: ChangeBadgeProps) =>
  isKnown(change) && (
    <ChangeFigure
      slot="change-badge"
      change={change}
      text={`${change > 0 ? "+" : ""}${change.toFixed(1)}%`}
      invert={invert}
    />
  );
