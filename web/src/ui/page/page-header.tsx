/*
 * Draws the top of a page: a row with the title on one side and the actions on the other, then
 * metrics, summary, steps and tabs below it. The variant decides how the title and description
 * look and whether media and facts appear. Before rendering, the component works out the data
 * source, the title size and what the "About" button opens. The description's measured state feeds
 * that last choice: a text that is cut to one line can still be read in full in the popover.
 */
import { ChevronLeft } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "../controls/link.tsx";
import { createStyledComponent } from "../create-styled-component.tsx";
import { useTextClamp } from "../hooks/use-text-clamp.ts";
import { mergeClasses } from "../merge-classes.ts";
import { Popover, PopoverContent, PopoverTrigger } from "../overlay/popover.tsx";
import { PlaneMark, type PlaneSource, usePagePlane } from "../product/data-plane.tsx";

interface PageHeaderProps {
  title: ReactNode;
  /**
   * "workspace" and "settings" are treated alike here and cut the description to one line. "hero"
   * lets it wrap and keeps the large title. "entity" uses the small title, cut to two lines, and
   * is the only one that shows `media` and `facts`.
   */
  variant?: "workspace" | "settings" | "entity" | "hero";
  /**
   * Left out when `metrics` is set, except in the "entity" variant.
   */
  description?: ReactNode;
  /** The explanation that the "About" button shows. */
  about?: ReactNode;
  /** The source of the page's data. The default comes from `PagePlaneContext`. Pass null to show no source. */
  plane?: PlaneSource | null;
  /**
   * An object with `href` becomes a `BackLink`. Any other node is placed above the title as it is.
   */
  back?: { href: string; label: ReactNode } | ReactNode;
  status?: ReactNode;
  /** An image, for the "entity" variant. */
  media?: ReactNode;
  /** A second line of facts, for the "entity" variant. */
  facts?: ReactNode;
  /**
   * The actions appear in the order `secondaryActions`, `actions`, `primaryAction`.
   */
  secondaryActions?: ReactNode;
  actions?: ReactNode;
  primaryAction?: ReactNode;
  metrics?: ReactNode;
  summary?: ReactNode;
  steps?: ReactNode;
  /**
   * With tabs, the header has a smaller margin below it.
   */
  tabs?: ReactNode;
  className?: string;
}

/**
 * A title of 42 characters still gets the large size, and one of 43 gets the small size.
 */
const LONG_TITLE_LENGTH = 42;
/** The description uses the full width, because it's below the actions. */
const FULL_WIDTH = "-mr-[100cqw] w-[100cqw]";

/** The header of every page, with its title, data source, actions, metrics and tabs. */
export function PageHeader({
  title,
  variant = "workspace",
  description,
  about,
  plane,
  back,
  status,
  media,
  facts,
  secondaryActions,
  actions,
  primaryAction,
  metrics,
  summary,
  steps,
  tabs,
  className,
}: PageHeaderProps) {
  const pagePlane = usePagePlane();
  // Compares with undefined instead of using `??`, because null means "show no source" and must
  // not fall back to the context.
  const shownPlane = plane === undefined ? pagePlane : plane;
  const isEntity = variant === "entity";
  const hasOneLineDescription = variant === "workspace" || variant === "settings";
  // Measures the paragraph that gets `descriptionRef`. The "entity" variant renders its
  // description in a `SmallRow` without this ref.
  const { ref: descriptionRef, clamped } = useTextClamp<HTMLParagraphElement>(description);
  // An explicit `about` wins. Otherwise the button appears only if a one-line description is
  // really cut off, and then shows all of it.
  const aboutContent = about ?? (hasOneLineDescription && clamped ? description : undefined);
  // Only a string has a length to check, so a title made of elements keeps the large size unless
  // the variant is "entity".
  const isSmall =
    isEntity || (variant !== "hero" && typeof title === "string" && title.length > LONG_TITLE_LENGTH);
  // With a back link, the facts are below the actions, so they can use the full width.
  const factsWidth = back
    ? mergeClasses(FULL_WIDTH, media ? "w-[calc(100cqw-4.375rem)]" : undefined)
    : undefined;

  return (
    <header
      data-slot="page-header"
      data-variant={variant}
      className={mergeClasses(
        "grid min-w-0 gap-3 aura:gap-4",
        tabs ? "mb-3" : "mb-page",
        variant === "hero" && "min-h-16",
        className,
      )}
    >
      <div className="@container flex flex-wrap items-start justify-between gap-x-6 gap-y-3">
        <div
          className={mergeClasses(
            "flex min-w-0 grow items-start gap-3.5",
            isEntity && (media ? "basis-[calc(32ch+4.5rem)]" : "basis-[32ch]"),
          )}
        >
          {isEntity && media && (
            <div className="grid size-14 shrink-0 place-items-center overflow-hidden rounded-card bg-well">
              {media}
            </div>
          )}
          <div className="grid min-w-0 flex-1 gap-1">
            {isBackLink(back) ? <BackLink href={back.href}>{back.label}</BackLink> : back}
            <div
              className={mergeClasses(
                "flex min-w-0 flex-wrap content-center items-center gap-x-3 gap-y-1",
                !isEntity && "min-h-ctl",
              )}
            >
              <div className="flex min-w-0 items-baseline gap-x-2.5">
                <h1
                  className={mergeClasses(
                    "min-w-0 font-semibold text-ink text-page tracking-tight",
                    isSmall && "text-title aura:text-headline",
                    isEntity && "line-clamp-2",
                  )}
                >
                  {title}
                </h1>
                {shownPlane && <PlaneMark plane={shownPlane} label />}
                {aboutContent && <PageAboutButton>{aboutContent}</PageAboutButton>}
              </div>
              {status}
            </div>
            {isEntity ? (
              <>
                {description && <SmallRow className={factsWidth}>{description}</SmallRow>}
                {facts && <SmallRow className={factsWidth}>{facts}</SmallRow>}
              </>
            ) : (
              description &&
              !metrics && (
                <p
                  ref={descriptionRef}
                  title={hasOneLineDescription && typeof description === "string" ? description : undefined}
                  className={mergeClasses(
                    FULL_WIDTH,
                    "text-copy text-ink-2",
                    hasOneLineDescription ? "line-clamp-1" : "max-w-[90ch]",
                  )}
                >
                  {description}
                </p>
              )
            )}
          </div>
        </div>
        {(actions || primaryAction || secondaryActions) && (
          <div
            data-slot="page-actions"
            className="flex flex-wrap items-center gap-2 ends-in-text:-mr-3 aura:ends-in-text:-mr-3.5"
          >
            {secondaryActions && (
              <div data-slot="page-actions-secondary" className="flex flex-wrap items-center gap-2">
                {secondaryActions}
              </div>
            )}
            {actions}
            {primaryAction && <div data-slot="page-action-primary">{primaryAction}</div>}
          </div>
        )}
      </div>
      {metrics}
      {summary && <div data-slot="page-summary">{summary}</div>}
      {steps}
      {tabs}
    </header>
  );
}

/** The link from a record's page back to its list. */
export const BackLink = ({ href, children }: { href: string; children: ReactNode }) => (
  <Link
    href={href}
    className="-ml-1 flex w-fit items-center gap-0.5 rounded-tag pr-1 text-ink-3 text-label transition-colors hover:text-ink"
  >
    <ChevronLeft aria-hidden="true" className="size-4" />
    {children}
  </Link>
);

/**
 * The null check must come before `in`, because `typeof null` is also "object" and `in` throws on
 * null. A React element passes the first two checks but keeps its `href` inside `props`, so it's
 * correctly treated as a plain node.
 */
const isBackLink = (back: PageHeaderProps["back"]): back is { href: string; label: ReactNode } =>
  typeof back === "object" && back !== null && "href" in back;

/**
 * Holds both the description and the facts of an "entity" header, each in its own wrapping row.
 */
const SmallRow = createStyledComponent(
  "div",
  "page-facts",
  "flex flex-wrap items-center gap-x-3 gap-y-1 text-ink-2 text-label",
);

/**
 * The negative margins keep the button from stretching the title's line: it's 1.5rem high but
 * takes up only 1rem. The visible text is short, so `aria-label` gives the full name to both the
 * button and the popover.
 */
export const PageAboutButton = ({ children }: { children: ReactNode }) => (
  <Popover>
    <PopoverTrigger
      type="button"
      aria-label="About this page"
      data-slot="page-about"
      className="-my-1 inline-flex h-6 shrink-0 items-center rounded-tag px-1 text-ink-3 text-label underline decoration-dotted underline-offset-4 transition-colors hover:text-ink aria-expanded:text-ink"
    >
      About
    </PopoverTrigger>
    <PopoverContent
      aria-label="About this page"
      align="start"
      className="w-[min(360px,calc(100vw-2rem))] text-ink-2"
    >
      {children}
    </PopoverContent>
  </Popover>
);
