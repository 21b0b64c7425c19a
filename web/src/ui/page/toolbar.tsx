/*
 * Draws a bar of controls, its groups, dividers and buttons. State is passed to the styles through
 * data and ARIA attributes, and `false` becomes `undefined` so that the attribute is missing,
 * because a selector such as `data-active:` matches even the value "false". The caller's
 * `className` is merged last, and in the bar and its groups the other attributes are spread last,
 * so they replace the defaults. A button's attributes go through `useDisabled` first.
 */
import { useDisabled } from "../controls/use-disabled.ts";
import "./toolbar.css";
import { Slot } from "radix-ui";
import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { trackBarHeight } from "./bar-height.ts";

interface ToolbarProps extends ComponentProps<"div"> {
  /**
   * Becomes the `aria-label`, so it names the bar for screen readers but isn't visible.
   */
  label: string;
  /**
   * `inline` leaves out the background, padding, shadow and blur, for a bar that needs no surface
   * of its own.
   */
  variant?: "floating" | "inline";
  /** Keeps the bar below the app's top bar while the page scrolls. */
  sticky?: boolean;
}

/** A bar of controls above a list. Each control is a tab stop. */
export const Toolbar = ({
  label,
  variant = "floating",
  sticky = false,
  className,
  ...attributes
}: ToolbarProps) => (
  <div
    ref={sticky ? trackBarHeight : undefined}
    role="toolbar"
    aria-label={label}
    data-slot="toolbar"
    data-variant={variant}
    data-sticky={sticky || undefined}
    className={mergeClasses(
      "flex min-w-0 flex-wrap items-center gap-1",
      variant === "floating" &&
        "rounded-[14px] bg-raised p-[5px] shadow-card inset-ring inset-ring-edge supports-backdrop-filter:bg-raised/85 supports-backdrop-filter:backdrop-blur-md",
      // Hides content that scrolls through the gap between the app's top bar and this toolbar.
      sticky &&
        "sticky top-[calc(var(--app-header-h,56px)+8px)] z-20 before:absolute before:inset-x-0 before:bottom-full before:h-2 before:bg-page",
      className,
    )}
    {...attributes}
  />
);

interface ToolbarGroupProps extends ComponentProps<"div"> {
  label: string;
  /**
   * The group starts at 12rem and takes the free space in its row. On small screens it starts at
   * the full width, so it gets a row to itself.
   */
  grow?: boolean;
}

export const ToolbarGroup = ({ label, grow = false, className, ...attributes }: ToolbarGroupProps) => (
  <div
    role="group"
    aria-label={label}
    data-slot="toolbar-group"
    data-grow={grow || undefined}
    className={mergeClasses(
      "flex min-w-0 flex-wrap items-center gap-0.5",
      grow && "flex-[1_1_12rem] max-sm:basis-full",
      className,
    )}
    {...attributes}
  />
);

export const ToolbarSeparator = () => (
  <div
    role="separator"
    aria-orientation="vertical"
    data-slot="toolbar-separator"
    className="mx-1.5 h-5 w-px shrink-0 bg-line"
  />
);

/**
 * Takes the free space in the row, which pushes the controls after it to the end.
 */
export const ToolbarSpacer = () => <div aria-hidden="true" data-slot="toolbar-spacer" className="flex-1" />;

interface ToolbarButtonProps extends ComponentProps<"button"> {
  /**
   * Changes only the look. A toggle also needs `aria-pressed` from the caller to tell screen
   * readers its state.
   */
  active?: boolean;
  /** Shown after the text. An empty string shows nothing. */
  count?: ReactNode;
  /**
   * Makes the button a square without side padding. It adds no name, so the caller has to pass
   * one, such as an `aria-label`.
   */
  iconOnly?: boolean;
  variant?: "quiet" | "primary";
  /**
   * Puts the button's attributes and styles on the single child element, such as a link, instead
   * of drawing a `button`.
   */
  asChild?: boolean;
}

/**
 * A button can be selected in four ways: by `active`, as a pressed toggle, or as the trigger of
 * something open, which is marked by `aria-expanded` or by the `data-state` that Radix triggers
 * set. Only quiet buttons use these styles.
 */
const SELECTED_STYLE =
  "data-active:bg-row-on data-active:text-accent-text aria-pressed:bg-row-on aria-pressed:text-accent-text aria-expanded:bg-row-on aria-expanded:text-accent-text data-[state=open]:bg-row-on data-[state=open]:text-accent-text";

/** The count is faint, except in a selected button, where a faint color wouldn't be readable. */
const QUIET_COUNT_STYLE =
  "text-ink-3 in-data-active:text-inherit in-aria-pressed:text-inherit in-aria-expanded:text-inherit";

export const ToolbarButton = ({
  active,
  count,
  iconOnly,
  variant = "quiet",
  asChild = false,
  type = "button",
  className,
  children,
  ...attributes
}: ToolbarButtonProps) => {
  const Element = asChild ? Slot.Root : "button";
  // The number 0 counts as a value and is shown. With `asChild` the count is left out, because the
  // slot needs a single child element. When there is a count, a space separates it from the text,
  // so that the button's name reads "Restock 12" and not "Restock12".
  const hasCount = count !== undefined && count !== null && count !== "" && !asChild;
  const isPrimary = variant === "primary";
  return (
    <Element
      type={type}
      data-slot="toolbar-button"
      data-active={active || undefined}
      data-icon-only={iconOnly || undefined}
      data-variant={variant}
      className={mergeClasses(
        "inline-flex h-8 shrink-0 items-center justify-center gap-1.5 whitespace-nowrap rounded-pill px-3 font-medium text-control transition-colors disabled:cursor-not-allowed disabled:opacity-50 [&_svg]:size-[15px] [&_svg]:shrink-0",
        isPrimary
          ? "bg-accent text-on-accent enabled:hover:bg-accent-hover"
          : `text-ink-2 enabled:hover:bg-hover enabled:hover:text-ink ${SELECTED_STYLE}`,
        iconOnly && "w-8 px-0",
        className,
      )}
      {...useDisabled(attributes)}
    >
      {hasCount ? (
        <>
          {children}{" "}
          <span className={mergeClasses("font-normal", !isPrimary && QUIET_COUNT_STYLE)}>{count}</span>
        </>
      ) : (
        children
      )}
    </Element>
  );
};
