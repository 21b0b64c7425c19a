/*
 * Draws tinted notice boxes with an optional title, description and action. A variant is first
 * mapped to a tone, and the tone picks the colors, so several variants can look the same. The
 * parts find each other through their `data-slot` names.
 */
import type { ComponentProps } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { mergeClasses } from "../merge-classes.ts";

export type CalloutTone = "info" | "caution" | "down" | "up";

/**
 * The `Record` type makes a new tone a type error until it has classes here.
 */
const TONE_CLASSES: Record<CalloutTone, string> = {
  info: "bg-ink-3/6 inset-ring-ink-3/30",
  caution: "bg-warning-soft/60 inset-ring-warning/30",
  down: "bg-negative-soft/60 inset-ring-negative/30",
  up: "bg-positive-soft/60 inset-ring-positive/30",
};

/** The look of a box with a tinted background and border. */
export const getTintedBoxClasses = (tone: CalloutTone) =>
  `callout rounded-card px-panel py-3 inset-ring ${TONE_CLASSES[tone]}`;

/**
 * `satisfies` checks the tones but keeps the exact keys, from which the `variant` prop takes its
 * type.
 */
const VARIANT_TONE = {
  neutral: "info",
  down: "down",
  caution: "caution",
  amazon: "info",
  keepa: "info",
  up: "up",
} satisfies Record<string, CalloutTone>;

interface CalloutProps extends ComponentProps<"div"> {
  variant?: keyof typeof VARIANT_TONE;
}

/** A notice on a page, such as a warning, a limitation or a hint about the data source. */
export function Callout({ variant = "neutral", className, ...attributes }: CalloutProps) {
  // For example, "keepa" gives "info", and `data-tone` then shows the tone, not the variant.
  const tone = VARIANT_TONE[variant];
  return (
    <div
      role="alert"
      data-slot="alert"
      data-tone={tone}
      className={mergeClasses(
        getTintedBoxClasses(tone),
        "relative grid w-full justify-items-start gap-0.5 text-copy has-data-[slot=alert-action]:pr-28 [&>svg]:hidden",
        className,
      )}
      {...attributes}
    />
  );
}

export const CalloutTitle = createStyledComponent(
  "div",
  "alert-title",
  "font-semibold text-ink [&_a]:underline [&_a]:underline-offset-3",
);

export const CalloutDescription = createStyledComponent(
  "div",
  "alert-description",
  "max-w-[80ch] text-ink-2 [&_a]:text-accent-text [&_a]:underline [&_a]:underline-offset-3 [&_p:not(:last-child)]:mb-2",
);

/**
 * Positioned against the callout's `relative` box, which reserves space on the right only if it
 * finds the slot name "alert-action".
 */
export const CalloutAction = createStyledComponent("div", "alert-action", "absolute top-1.5 right-2");
