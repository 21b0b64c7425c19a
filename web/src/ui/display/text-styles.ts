/** The small uppercase label above numbers, columns and sections. */
export const LABEL_STYLE = "text-meta font-semibold uppercase tracking-[0.05em] text-ink-3";

/** The heading of a group of fields in a long form. */
export const GROUP_TITLE = "font-semibold text-ink text-subhead";

/** A prominent number. */
export const FIGURE_STYLE =
  "font-title font-semibold lining-nums tracking-[-0.015em] text-ink aura:tracking-normal";

/** The opening animation of popovers, menus and dialogs. */
export const POP_IN =
  "transition-[opacity,scale] duration-150 ease-out starting:scale-[0.98] starting:opacity-0";

/**
 * A row of choices, with the selected one marked by `data-state`. Faint text wouldn't be readable on the selected
 * choice, so it gets the main text color there.
 */
export const SEGMENT_GROUP = "inline-flex w-fit items-center gap-0.5 rounded-ctl bg-well p-0.5";
export const SEGMENT =
  "inline-flex h-7 items-center justify-center gap-1.5 whitespace-nowrap rounded-[calc(var(--round-ctl)-2px)] px-2.5 font-medium text-control text-ink-2 transition-colors hover:text-ink data-[state=active]:bg-tab-on data-[state=active]:text-ink data-[state=active]:shadow-control data-[state=active]:[--ink-3:var(--ink)] aura:px-3 @max-5xl/main:sleek:px-1.5 @max-5xl/main:aura:px-2";

/** A link inside a sentence. */
export const TEXT_LINK =
  "text-accent-text underline decoration-current/40 underline-offset-3 hover:decoration-current";

export const STAT_SIZES = {
  lg: `${FIGURE_STYLE} text-hero`,
  md: `${FIGURE_STYLE} text-stat`,
  sm: `${FIGURE_STYLE} text-section`,
};

/** A tab of a page, or a link between the pages of an area. `data-state` marks the open one. */
export const PAGE_TAB = [
  "flex shrink-0 items-center gap-1.5 whitespace-nowrap font-medium text-ink-2 -outline-offset-2 transition-[color,background-color,box-shadow,scale] hover:text-ink data-[state=active]:text-ink",
  "sleek:h-8 sleek:rounded-pill sleek:px-3 sleek:text-control sleek:hover:bg-hover sleek:data-[state=active]:bg-tab-on sleek:data-[state=active]:shadow-control sleek:motion-safe:enabled:active:scale-97",
  "aura:h-10 aura:px-0.5 aura:text-body aura:focus-visible:rounded-ctl aura:hover:shadow-[inset_0_-2px_0_var(--line-2)] aura:data-[state=active]:shadow-[inset_0_-2px_0_var(--accent)]",
].join(" ");
