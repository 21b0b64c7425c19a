/*
 * Draws two decorative SVG backgrounds, a wave and a set of rings, which byLayout joins into one
 * exported component. Both share the view box and the frame classes, so they fill their container
 * in the same way.
 */
import { useId } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";

interface ArtProps {
  className?: string;
}

/**
 * "slice" fills the whole frame and crops what is too much. Aligning to the right and bottom edges
 * means that the left and the top are cropped, so the art around the lower right corner stays in
 * view.
 */
const SVG_PROPS = {
  viewBox: "0 0 1600 900",
  preserveAspectRatio: "xMaxYMax slice",
} as const;

/**
 * The art covers its whole container, so it must let pointer events through to what lies beneath.
 */
const getFrameClass = (className?: string) =>
  mergeClasses("pointer-events-none absolute inset-0 size-full", className);

/**
 * Gives 12, 24, 36 and so on up to 168. The strokes share one centre line, where all 14 overlap
 * and add up to about 10% opacity, while the outer rim gets only the 0.8% of the widest.
 */
const GLOW_WIDTHS = Array.from({ length: 14 }, (_, step) => 12 + 12 * step);

/** A soft wave in the accent color with a bright edge. */
function Wave({ className }: ArtProps) {
  // Gradient ids apply to the whole document, so each wave needs its own prefix.
  const id = useId();
  // Starts and ends outside the 1600 wide view box, which hides the stroke's ends. The fill
  // extends the same path down to 980, below the bottom at 900.
  const crestPath = "M-80 640C220 420 420 760 760 610S1250 250 1690 330";
  return (
    <svg aria-hidden="true" {...SVG_PROPS} className={getFrameClass(className)}>
      <defs>
        <linearGradient id={`${id}-body`} x2="0" y2="1">
          <stop stopColor="var(--accent)" stopOpacity="0.2" />
          <stop offset="0.75" stopColor="var(--accent)" stopOpacity="0" />
        </linearGradient>
        <linearGradient id={`${id}-edge`}>
          <stop stopColor="var(--accent)" stopOpacity="0" />
          <stop offset="0.55" stopColor="var(--accent)" stopOpacity="0.75" />
          <stop offset="1" stopColor="var(--accent)" stopOpacity="0.1" />
        </linearGradient>
      </defs>
      <path d={`${crestPath}V980H-80Z`} fill={`url(#${id}-body)`} />
      {/* Wide, faint strokes look like a blur, but render much faster. */}
      {GLOW_WIDTHS.map((width) => (
        <path
          key={width}
          d={crestPath}
          fill="none"
          stroke="var(--accent)"
          strokeOpacity="0.008"
          strokeWidth={width}
        />
      ))}
      <path d={crestPath} fill="none" stroke={`url(#${id}-edge)`} strokeWidth="1.5" />
    </svg>
  );
}

/**
 * The coloured dots sit on the rings, so a new radius or centre means moving them too: the dot at
 * 1132, 545 is 268 left of and 155 above the centre, a distance of about 310.
 */
const Rings = ({ className }: ArtProps) => (
  <svg
    aria-hidden="true"
    {...SVG_PROPS}
    fill="none"
    stroke="var(--line-2)"
    className={getFrameClass(className)}
  >
    <g strokeWidth="1.5">
      {[110, 210, 440].map((radius) => (
        <circle key={radius} cx="1400" cy="700" r={radius} />
      ))}
      <circle cx="1400" cy="700" r="310" stroke="var(--accent)" />
      <circle cx="1400" cy="700" r="372" strokeDasharray="3 11" strokeLinecap="round" />
    </g>
    <g stroke="none">
      <circle cx="1132" cy="545" r="8" fill="var(--accent)" />
      <circle cx="1585" cy="601" r="6" fill="var(--positive)" />
      <circle cx="1252" cy="849" r="6" fill="var(--warning)" />
    </g>
    <g strokeOpacity="0.5">
      {[120, 210, 300].map((radius) => (
        <circle key={radius} cx="60" cy="880" r={radius} />
      ))}
    </g>
  </svg>
);

/** The background of the sign-in pages and of the "not found" page. */
export const NotFoundArt = byLayout(Wave, Rings);
