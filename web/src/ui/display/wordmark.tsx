/*
 * Draws the name as styled text that screen readers announce once, as an image with a label.
 */
import { mergeClasses } from "../merge-classes.ts";

interface WordmarkProps {
  className?: string;
  /**
   * Only "inline" splits the name into two spans with different weights. The visible text is
   * hidden from screen readers, so the split doesn't affect how the name is read.
   */
  variant?: "inline" | "stacked" | "hero";
}

/**
 * Merged before `className`, so a caller can override a variant's size.
 */
const VARIANT_CLASSES = {
  inline: "text-lead tracking-[-0.01em] aura:text-[1.0625rem] aura:tracking-[-0.015em]",
  stacked: "text-grand tracking-[-0.04em] aura:text-hero aura:tracking-[-0.03em]",
  hero: "text-[2.5rem] leading-none tracking-[-0.04em] aura:tracking-[-0.03em]",
};

/** The product's name in the layout's font. */
export const Wordmark = ({ className, variant = "inline" }: WordmarkProps) => (
  <span
    role="img"
    aria-label="Zanquill"
    className={mergeClasses(
      "whitespace-nowrap font-semibold font-title text-ink",
      VARIANT_CLASSES[variant],
      className,
    )}
  >
    <span aria-hidden="true">
      {variant === "inline" ? (
        <>
          <span className="aura:font-bold">Zan</span>
          <span className="font-medium text-ink-2">quill</span>
        </>
      ) : (
        "Zanquill"
      )}
    </span>
  </span>
);
