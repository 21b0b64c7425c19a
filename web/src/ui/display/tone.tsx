import type { ComponentProps, ElementType } from "react";
import { mergeClasses } from "../merge-classes.ts";

export type Tone = "pass" | "warn" | "fail" | "info" | "neutral" | "unknown";

export const TONE_TEXT_CLASS: Record<Tone, string> = {
  pass: "text-positive",
  warn: "text-warning",
  fail: "text-negative",
  info: "text-ink",
  neutral: "text-ink",
  unknown: "text-ink-3",
};

const TONE_BY_SIGNAL: Record<string, Tone> = {
  up: "pass",
  positive: "pass",
  down: "fail",
  negative: "fail",
  caution: "warn",
  idle: "unknown",
  pending: "neutral",
};

/** Returns the tone for a signal such as "up" or "caution". A tone is returned unchanged. */
export const toneOf = (signal?: string | null): Tone =>
  signal ? (TONE_BY_SIGNAL[signal] ?? (signal as Tone)) : "neutral";

interface StatusTextProps extends ComponentProps<"span"> {
  tone?: Tone;
  as?: ElementType;
}

/** Text in the color of a tone, such as green for "pass". */
export const StatusText = ({
  tone = "neutral",
  as: Element = "span",
  className,
  ...attributes
}: StatusTextProps) => (
  <Element
    data-slot="status-text"
    data-tone={tone}
    className={mergeClasses("font-medium", TONE_TEXT_CLASS[tone], className)}
    {...attributes}
  />
);
