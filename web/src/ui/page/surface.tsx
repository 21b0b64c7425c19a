import type { ComponentProps, ElementType, ReactNode } from "react";
import { LABEL_STYLE } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";

type Padding = "none" | "sm" | "md" | "lg";

const PADDING: Record<1 | 2, Record<Padding, string>> = {
  1: { none: "", sm: "p-3.5", md: "p-4 sm:p-5", lg: "p-4.5 sm:p-6" },
  2: { none: "", sm: "p-3.5", md: "p-4", lg: "" },
};

/** The look of a card. Inside another card it's flat, so that cards don't look nested. */
export const CARD_STYLE = [
  "rounded-panel bg-panel inset-ring inset-ring-edge shadow-card",
  "in-card:rounded-none in-card:bg-transparent in-card:[box-shadow:none]",
].join(" ");

const SURFACE_STYLE = [
  CARD_STYLE,
  "in-card:p-0! around-notice:bg-transparent around-notice:p-0! around-notice:[box-shadow:none]",
].join(" ");

interface SurfaceProps extends ComponentProps<"section"> {
  as?: ElementType;
  /** 1 is a card, 2 is a sunken area. */
  level?: 1 | 2;
  padding?: Padding;
}

/** A card without a title. Use `Panel` for one with a title. */
export const Surface = ({
  as: Element = "section",
  level = 1,
  padding = "md",
  className,
  ...attributes
}: SurfaceProps) => (
  <Element
    data-slot="surface"
    data-level={level}
    data-pad={padding}
    className={mergeClasses(
      PADDING[level][padding],
      level === 1 ? SURFACE_STYLE : "rounded-card bg-well",
      className,
    )}
    {...attributes}
  />
);

/** A sunken area inside a card. */
export const Well = (props: Omit<SurfaceProps, "as" | "level">) => <Surface as="div" level={2} {...props} />;

/** A small label above a title. */
export const Eyebrow = ({
  as: Element = "p",
  className,
  ...attributes
}: ComponentProps<"p"> & { as?: ElementType }) => (
  <Element data-slot="eyebrow" className={mergeClasses(LABEL_STYLE, className)} {...attributes} />
);

export const Rule = ({ inset = false, className }: { inset?: boolean; className?: string }) => (
  <div
    role="separator"
    data-slot="rule"
    data-inset={inset || undefined}
    className={mergeClasses("h-px w-full bg-rule", className)}
  />
);

interface FactsListProps extends ComponentProps<"dl"> {
  ruled?: boolean;
  cols?: 1 | 2;
}

/** A list of labels and their values. Each child is a `Fact`. */
export const FactsList = ({ ruled = false, cols = 1, className, ...attributes }: FactsListProps) => (
  <div className="@container">
    <dl
      data-slot="facts"
      data-ruled={ruled || undefined}
      data-cols={cols}
      className={mergeClasses(
        "group/facts grid gap-x-10 text-copy",
        cols === 2 && "@xl:grid-cols-2",
        className,
      )}
      {...attributes}
    />
  </div>
);

interface FactProps {
  label: ReactNode;
  /** A line of small text below the value. */
  detail?: ReactNode;
  children?: ReactNode;
  valueClassName?: string;
  className?: string;
}

export const Fact = ({ label, detail, children, valueClassName, className }: FactProps) => (
  <div
    data-slot="fact"
    className={mergeClasses(
      "grid grid-cols-[minmax(min(6.5rem,35%),auto)_minmax(0,1fr)] items-baseline gap-x-4 border-rule py-1.5 group-data-ruled/facts:not-first:border-t",
      className,
    )}
  >
    <dt className="text-ink-2">{label}</dt>
    <dd className="text-right">
      <div className={mergeClasses("flex flex-wrap items-baseline justify-end gap-x-1.5", valueClassName)}>
        {children}
      </div>
      {detail && <div className="text-label text-ink-3">{detail}</div>}
    </dd>
  </div>
);
