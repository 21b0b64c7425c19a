/** The parts that the dashboard's tiles share. */

import { type ComponentProps, type ReactNode, useId } from "react";
import { sumBy } from "#shared/arithmetic.ts";
import { Link } from "#ui/controls/link.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Surface } from "#ui/page/surface.tsx";
import { getContentName, RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { ArrowLink } from "../parts/arrow-link.tsx";
import type { HomeDashboardData } from "./data/use-home-dashboard-data.ts";

export interface TileProps {
  /**
   * A tile gets the whole dashboard data and picks the queries and figures that it shows.
   */
  dashboard: HomeDashboardData;
  className?: string;
}

/**
 * "surface" and "group" get padding, while "plain" has none and lines up with the content around
 * it.
 */
type HomeTileTier = "surface" | "plain" | "group";

/**
 * The native title attribute is left out of the type, because title is the heading here and isn't
 * passed on to the element.
 */
interface HomeTileProps extends Omit<ComponentProps<"section">, "title"> {
  title: string;
  description?: string;
  /** A small figure next to the title. */
  context?: ReactNode;
  /**
   * False hides the link just like a missing value, so a caller can write a condition inline.
   */
  link?: { href: string; label: string } | false;
  actions?: ReactNode;
  /** Whether the tile has its own surface, none at all, or shares one with other tiles. */
  tier?: HomeTileTier;
}

/**
 * The heading, actions and link sit outside the error boundary, so they stay visible if the
 * children fail to render. The remaining attributes are spread last and can replace the defaults
 * set before them, whereas className is merged with the tile's own classes.
 */
export function HomeTile({
  title,
  description,
  context,
  link,
  actions,
  tier = "surface",
  className,
  children,
  ...attributes
}: HomeTileProps) {
  const id = useId();
  // Only the "surface" tier draws its own surface. The others are a plain section, so a "group"
  // tile relies on its parent for the background.
  const Frame = tier === "surface" ? Surface : "section";
  return (
    <Frame
      aria-labelledby={id}
      data-ov-tier={tier}
      className={mergeClasses(
        "@container flex min-w-0 flex-col gap-4 text-copy",
        tier !== "plain" && "p-4 sm:p-4 aura:sm:p-5",
        className,
      )}
      {...attributes}
    >
      <div className="grid grid-cols-[minmax(0,1fr)_auto] items-start gap-x-3">
        <div className="flex flex-wrap items-baseline gap-x-2">
          <h2 id={id} className="font-semibold text-section">
            {title}
          </h2>
          {context && <span className="text-ink-3 text-label">{context}</span>}
        </div>
        <div className="-my-0.5 flex aura:my-0">
          {actions}
          {link && <ArrowLink href={link.href}>{link.label}</ArrowLink>}
        </div>
        {description && <p className="col-span-2 line-clamp-2 text-ink-3 text-label">{description}</p>}
      </div>
      <RetryErrorBoundary contentName={getContentName(title)}>{children}</RetryErrorBoundary>
    </Frame>
  );
}

/**
 * Puts its figures in a single row of columns that share the width evenly but don't shrink below
 * their content. It renders a dl, so its children should be HomeFigure elements or similar groups
 * of terms and values.
 */
export const HomeFigures = ({ className, ...attributes }: ComponentProps<"dl">) => (
  <dl
    className={mergeClasses("grid auto-cols-[minmax(min-content,1fr)] grid-flow-col gap-x-4", className)}
    {...attributes}
  />
);

interface HomeFigureProps {
  label: string;
  /**
   * Null means that the value isn't known. It's different from a formatted zero, which is shown
   * like any other value.
   */
  value: string | null;
  detail?: string;
  /** The CSS class for the color. */
  colorClass?: string | false;
}

/**
 * An unknown value is muted and ignores colorClass, so a warning color can't end up on the word
 * "Unknown". colorClass may be false, and the fallback to an empty string keeps the word "false"
 * out of the class list.
 */
export const HomeFigure = ({ label, value, detail, colorClass }: HomeFigureProps) => (
  <div>
    <dt className="whitespace-nowrap text-ink-3 text-label">{label}</dt>
    <dd
      className={mergeClasses(
        "whitespace-nowrap text-title tracking-tight",
        value === null ? "text-ink-3" : `font-semibold ${colorClass || ""}`,
      )}
    >
      {value ?? "Unknown"}
    </dd>
    {detail && <dd className="text-ink-3 text-meta">{detail}</dd>}
  </div>
);

/**
 * The key identifies the part for React, so it must be unique within a bar.
 */
interface BarPart {
  key: string;
  value: number;
  /** The CSS class for the color. */
  color: string;
}

/** A bar that shows the parts of a whole. Its children are drawn on top of it. */
export function HomePartsBar({
  parts,
  className,
  children,
}: ComponentProps<"div"> & { parts: readonly BarPart[] }) {
  // Parts of zero or less are removed, because the minimum width would otherwise draw them as a
  // visible sliver.
  const visibleParts = parts.filter(({ value }) => value > 0);
  // Each part gets its percentage as its flex value: 6, 3, 1 and 0 add up to 10 and give 60, 30
  // and 10, with the last one dropped. The division happens only for visible parts, so the total
  // is above zero there. Without any, an empty track is drawn. The bar is hidden from screen
  // readers, so the numbers must also appear as text nearby.
  const total = sumBy(visibleParts, ({ value }) => value);
  return (
    <div aria-hidden="true" className={mergeClasses("relative flex h-2 shrink-0 gap-0.75", className)}>
      {visibleParts.length === 0 && <span className="flex-1 rounded-pill bg-track" />}
      {visibleParts.map(({ key, value, color }, index) => (
        <span
          key={key}
          className={`min-w-1 origin-left rounded-pill duration-150 ease-out motion-safe:transition-[scale,opacity] starting:scale-x-0 ${color}`}
          style={{ flex: `${(100 * value) / total} 1 0`, transitionDuration: `${400 + 80 * index}ms, 150ms` }}
        />
      ))}
      {children}
    </div>
  );
}

/**
 * Purely decorative and hidden from screen readers, so the text next to it has to name what the
 * color stands for.
 */
export const HomeSwatch = ({ color }: { color: string }) => (
  <span aria-hidden="true" className={`inline-block size-2 shrink-0 rounded-[2px] ${color}`} />
);

/**
 * The children are placed inside a paragraph, so they must be text or inline elements. Buttons and
 * other controls belong in action, which has its own row below.
 */
export const HomeEmptyNote = ({
  title,
  action,
  children,
}: {
  title?: string;
  action?: ReactNode;
  children: ReactNode;
}) => (
  <div data-ov-empty="" className="grid justify-items-start gap-1">
    {title && <p className="font-semibold">{title}</p>}
    <p className="max-w-[48ch] text-ink-2">{children}</p>
    {action && <div className="mt-1.5 flex flex-wrap items-center gap-3">{action}</div>}
  </div>
);

/**
 * The lower part of a tile, with a line and a small heading at the top. `headingNote` is shown at the end of the
 * heading.
 */
export const TileSection = ({
  title,
  headingNote,
  children,
}: {
  /**
   * Rendered as an h3, one level below the h2 of HomeTile, so the section belongs inside a tile.
   */
  title: string;
  headingNote?: ReactNode;
  children: ReactNode;
}) => (
  <div className="border-rule border-t pt-3">
    <div className="mb-1 flex items-baseline justify-between gap-3">
      <h3 className={LABEL_STYLE}>{title}</h3>
      <span className="text-ink-3 text-meta">{headingNote}</span>
    </div>
    {children}
  </div>
);

/** A row with a hover effect. It's slightly wider than the text around it. */
export const TILE_ROW_STYLE =
  "-mx-2 flex items-center gap-3 rounded-ctl px-2 py-1.5 transition-colors hover:bg-hover";

/** A tile row that is a link. Screen readers read its `name` instead of its parts. */
export const RowLink = ({
  name,
  className,
  children,
  ...attributes
}: ComponentProps<typeof Link> & { name: string }) => (
  <Link className={mergeClasses("relative", TILE_ROW_STYLE, className)} {...attributes}>
    <span className="sr-only">{name}</span>
    <span aria-hidden="true" className="contents">
      {children}
    </span>
  </Link>
);

/**
 * Zero gets the positive color; only an amount below zero is shown as a loss.
 */
export const getProfitColor = (amount: number) => (amount < 0 ? "text-negative" : "text-positive");

/**
 * StepState is derived from these keys. A new state therefore also needs an entry in the labels of
 * OnboardingStep, which are typed as a Record over it. "waiting" and "choice" look the same here
 * and differ only in what the step itself makes of them.
 */
const STEP_STYLES = {
  done: "bg-positive-soft text-positive dark:bg-positive/10",
  now: "bg-accent text-on-accent",
  waiting: "bg-well text-ink-2",
  choice: "bg-well text-ink-2",
  unavailable: "text-ink-3 inset-ring inset-ring-rule",
};

export type StepState = keyof typeof STEP_STYLES;

/**
 * Hidden from screen readers, because the setup list is an ordered list and already conveys the
 * position of each step.
 */
export const StepNumber = ({ number, state }: { number: number; state: StepState }) => (
  <span
    aria-hidden="true"
    className={`grid size-6 shrink-0 place-items-center rounded-pill font-semibold text-small ${STEP_STYLES[state]}`}
  >
    {number}
  </span>
);
