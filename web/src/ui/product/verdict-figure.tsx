/*
 * Draws one large figure with its caption, supporting numbers, verdict and footnote.
 * `VerdictFigure` lays out the parts and leaves the number to `FigureValue`, which also handles a
 * missing value. The marks for the source are drawn either above the caption or beside it,
 * depending on the layout. `isBlankValue` decides in each place whether a value is missing, so the
 * accessible name and the visible text agree.
 */
import type { ReactNode } from "react";
import { GlowingEffect } from "../display/glowing-effect.tsx";
import { FIGURE_STYLE } from "../display/text-styles.ts";
import { StatusText, TONE_TEXT_CLASS, toneOf } from "../display/tone.tsx";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { isBlankValue } from "../money/metric.tsx";
import { PlaneMark, type PlaneSource } from "./data-plane.tsx";
import { MaxCostNoneBadge } from "./max-cost.tsx";
import { DataStatusBadge, type Provenance } from "./provenance.tsx";

type FigureTone = "up" | "down";

/**
 * Reuses the pass and fail colors, so "up" means good and "down" means bad here, whatever the
 * direction of the number.
 */
const TONE_CLASSES: Record<FigureTone, string> = { up: TONE_TEXT_CLASS.pass, down: TONE_TEXT_CLASS.fail };

interface VerdictStat {
  /**
   * Also the React key of the entry, so labels must be unique within `stats`.
   */
  label: string;
  value?: string | number | null;
  tone?: FigureTone;
  /** Shown in place of a missing value. */
  unknown?: string;
}

interface VerdictFigureProps {
  caption: string;
  value?: string | number | null;
  /**
   * Used only if the value is missing and there is no `noneReason`.
   */
  unknownReason?: string | null;
  /** The reason why there is no value at this price. */
  noneReason?: string | null;
  tone?: FigureTone;
  stats?: readonly VerdictStat[];
  /** The signal that sets the color of the verdict. */
  verdict?: string | null;
  /**
   * Shown only together with `verdict`. The element's key contains the verdict, so a changed
   * verdict mounts a new element and its entrance transition plays again.
   */
  verdictText?: ReactNode;
  plane?: PlaneSource;
  provenance?: Provenance | null;
  footnote?: ReactNode;
  /**
   * Besides the text size, "sm" keeps the supporting numbers below the figure at any width and
   * reduces the padding of a boxed figure.
   */
  size?: "sm" | "md" | "lg";
  boxed?: boolean;
  /**
   * Has an effect only together with `boxed`.
   */
  glow?: boolean;
  className?: string;
}

const SIZES = { sm: "text-stat", md: "text-hero", lg: "text-grand aura:text-[2.75rem]" };

/**
 * `byLayout` takes one version for each layout, and only the first one has the glow.
 */
const BoxGlow = byLayout(
  (): ReactNode => <GlowingEffect spread={40} proximity={64} inactiveZone={0.01} borderWidth={2} />,
  () => null,
);

type SourceMarksProps = Pick<VerdictFigureProps, "plane" | "provenance">;

/**
 * Either mark can be missing: the plane mark needs `plane`, and the badge draws nothing unless the
 * data is estimated.
 */
const SourceMarks = ({ plane, provenance }: SourceMarksProps): ReactNode => (
  <>
    {plane && <PlaneMark plane={plane} label />}
    <DataStatusBadge provenance={provenance} compact className="sleek:ml-auto" />
  </>
);

/**
 * This and `SourceMarksBesideCaption` are mirror images: where one draws the marks, the other
 * draws nothing, so `VerdictFigure` can render both and the marks appear once. Change them
 * together. `empty:hidden` removes the row if neither mark is drawn, which would otherwise still
 * take up a grid gap.
 */
const SourceMarksAbove = byLayout(
  (marks: SourceMarksProps): ReactNode => (
    <div className="-mb-2 flex items-center gap-2 text-ink-2 empty:hidden">
      <SourceMarks {...marks} />
    </div>
  ),
  () => null,
);
const SourceMarksBesideCaption = byLayout((_marks: SourceMarksProps): ReactNode => null, SourceMarks);

/** The most important number for a decision, with supporting numbers and a verdict. */
export function VerdictFigure({
  caption,
  value,
  unknownReason,
  noneReason,
  tone,
  stats = [],
  verdict,
  verdictText,
  plane,
  provenance,
  footnote,
  size = "md",
  boxed = false,
  glow = false,
  className,
}: VerdictFigureProps) {
  // Gives `noneReason` priority over unknown, in the same order as `FigureValue`.
  const missingText = noneReason ? "none at this price" : "unknown";
  return (
    <figure
      data-slot="verdict-figure"
      aria-label={`${caption}: ${isBlankValue(value) ? missingText : value}`}
      className={mergeClasses(
        "@container relative grid min-w-0 content-start gap-3 aura:gap-4",
        boxed && "rounded-panel bg-panel p-5 shadow-card inset-ring inset-ring-edge",
        boxed && size === "sm" && "p-3.5",
        className,
      )}
    >
      {boxed && glow && <BoxGlow />}
      <SourceMarksAbove plane={plane} provenance={provenance} />
      <div
        className={mergeClasses(
          "grid gap-x-10 gap-y-4",
          size !== "sm" && stats.length > 0 && "@lg:grid-cols-[auto_minmax(0,1fr)] @lg:items-end",
        )}
      >
        <div>
          <div className="mb-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-ink-2">
            <figcaption className="text-copy">{caption}</figcaption>
            <SourceMarksBesideCaption plane={plane} provenance={provenance} />
          </div>
          <FigureValue
            value={value}
            unknownReason={unknownReason}
            noneReason={noneReason}
            tone={tone}
            size={size}
          />
        </div>
        {stats.length > 0 && (
          <dl className="grid grid-cols-[repeat(auto-fit,minmax(7rem,1fr))] gap-x-4 gap-y-3 aura:gap-2">
            {stats.map((stat) => (
              <div
                key={stat.label}
                className="min-w-0 aura:rounded-ctl aura:px-3 aura:py-2 aura:inset-ring aura:inset-ring-rule"
              >
                <dt className="text-ink-3 text-label">{stat.label}</dt>
                {isBlankValue(stat.value) ? (
                  <dd className="text-ink-3">{stat.unknown || "Unknown"}</dd>
                ) : (
                  <dd
                    className={mergeClasses(
                      "truncate font-semibold text-ink",
                      stat.tone && TONE_CLASSES[stat.tone],
                    )}
                  >
                    {stat.value}
                  </dd>
                )}
              </div>
            ))}
          </dl>
        )}
      </div>
      {verdict && verdictText && (
        <StatusText
          as="p"
          role="status"
          key={`${verdict} ${verdictText}`}
          tone={toneOf(verdict)}
          className="transition-[opacity,translate] duration-300 starting:translate-y-1 starting:opacity-0"
        >
          {verdictText}
        </StatusText>
      )}
      {footnote && <div className="text-ink-3 text-label">{footnote}</div>}
    </figure>
  );
}

/**
 * The size is required here because `VerdictFigure` has already applied the default.
 */
type FigureValueProps = Pick<VerdictFigureProps, "value" | "unknownReason" | "noneReason" | "tone"> & {
  size: keyof typeof SIZES;
};

/**
 * Tries three cases in order: a present value, then "none at this price", then unknown. With a
 * value of null and both reasons set, only `noneReason` is shown; with a value present, both are
 * ignored.
 */
function FigureValue({ value, unknownReason, noneReason, tone, size }: FigureValueProps) {
  if (!isBlankValue(value))
    return <div className={mergeClasses(FIGURE_STYLE, SIZES[size], tone && TONE_CLASSES[tone])}>{value}</div>;
  // The badge has no tooltip here, so the reason is written out below it.
  if (noneReason)
    return (
      <div data-max-cost="none">
        <MaxCostNoneBadge reason={noneReason} className="text-section" />
        <p className="max-w-[36ch] text-ink-3 text-label">{noneReason}</p>
      </div>
    );
  // "Unknown" keeps the size of a real figure but is muted, so it isn't taken for a result.
  return (
    <>
      <div className={mergeClasses(FIGURE_STYLE, SIZES[size], "text-ink-3")}>Unknown</div>
      {unknownReason && <p className="max-w-[36ch] text-ink-3 text-label">{unknownReason}</p>}
    </>
  );
}
