/*
 * Renders the titled blocks of a page: sections, cards, standalone headers and separators.
 * `Section` builds its own head, gives the heading an id and passes that id down through context,
 * so that content inside can be labelled by it. `SectionPanel` leaves its head to `SectionHeader`
 * and doesn't set the context. Both wrap just their children in a `RetryErrorBoundary`, which
 * keeps the title and actions outside it. The space and lines between blocks depend on the
 * `data-slot` and `data-section-variant` attributes, so changing those values also changes the
 * layout.
 */
import {
  type ComponentProps,
  createContext,
  type ElementType,
  type ReactNode,
  useContext,
  useId,
} from "react";
import { formatInteger } from "#shared/format.ts";
import { GROUP_TITLE, LABEL_STYLE } from "../display/text-styles.ts";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { getContentName, RetryErrorBoundary } from "../status/retry-error-boundary.tsx";
import { Eyebrow } from "./surface.tsx";

/**
 * The value is undefined outside a `Section`. A `Section` without a heading also sets it to
 * undefined, which hides the id of a section further out.
 */
const SectionTitleIdContext = createContext<string | undefined>(undefined);

/** Returns the id of the surrounding section's heading, to use as the label of a table or list. */
export const useSectionTitleId = () => useContext(SectionTitleIdContext);

/**
 * False counts as absent, so callers can pass `condition && content`. An empty string and 0 count
 * as present, so a title of 0 is still shown.
 */
const isPresent = (content: ReactNode) => content !== undefined && content !== null && content !== false;

/** Adds space between sections that follow each other in a container. */
const SPACE_AFTER_SECTION =
  "[:is([data-slot=surface],[data-slot=panel-body],[data-slot=section-body])>[data-slot=section]+&]:mt-7";
/**
 * Used with `divider`, where the line needs space above it whatever comes before. Like the class
 * above, it applies to direct children of the listed containers, and the first child gets no
 * margin because nothing precedes it.
 */
const SPACE_AFTER_ANYTHING =
  "[:is([data-slot=surface],[data-slot=panel-body],[data-slot=section-body])>*+&]:mt-6";

const SECTION_TITLE = {
  sm: GROUP_TITLE,
  md: "font-semibold text-ink text-section",
  lg: "font-semibold text-ink text-title",
};

/**
 * The native `title` attribute only takes a string, so it's omitted here to let `title` be any
 * content.
 */
interface SectionProps extends Omit<ComponentProps<"section">, "title"> {
  as?: ElementType;
  eyebrow?: ReactNode;
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  /**
   * Overrides the default heading level, which is h2 for size "lg" and h3 otherwise.
   */
  headingAs?: ElementType;
  /** Draws a line above the section. */
  divider?: boolean;
  /** Use "sm" for a group of fields. */
  size?: keyof typeof SECTION_TITLE;
  bodyClassName?: string;
}

/** A heading with its content below. Use `Panel` for a card. */
export function Section({
  as: Element = "section",
  eyebrow,
  title,
  description,
  actions,
  headingAs,
  divider = false,
  size = "md",
  id,
  className,
  bodyClassName,
  children,
  ...attributes
}: SectionProps) {
  // Hooks must run on every render, so this is called even if the caller passes an `id`.
  const generatedId = useId();
  const Heading = headingAs ?? (size === "lg" ? "h2" : "h3");
  // An eyebrow without a title becomes the heading itself: it gets the heading element and the id.
  // With a title, it's a plain paragraph.
  const hasHeading = isPresent(title) || isPresent(eyebrow);
  // With the id "team", this is "team-heading". It's undefined if there is no heading, so that
  // `aria-labelledby` never points to a missing element.
  const headingId = hasHeading ? `${id ?? generatedId}-heading` : undefined;
  // The caller's own label wins. The generated `aria-labelledby` must be left out in that case,
  // because it would take precedence over an `aria-label`.
  const hasLabel = attributes["aria-label"] || attributes["aria-labelledby"];
  return (
    <SectionTitleIdContext value={headingId}>
      <Element
        id={id}
        data-slot="section"
        data-size={size}
        data-divider={divider || undefined}
        aria-labelledby={hasLabel ? undefined : headingId}
        className={mergeClasses(
          "min-w-0",
          divider ? `border-rule border-t pt-6 ${SPACE_AFTER_ANYTHING}` : SPACE_AFTER_SECTION,
          className,
        )}
        {...attributes}
      >
        {(hasHeading || isPresent(actions)) && (
          <div
            data-slot="section-head"
            className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-2 aura:mb-4"
          >
            <div className={mergeClasses("min-w-0", isPresent(description) && "flex-1 basis-60")}>
              {isPresent(eyebrow) && (
                <Eyebrow as={isPresent(title) ? "p" : Heading} id={isPresent(title) ? undefined : headingId}>
                  {eyebrow}
                </Eyebrow>
              )}
              {isPresent(title) && (
                <Heading id={headingId} className={SECTION_TITLE[size]}>
                  {title}
                </Heading>
              )}
              {isPresent(description) && (
                <p className="mt-0.5 max-w-[80ch] text-copy text-ink-2">{description}</p>
              )}
            </div>
            {isPresent(actions) && (
              <div className="ml-auto flex flex-wrap items-center justify-end gap-2">{actions}</div>
            )}
          </div>
        )}
        <div data-slot="section-body" className={mergeClasses("min-w-0", bodyClassName)}>
          <RetryErrorBoundary contentName={getContentName(title)}>{children}</RetryErrorBoundary>
        </div>
      </Element>
    </SectionTitleIdContext>
  );
}

interface SectionHeaderProps {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  /**
   * Shown inside the heading, so it needs a title. Numbers go through `formatInteger`, and other
   * content is shown as it is. Zero is shown, but an empty string isn't.
   */
  count?: ReactNode;
  /**
   * Goes on the heading element, not on the wrapper, so that a section can refer to it with
   * `aria-labelledby`.
   */
  id?: string;
  as?: ElementType;
  /**
   * Also sets the description's text size, which is larger for "md" than for the other two.
   */
  size?: "md" | "label" | "sm";
  /** Truncates the description after one line. */
  oneLine?: boolean;
  divider?: boolean;
  className?: string;
}

/**
 * "md" and "sm" reuse the title styles of `Section`, so a change there also shows up here.
 */
const TITLE_SIZE = {
  md: SECTION_TITLE.md,
  label: `sleek:text-meta sleek:uppercase sleek:tracking-[0.05em] sleek:text-ink-3 font-semibold aura:text-label`,
  sm: `${GROUP_TITLE} aura:text-label`,
};

export const SectionHeader = ({
  title,
  description,
  actions,
  count,
  id,
  as: Heading = "h3",
  size = "md",
  oneLine = false,
  divider = false,
  className,
}: SectionHeaderProps) => (
  <div
    data-slot="section-header"
    className={mergeClasses(
      "flex flex-wrap items-center justify-between gap-x-4 gap-y-2",
      divider && "border-rule border-b pb-2",
      className,
    )}
  >
    <div className="min-w-0 flex-1 basis-60">
      {isPresent(title) && (
        <Heading id={id} className={TITLE_SIZE[size]}>
          {title}
          {isPresent(count) && count !== "" && (
            <span data-slot="section-count" className="ml-2 font-medium text-ink-3">
              {typeof count === "number" ? formatInteger(count) : count}
            </span>
          )}
        </Heading>
      )}
      {isPresent(description) && (
        <p
          className={mergeClasses(
            "max-w-[80ch] text-ink-2",
            size === "md" ? "text-copy" : "text-label",
            oneLine && "truncate",
          )}
        >
          {description}
        </p>
      )}
    </div>
    {isPresent(actions) && (
      <div className="ml-auto flex flex-wrap items-center justify-end gap-2">{actions}</div>
    )}
  </div>
);

/**
 * The props come after `divider`, so a caller can still turn the line off with `divider={false}`.
 */
export const SubsectionHeader = (props: SectionHeaderProps) => <SectionHeader divider {...props} />;

interface SectionPanelProps {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  count?: ReactNode;
  /**
   * The heading's id is derived from this. Without it, the section isn't labelled by its title.
   */
  id?: string;
  card?: boolean;
  plain?: boolean;
  /**
   * Takes precedence over `card` and `plain`. Passing "plain" here also cuts the description to
   * one line, which the `plain` prop doesn't do.
   */
  variant?: "panel" | "plain" | "frame";
  /** "label" makes the heading small and uppercase in the sleek layout. */
  heading?: "title" | "label";
  className?: string;
  children?: ReactNode;
}

/**
 * In the second set, both headings map to "md", so "label" makes no difference there.
 */
const HEADING_SIZE = byLayout<Record<"title" | "label", "md" | "label">>(
  { title: "md", label: "label" },
  { title: "md", label: "md" },
);

/** A section with a title. It can be plain, be a card, or have a card around its content. */
export function SectionPanel({
  title,
  description,
  actions,
  count,
  id,
  card,
  plain = false,
  variant,
  heading = "title",
  className,
  children,
}: SectionPanelProps) {
  // With no `variant`, `card` alone gives "panel", while `card` together with `plain` gives
  // "plain".
  const shownVariant = variant ?? (card && !plain ? "panel" : "plain");
  // The styles draw a line between sections that are marked as plain. Sections with `plain` or `card={false}` aren't
  // marked, so they get no line.
  const isMarked = variant !== undefined || (!plain && card !== false);
  // With no props set, the section is shown as plain and marked "plain", so it gets a line if it
  // directly follows another marked plain section. With `plain`, it looks the same but has no
  // mark.
  const markedVariant = isMarked ? shownVariant : undefined;
  const headingId = id && `${id}-heading`;
  // The "frame" variant puts this in an extra div, so switching to or from "frame" remounts the
  // children and loses their state.
  const body = <RetryErrorBoundary contentName={getContentName(title)}>{children}</RetryErrorBoundary>;
  return (
    <section
      id={id}
      data-section-variant={markedVariant}
      aria-labelledby={isPresent(title) ? headingId : undefined}
      className={mergeClasses(
        "grid min-w-0 gap-3 aura:gap-4",
        shownVariant === "panel" &&
          "rounded-panel bg-panel p-5 shadow-card inset-ring inset-ring-edge lg:p-6",
        markedVariant === "plain" &&
          "[[data-section-variant=plain]+&]:border-rule [[data-section-variant=plain]+&]:border-t [[data-section-variant=plain]+&]:pt-6 aura:[[data-section-variant=plain]+&]:pt-4",
        className,
      )}
    >
      {(isPresent(title) || isPresent(actions)) && (
        <SectionHeader
          as="h2"
          id={headingId}
          title={title}
          description={description}
          actions={actions}
          count={count}
          size={HEADING_SIZE[heading]}
          oneLine={variant === "plain"}
        />
      )}
      {shownVariant === "frame" ? (
        <div className="rounded-card bg-panel p-4 inset-ring inset-ring-edge">{body}</div>
      ) : (
        body
      )}
    </section>
  );
}

interface LabeledSeparatorProps {
  label?: ReactNode;
  strong?: boolean;
  className?: string;
}

/**
 * ARIA treats a separator's children as presentational, so a text label is repeated in
 * `aria-label`. Other content can't be turned into a name this way, and gets none.
 */
export const LabeledSeparator = ({ label, strong = false, className }: LabeledSeparatorProps) => {
  const lineColor = strong ? "bg-line-2" : "bg-rule";
  if (!isPresent(label)) {
    return <div role="separator" className={mergeClasses("h-px w-full", lineColor, className)} />;
  }
  return (
    <div
      role="separator"
      aria-label={typeof label === "string" ? label : undefined}
      className={mergeClasses("flex items-center gap-3", LABEL_STYLE, className)}
    >
      <span className={`h-px flex-1 ${lineColor}`} />
      {label}
      <span className={`h-px flex-1 ${lineColor}`} />
    </div>
  );
};
