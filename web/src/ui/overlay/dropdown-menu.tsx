/*
 * Wraps Radix's dropdown menu parts with the shared menu styles and `data-slot` names.
 * `DropdownMenu` holds the open state, and the menu and its submenus are rendered through portals,
 * outside the trigger's part of the page. When a menu closes, `keepMovedFocus` decides whether
 * Radix may return the focus to the trigger.
 */
import { Check, ChevronRight, Dot } from "lucide-react";
import { DropdownMenu as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { hasFocusMovedOn } from "../keyboard/focus.ts";
import { mergeClasses } from "../merge-classes.ts";
import { CHECK_MARK_PADDING, MENU_ITEM, MENU_LABEL, MENU_PANEL } from "./menu-styles.ts";

/**
 * Radix sets both variables on the content element: the height available up to the window's edge,
 * and the point from which the menu grows. With `overflow-y-auto` from `MENU_PANEL`, a menu that
 * is too long scrolls instead of leaving the window.
 */
const FIT_WINDOW =
  "max-h-(--radix-dropdown-menu-content-available-height) origin-(--radix-dropdown-menu-content-transform-origin)";

export const DropdownMenu = Primitive.Root;
export const DropdownMenuRadioGroup = Primitive.RadioGroup;
export const DropdownMenuSub = Primitive.Sub;

export const DropdownMenuTrigger = createStyledComponent(Primitive.Trigger, "dropdown-menu-trigger");

/**
 * Runs when the menu closes, before Radix focuses the trigger. Radix labels the menu with its
 * trigger's id, so `aria-labelledby` leads from the event's target back to the trigger. Preventing
 * the default leaves the focus where it has moved to.
 */
function keepMovedFocus(event: Event): void {
  const menu = event.target as Element;
  const triggerId = menu.getAttribute("aria-labelledby") ?? "";
  if (hasFocusMovedOn(document.getElementById(triggerId))) event.preventDefault();
}

/**
 * The caller's attributes come last, so an `onCloseAutoFocus` passed here replaces
 * `keepMovedFocus` instead of running next to it.
 */
export const DropdownMenuContent = ({
  sideOffset = 4,
  align = "start",
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      data-slot="dropdown-menu-content"
      sideOffset={sideOffset}
      align={align}
      collisionPadding={8}
      onCloseAutoFocus={keepMovedFocus}
      className={mergeClasses(MENU_PANEL, FIT_WINDOW, className)}
      {...attributes}
    />
  </Primitive.Portal>
);

interface ItemProps extends ComponentProps<typeof Primitive.Item> {
  variant?: "default" | "destructive";
}

/**
 * The variant has no classes of its own here. It takes effect through the
 * `data-[variant=destructive]` rules in `MENU_ITEM`.
 */
export const DropdownMenuItem = ({ variant = "default", className, ...attributes }: ItemProps) => (
  <Primitive.Item
    data-slot="dropdown-menu-item"
    data-variant={variant}
    className={mergeClasses(MENU_ITEM, className)}
    {...attributes}
  />
);

/**
 * The indicator is only rendered while the item is checked. It is positioned absolutely over the
 * reserved padding, so the text doesn't move when the check mark appears.
 */
export const DropdownMenuCheckboxItem = ({
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.CheckboxItem>) => (
  <Primitive.CheckboxItem
    data-slot="dropdown-menu-checkbox-item"
    className={mergeClasses(MENU_ITEM, CHECK_MARK_PADDING, className)}
    {...attributes}
  >
    {children}
    <Primitive.ItemIndicator className="absolute right-2">
      <Check className="size-3.5" aria-hidden="true" />
    </Primitive.ItemIndicator>
  </Primitive.CheckboxItem>
);

/**
 * The dot's icon is 24px wide and 4px from the edge, so its centre is at 16px. That nearly lines
 * up with the 14px check mark at 8px, whose centre is at 15px.
 */
export const DropdownMenuRadioItem = ({
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.RadioItem>) => (
  <Primitive.RadioItem
    data-slot="dropdown-menu-radio-item"
    className={mergeClasses(MENU_ITEM, CHECK_MARK_PADDING, className)}
    {...attributes}
  >
    {children}
    <Primitive.ItemIndicator className="absolute right-1">
      <Dot className="size-6" aria-hidden="true" />
    </Primitive.ItemIndicator>
  </Primitive.RadioItem>
);

export const DropdownMenuLabel = createStyledComponent(Primitive.Label, "dropdown-menu-label", MENU_LABEL);
export const DropdownMenuSeparator = createStyledComponent(
  Primitive.Separator,
  "dropdown-menu-separator",
  "-mx-1 my-1 h-px bg-rule aura:-mx-1.5",
);

export const DropdownMenuSubTrigger = ({
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.SubTrigger>) => (
  <Primitive.SubTrigger
    data-slot="dropdown-menu-sub-trigger"
    className={mergeClasses(MENU_ITEM, className)}
    {...attributes}
  >
    {children}
    <ChevronRight className="ml-auto" aria-hidden="true" />
  </Primitive.SubTrigger>
);

/**
 * Needs its own portal, because the parent menu's `overflow-x-hidden` would cut off a submenu
 * inside it.
 */
export const DropdownMenuSubContent = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.SubContent>) => (
  <Primitive.Portal>
    <Primitive.SubContent
      data-slot="dropdown-menu-sub-content"
      sideOffset={4}
      className={mergeClasses(MENU_PANEL, FIT_WINDOW, className)}
      {...attributes}
    />
  </Primitive.Portal>
);
