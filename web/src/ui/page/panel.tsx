import {
  type ComponentProps,
  createContext,
  type ElementType,
  type ReactNode,
  useContext,
  useId,
} from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { LABEL_STYLE } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { getContentName, RetryErrorBoundary } from "../status/retry-error-boundary.tsx";
import { CARD_STYLE } from "./surface.tsx";

const PanelTitleIdContext = createContext<string | undefined>(undefined);

interface PanelProps extends Omit<ComponentProps<"section">, "title"> {
  as?: ElementType;
  /** Without a title, the children are placed directly in the panel, without a header, body or padding. */
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  headingAs?: ElementType;
  titleId?: string;
  /** Removes the body's padding, for content such as a table. */
  flush?: boolean;
  footer?: ReactNode;
  bodyClassName?: string;
}

/** A card on a page, with a title, actions, a body and a footer. Use `Section` for a block without a background. */
export function Panel({
  as: Element = "section",
  title,
  description,
  actions,
  headingAs,
  titleId,
  flush,
  footer,
  bodyClassName,
  className,
  children,
  ...attributes
}: PanelProps) {
  const generatedId = `${useId()}-title`;
  const id = titleId ?? generatedId;
  const hasTitle = title !== undefined && title !== null;
  const hasLabel = attributes["aria-label"] || attributes["aria-labelledby"];
  return (
    <PanelTitleIdContext value={hasTitle ? id : undefined}>
      <Element
        data-slot="panel"
        aria-labelledby={hasTitle && !hasLabel ? id : undefined}
        className={mergeClasses("flex min-w-0 flex-col", CARD_STYLE, className)}
        {...attributes}
      >
        {hasTitle ? (
          <>
            <PanelHeader title={title} description={description} actions={actions} as={headingAs} />
            <PanelBody flush={flush} className={bodyClassName}>
              <RetryErrorBoundary contentName={getContentName(title)}>{children}</RetryErrorBoundary>
            </PanelBody>
            {footer && <PanelFooter>{footer}</PanelFooter>}
          </>
        ) : (
          <RetryErrorBoundary>{children}</RetryErrorBoundary>
        )}
      </Element>
    </PanelTitleIdContext>
  );
}

interface PanelHeaderProps {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  as?: ElementType;
  id?: string;
  className?: string;
  children?: ReactNode;
}

/** The header of a panel. You only need it for panels without a `title`. */
export function PanelHeader({
  title,
  description,
  actions,
  as: Heading = "h2",
  id,
  className,
  children,
}: PanelHeaderProps) {
  const panelTitleId = useContext(PanelTitleIdContext);
  return (
    <div data-slot="panel-header" className={mergeClasses("px-panel pt-3 aura:pt-4", className)}>
      <div className="flex min-h-7 flex-wrap items-center justify-between gap-x-4 gap-y-2">
        {/* The title wraps first. The actions only wrap if the title would get narrower than half the width. */}
        <div className="min-w-0 max-w-max flex-[1_1_50%]">
          {title !== undefined && title !== null && (
            <Heading id={id ?? panelTitleId} className="wrap-anywhere font-semibold text-section text-ink">
              {title}
            </Heading>
          )}
          {description && <p className="text-label text-ink-3">{description}</p>}
        </div>
        {actions && (
          <div className="ml-auto flex flex-wrap items-center justify-end gap-2 [&>[data-variant=ghost]:last-child]:-mr-2.5">
            {actions}
          </div>
        )}
      </div>
      {children}
    </div>
  );
}

interface PanelBodyProps extends ComponentProps<"div"> {
  flush?: boolean;
}

/** The body of a panel. You only need it for panels without a `title`. */
export const PanelBody = ({ flush = false, className, ...attributes }: PanelBodyProps) => (
  <div
    data-slot="panel-body"
    data-flush={flush ? "" : undefined}
    className={mergeClasses(
      "min-w-0 flex-1",
      flush
        ? "[[data-slot=panel-header]+&]:pt-3"
        : "p-panel [[data-slot=panel-header]+&]:pt-3 aura:[[data-slot=panel-header]+&]:pt-3.5",
      className,
    )}
    {...attributes}
  />
);

export const PanelFooter = createStyledComponent(
  "div",
  "panel-footer",
  "mt-auto border-rule border-t px-panel py-2.5 text-label text-ink-3",
);

interface PanelSubheadProps {
  as?: ElementType;
  actions?: ReactNode;
  className?: string;
  children?: ReactNode;
}

/** A small heading inside a panel. */
export const PanelSubhead = ({ as: Heading = "h3", actions, className, children }: PanelSubheadProps) => (
  <div
    data-slot="panel-subhead"
    className={mergeClasses("flex min-h-8 items-center justify-between gap-4", className)}
  >
    <Heading className={`min-w-0 truncate ${LABEL_STYLE}`}>{children}</Heading>
    {actions && <div className="flex shrink-0 items-center gap-2">{actions}</div>}
  </div>
);

interface PanelGridProps extends ComponentProps<"div"> {
  cols?: 1 | 2 | 3;
  /** "rows" also aligns the headers, bodies and footers of neighboring panels. */
  align?: "stretch" | "start" | "rows";
}

const GRID_COLUMNS = { 1: "", 2: "@3xl:grid-cols-2", 3: "@3xl:grid-cols-2 @6xl:grid-cols-3" };

/** Each panel spans three shared grid rows: header, body and footer. Without a footer, the body spans two. */
const SHARED_ROWS = [
  "[&>[data-slot=panel]:has(>[data-slot=panel-header]:first-child):not(:has(>:nth-child(4)))]:row-span-3",
  "[&>[data-slot=panel]:has(>[data-slot=panel-header]:first-child):not(:has(>:nth-child(4)))]:grid",
  "[&>[data-slot=panel]:has(>[data-slot=panel-header]:first-child):not(:has(>:nth-child(4)))]:grid-rows-subgrid",
  "[&>[data-slot=panel]:has(>[data-slot=panel-header]:first-child):not(:has(>:nth-child(4)))]:gap-0",
  "[&>[data-slot=panel]>[data-slot=panel-body]:nth-child(2):last-child]:row-span-2",
].join(" ");

/** Arranges panels in up to three columns. */
export const PanelGrid = ({ cols = 1, align = "stretch", className, ...attributes }: PanelGridProps) => (
  <div className="@container min-w-0">
    <div
      data-slot="panel-grid"
      data-align={align}
      className={mergeClasses(
        "grid gap-4 *:min-w-0",
        GRID_COLUMNS[cols],
        align === "start" ? "items-start" : "items-stretch",
        align === "rows" && SHARED_ROWS,
        className,
      )}
      {...attributes}
    />
  </div>
);
