/*
 * Renders notices as a tinted box with optional title, description and action. A variant selects a
 * tone, and the tone's class sets the `--tone` variable that colours the box. The parts don't
 * share React state: they find each other through `data-slot` attributes in the CSS.
 */
import type { ComponentProps } from "react";
import { mergeClasses } from "./merge-classes.ts";

export type CalloutTone = "info" | "caution" | "down" | "up";

const TONE_COLOUR: Record<CalloutTone, string> = {
  info: "[--tone:var(--ink-3)]",
  caution: "[--tone:var(--warning)]",
  down: "[--tone:var(--negative)]",
  up: "[--tone:var(--positive)]",
};

/** A box tinted in a tone: 6 % of its colour over the page, 30 % of it around. */
export const tintedBox = (tone: CalloutTone) =>
  `callout rounded-card px-panel py-3 inset-ring inset-ring-[color-mix(in_srgb,var(--tone)_30%,transparent)] bg-[color-mix(in_srgb,var(--tone)_6%,var(--page))] ${TONE_COLOUR[tone]}`;

/**
 * Several variants may share a tone. `satisfies` checks the tones but keeps the exact keys, which
 * `CalloutProps` needs for its union of variants.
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

/** A tinted notice inside a page: a limitation, a warning, a hint about the source of the data. */
export function Callout({ variant = "neutral", className, ...attributes }: CalloutProps) {
  const tone = VARIANT_TONE[variant];
  // The attributes come last, so a caller can replace `role` or `data-slot`. `className` is taken
  // out first, so it's merged instead of replacing the box's classes.
  return (
    <div
      role="alert"
      data-slot="alert"
      data-tone={tone}
      className={mergeClasses(
        tintedBox(tone),
        "relative grid w-full justify-items-start gap-0.5 text-copy has-data-[slot=alert-action]:pr-28 [&>svg]:hidden",
        className,
      )}
      {...attributes}
    />
  );
}

export const CalloutTitle = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="alert-title"
    className={mergeClasses("font-semibold text-ink [&_a]:underline [&_a]:underline-offset-3", className)}
    {...attributes}
  />
);

export const CalloutDescription = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="alert-description"
    className={mergeClasses(
      "max-w-[80ch] text-ink-2 [&_a]:text-accent-text [&_a]:underline [&_a]:underline-offset-3 [&_p:not(:last-child)]:mb-2",
      className,
    )}
    {...attributes}
  />
);

/**
 * Placed relative to the `Callout`, which is `relative`. The callout adds `pr-28` when it contains
 * this slot name, so that text doesn't run under the action. Change both together.
 */
export const CalloutAction = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="alert-action"
    className={mergeClasses("absolute top-1.5 right-2", className)}
    {...attributes}
  />
);
