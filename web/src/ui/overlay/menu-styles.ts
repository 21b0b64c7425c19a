/*
 * Holds the class names for the panel, items, check mark space and labels of menus, so that they
 * look the same wherever they are used.
 */
import { POP_IN } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";

/** The styles that all menus share. */
export const MENU_PANEL = mergeClasses(
  "z-50 min-w-48 overflow-y-auto overflow-x-hidden rounded-menu bg-raised p-1 text-control text-ink shadow-pop inset-ring inset-ring-float-edge outline-none aura:p-1.5 aura:text-body",
  POP_IN,
);

/**
 * The states come from data attributes that the item's component must set, such as `data-variant`
 * and `data-highlighted`. Icons get `size-4` unless they have a `size-` class of their own.
 */
export const MENU_ITEM = [
  "relative flex min-h-7 cursor-default select-none items-center gap-2 rounded-[calc(var(--round-menu)-4px)] px-2 py-1 outline-none aura:min-h-8 aura:px-2.5",
  "focus:bg-hover data-[highlighted]:bg-hover data-[state=open]:bg-hover data-[disabled]:pointer-events-none data-[disabled]:opacity-45",
  "data-[variant=destructive]:text-negative data-[variant=destructive]:focus:bg-negative-soft",
  "[&_svg:not([class*=size-])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0 not-data-[variant=destructive]:[&>svg]:text-ink-3",
].join(" ");

/** Leaves room at the end of an item for its check mark. */
export const CHECK_MARK_PADDING = "pr-8 aura:pr-8";

export const MENU_LABEL = "truncate px-2 py-1.5 font-medium text-ink-3 text-label aura:px-2.5";
