/*
 * Provides the building blocks shared by the overview's sections: a titled frame with a button to
 * the full tab, one large figure, and rows of smaller figures. Both kinds of figure take text that
 * is already formatted, and show an unknown value with its reason when that text is missing.
 */
import { type ReactNode, useId } from "react";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, TONE_TEXT_CLASS, type Tone } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { PlainUnknownValue, UnknownValue } from "#ui/overlay/explain.tsx";
import { Eyebrow } from "#ui/page/surface.tsx";
import type { ProductTabKey } from "../tabs/product-tabs.ts";
import { SeeTabButton } from "../tabs/see-tab-button.tsx";

export interface OpenTabProps {
  /**
   * Pass `flagId` to open a certain flag along with the tab.
   */
  onOpen: (tab: ProductTabKey, flagId?: string) => void;
}

interface OverviewSectionProps extends OpenTabProps {
  title: string;
  description: string;
  /** The tab that this section summarizes. */
  tab: ProductTabKey;
  /**
   * Gives the heading a smaller size, for sections of less weight.
   */
  quiet?: boolean;
  children: ReactNode;
}

export function OverviewSection({ title, description, tab, onOpen, quiet, children }: OverviewSectionProps) {
  // Several sections appear on one page, so each needs its own id to be named by its heading.
  const id = useId();
  return (
    <section aria-labelledby={id} className="grid content-start gap-3">
      <div className="grid grid-cols-[minmax(0,1fr)_auto] items-center">
        <h3 id={id} className={`font-semibold text-ink ${quiet ? "text-subhead" : "text-section"}`}>
          {title}
        </h3>
        <SeeTabButton tab={tab} onOpen={onOpen} />
        <p className="col-span-2 text-ink-3 text-label">{description}</p>
      </div>
      {children}
    </section>
  );
}

interface Figure {
  label: string;
  /**
   * Null and an empty string both count as unknown, but the text "0" is a value.
   */
  value: string | null;
  /** Why there is no value. */
  unknownReason?: string;
  tone?: Tone;
}

/**
 * The caption is left out when the value is unknown, so that "out of 100", for example, doesn't
 * stand beside a missing score.
 */
export const HeadlineFigure = ({
  label,
  value,
  unknownReason = "Not available",
  tone = "neutral",
  caption,
  aside,
}: Figure & { caption?: string | null; aside?: ReactNode }) => (
  <div className="flex items-end justify-between gap-4">
    <div>
      <Eyebrow>{label}</Eyebrow>
      <p className="mt-1 flex flex-wrap items-baseline gap-x-2.5">
        <span className={mergeClasses(FIGURE_STYLE, "text-stat", TONE_TEXT_CLASS[tone])}>
          {value || <UnknownValue why={unknownReason} className="text-lead" />}
        </span>
        {value && caption && <span className="text-ink-3 text-label">{caption}</span>}
      </p>
    </div>
    {aside}
  </div>
);

/**
 * Labels serve as React keys, so they must be unique within a list.
 */
export const FigureRows = ({
  rows,
  ...listProps
}: {
  rows: (Figure & { detail?: string })[];
  "aria-label"?: string;
}) => (
  <KeyValueList className="*:min-h-9" {...listProps}>
    {rows.map(({ label, value, unknownReason, tone, detail }) => (
      <KeyValueRow key={label} label={label} detail={detail}>
        {value ? <StatusText tone={tone}>{value}</StatusText> : <PlainUnknownValue why={unknownReason} />}
      </KeyValueRow>
    ))}
  </KeyValueList>
);
