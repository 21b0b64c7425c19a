/*
 * Wraps the parts of Radix's dropdown menu in the app's menu styles. Radix keeps the open state,
 * focus and keyboard control, and the parts find each other through its context, so they must be
 * nested inside `DropdownMenu`. The styled wrappers merge the caller's classes last and spread the
 * other attributes after their own defaults, so a caller can override both.
 */
import { Check, ChevronRight, Dot } from "lucide-react";
import { DropdownMenu as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import {
  MARK_ROOM,
  MENU_ITEM,
  MENU_LABEL,
  MENU_PANEL,
  MENU_SEPARATOR,
  MENU_SHORTCUT,
} from "./menu-styles.ts";
import { mergeClasses } from "./merge-classes.ts";

/**
 * Exported as it is, because the root renders no element that could be styled.
 */
export const DropdownMenu = Primitive.Root;
/**
 * Holds the selected value. A `DropdownMenuRadioItem` must be inside it, and is marked when its
 * own `value` matches.
 */
export const DropdownMenuRadioGroup = Primitive.RadioGroup;
/**
 * Holds the open state shared by a `DropdownMenuSubTrigger` and its `DropdownMenuSubContent`.
 */
export const DropdownMenuSub = Primitive.Sub;

export const DropdownMenuTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger data-slot="dropdown-menu-trigger" {...props} />
);

/**
 * The portal moves the panel out of its parent, so a parent with hidden overflow can't clip it.
 * Radix sets the two CSS variables when it places the panel: one limits the height to the space
 * left, the other makes scaling start at the trigger.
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
      className={mergeClasses(
        MENU_PANEL,
        "max-h-(--radix-dropdown-menu-content-available-height) origin-(--radix-dropdown-menu-content-transform-origin)",
        className,
      )}
      {...attributes}
    />
  </Primitive.Portal>
);

interface ItemProps extends ComponentProps<typeof Primitive.Item> {
  /**
   * Only written to `data-variant`. No class is chosen here, so styles have to select on that
   * attribute.
   */
  variant?: "default" | "destructive";
}

export const DropdownMenuItem = ({ variant = "default", className, ...attributes }: ItemProps) => (
  <Primitive.Item
    data-slot="dropdown-menu-item"
    data-variant={variant}
    className={mergeClasses(MENU_ITEM, className)}
    {...attributes}
  />
);

/**
 * The check mark is positioned absolutely and takes no space in the row, so `MARK_ROOM` is merged
 * in as well. Radix renders the indicator only while the item is checked.
 */
export const DropdownMenuCheckboxItem = ({
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.CheckboxItem>) => (
  <Primitive.CheckboxItem
    data-slot="dropdown-menu-checkbox-item"
    className={mergeClasses(MENU_ITEM, MARK_ROOM, className)}
    {...attributes}
  >
    {children}
    <Primitive.ItemIndicator className="absolute right-2">
      <Check className="size-3.5" aria-hidden="true" />
    </Primitive.ItemIndicator>
  </Primitive.CheckboxItem>
);

/**
 * The dot's icon is larger than the check mark but nearer to the edge, so both are centered at
 * about the same place: 4 + 12 = 16px from the right here, and 8 + 7 = 15px there, at Tailwind's
 * default spacing.
 */
export const DropdownMenuRadioItem = ({
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.RadioItem>) => (
  <Primitive.RadioItem
    data-slot="dropdown-menu-radio-item"
    className={mergeClasses(MENU_ITEM, MARK_ROOM, className)}
    {...attributes}
  >
    {children}
    <Primitive.ItemIndicator className="absolute right-1">
      <Dot className="size-6" aria-hidden="true" />
    </Primitive.ItemIndicator>
  </Primitive.RadioItem>
);

/**
 * Plain text that arrow keys skip, because Radix only moves the focus between items.
 */
export const DropdownMenuLabel = ({ className, ...attributes }: ComponentProps<typeof Primitive.Label>) => (
  <Primitive.Label
    data-slot="dropdown-menu-label"
    className={mergeClasses(MENU_LABEL, className)}
    {...attributes}
  />
);

export const DropdownMenuSeparator = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Separator>) => (
  <Primitive.Separator
    data-slot="dropdown-menu-separator"
    className={mergeClasses(MENU_SEPARATOR, className)}
    {...attributes}
  />
);

/** The keys that do the same as the entry. */
export const DropdownMenuShortcut = ({ className, ...attributes }: ComponentProps<"span">) => (
  <span
    data-slot="dropdown-menu-shortcut"
    className={mergeClasses(MENU_SHORTCUT, className)}
    {...attributes}
  />
);

/**
 * The arrow is hidden from screen readers, because Radix already announces that the item opens a
 * menu.
 */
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
 * Needs its own portal, or it would be inside the parent menu's panel and could be clipped by it.
 * Radix sets the same CSS variables for submenus.
 */
export const DropdownMenuSubContent = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.SubContent>) => (
  <Primitive.Portal>
    <Primitive.SubContent
      data-slot="dropdown-menu-sub-content"
      sideOffset={4}
      className={mergeClasses(
        MENU_PANEL,
        "max-h-(--radix-dropdown-menu-content-available-height) origin-(--radix-dropdown-menu-content-transform-origin)",
        className,
      )}
      {...attributes}
    />
  </Primitive.Portal>
);
