import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { slotted } from "../slotted.tsx";

export type CalloutTone = "info" | "caution" | "down" | "up";

const TONES: Record<CalloutTone, string> = {
  info: "bg-ink-3/6 inset-ring-ink-3/30",
  caution: "bg-warning-soft/60 inset-ring-warning/30",
  down: "bg-negative-soft/60 inset-ring-negative/30",
  up: "bg-positive-soft/60 inset-ring-positive/30",
};

/** The look of a box with a tinted background and border. */
export const tintedBox = (tone: CalloutTone) =>
  `callout rounded-card px-panel py-3 inset-ring ${TONES[tone]}`;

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
  const tone = VARIANT_TONE[variant];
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

export const CalloutTitle = slotted(
  "div",
  "alert-title",
  "font-semibold text-ink [&_a]:underline [&_a]:underline-offset-3",
);

export const CalloutDescription = slotted(
  "div",
  "alert-description",
  "max-w-[80ch] text-ink-2 [&_a]:text-accent-text [&_a]:underline [&_a]:underline-offset-3 [&_p:not(:last-child)]:mb-2",
);

export const CalloutAction = slotted("div", "alert-action", "absolute top-1.5 right-2");
