/*
 * Builds a page where the user picks a list in a side column and sees it in the main area. The
 * layout places the two areas, the `nav` holds the entries, and each entry is a button that
 * reports a click through `onChoose`. No selection is stored here: the parent sets `isCurrent` on
 * the entry that it considers chosen. The breakpoints follow the width of the container named
 * `main`, not the window, so an ancestor must define that container.
 */
import type { ReactNode } from "react";
import { formatInteger } from "#shared/format.ts";
import { LABEL_STYLE } from "../display/text-styles.ts";
import { enableRowNavigation } from "../keyboard/row-navigation.ts";
import { mergeClasses } from "../merge-classes.ts";
import { StickyColumn } from "./sticky-column.tsx";

interface ListSidebarLayoutProps {
  /**
   * On a narrow page the heading is hidden visually but stays available to screen readers.
   */
  heading: string;
  sidebar: ReactNode;
  children: ReactNode;
}

/** A column for choosing one of the user's lists. The chosen list is beside it, or below it on a narrow page. */
export const ListSidebarLayout = ({ heading, sidebar, children }: ListSidebarLayoutProps) => (
  <div className="grid grid-cols-1 items-start gap-3 @5xl/main:gap-5 @5xl/main:grid-cols-[15rem_minmax(0,1fr)]">
    <StickyColumn className="flex flex-wrap items-center gap-2 *:min-w-0 @max-5xl/main:static @max-5xl/main:gap-x-4 @5xl/main:*:w-full">
      <h2 className={`px-2.5 pt-1 @max-5xl/main:sr-only ${LABEL_STYLE}`}>{heading}</h2>
      {sidebar}
    </StickyColumn>
    <div className="grid grid-cols-1 gap-4">{children}</div>
  </div>
);

interface ListSidebarProps {
  label: string;
  /** Gives the entries their own scroll area, for pages with hundreds of lists. */
  hasScrollArea?: boolean;
  children: ReactNode;
}

/**
 * `hasScrollArea` also turns on row navigation. The entries must then be direct child buttons,
 * because the rule that skips rendering offscreen ones matches only those; they reserve an
 * estimated height of 2.75rem until drawn. The area's maximum height is the window minus the app's
 * header and 5rem, so it needs `--app-header-h`. On a narrow page the entries form a single row
 * that scrolls sideways.
 */
export const ListSidebar = ({ label, hasScrollArea, children }: ListSidebarProps) => (
  <nav
    ref={hasScrollArea ? enableRowNavigation : undefined}
    aria-label={label}
    className={mergeClasses(
      "flex flex-wrap items-center gap-1 @5xl/main:gap-px @5xl/main:*:w-full",
      hasScrollArea &&
        "[&>button]:[contain-intrinsic-size:12rem_2.75rem] [&>button]:[content-visibility:auto] -m-1 max-h-[calc(100dvh-var(--app-header-h)-5rem)] overflow-auto p-1 [scrollbar-width:thin] *:shrink-0 @max-5xl/main:flex-nowrap @max-5xl/main:*:max-w-64",
    )}
  >
    {children}
  </nav>
);

interface ListSidebarEntryProps {
  name: string;
  icon?: ReactNode;
  /** A second line. */
  detail?: ReactNode;
  /** Numbers are formatted. Text is shown unchanged. */
  count?: number | string | null;
  isCurrent: boolean;
  onChoose: () => void;
}

/**
 * `aria-current` is left out rather than set to false, because the `aria-[current]` styles match
 * whenever the attribute exists, whatever its value. The tooltip repeats the name since a long one
 * is cut off. A string count is shown as it is, anything else goes through `formatInteger`, and
 * the element is hidden if nothing comes out.
 */
export const ListSidebarEntry = ({
  name,
  icon,
  detail,
  count,
  isCurrent,
  onChoose,
}: ListSidebarEntryProps) => (
  <button
    type="button"
    aria-current={isCurrent || undefined}
    title={name}
    onClick={onChoose}
    className="flex min-h-8 max-w-full py-1 items-center gap-2 rounded-ctl px-2.5 text-left text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-[current]:bg-tab-on aria-[current]:font-medium aria-[current]:text-ink aria-[current]:shadow-control [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-ink-3"
  >
    {icon}
    <span className="min-w-0 flex-1 truncate">
      {name}
      {detail && <span className="block truncate font-normal text-ink-2 text-meta"> {detail}</span>}
    </span>{" "}
    <span className="font-normal text-ink-3 text-label tabular-nums empty:hidden">
      {typeof count === "string" ? count : formatInteger(count)}
    </span>
  </button>
);
