/*
 * Styles the Radix context menu parts with the shared menu classes and adds a way to open the menu
 * by keyboard. The key handler doesn't open anything itself: it sends the area a right click
 * event, so mouse and keyboard take the same path through Radix. Content is rendered in a portal,
 * outside the area's own DOM.
 */
import { ContextMenu as Primitive } from "radix-ui";
import type { ComponentProps, KeyboardEvent } from "react";
import { MENU_ITEM, MENU_LABEL, MENU_PANEL, MENU_SEPARATOR } from "./menu-styles.ts";
import { mergeClasses } from "./merge-classes.ts";

export const ContextMenu = Primitive.Root;

/**
 * The area, as a rule a table row with `asChild`, whose right click opens the menu. On a row without a menu button
 * "." does, too.
 */
export const ContextMenuTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger
    // An element given as the child keeps its own mark, and the look that hangs on it.
    {...(!props.asChild && { "data-slot": "context-menu-trigger" })}
    onKeyDown={openByKey}
    {...props}
  />
);

/**
 * Works only while the area itself has the focus, so it must be focusable.
 */
function openByKey(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: area } = event;
  // The target check lets "." be typed in a field inside the area. Shift is allowed, since some
  // keyboard layouts need it for this character.
  if (key !== "." || target !== area || event.ctrlKey || event.metaKey || event.altKey) return;
  // An area that contains an element with this mark is left alone.
  if (area.querySelector("[data-row-menu]")) return;
  const { left, bottom } = area.getBoundingClientRect();
  // The event must bubble to reach React's listener at the root. Its coordinates place the menu:
  // an area with left 100 and bottom 240 opens it at 116, 240.
  area.dispatchEvent(
    new MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX: left + 16, clientY: bottom }),
  );
}

export const ContextMenuContent = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      data-slot="context-menu-content"
      collisionPadding={8}
      className={mergeClasses(
        MENU_PANEL,
        "max-h-(--radix-context-menu-content-available-height) origin-(--radix-context-menu-content-transform-origin)",
        className,
      )}
      {...attributes}
    />
  </Primitive.Portal>
);

interface ItemProps extends ComponentProps<typeof Primitive.Item> {
  /**
   * Only sets `data-variant`; the classes are the same for both variants.
   */
  variant?: "default" | "destructive";
}

export const ContextMenuItem = ({ variant = "default", className, ...attributes }: ItemProps) => (
  <Primitive.Item
    data-slot="context-menu-item"
    data-variant={variant}
    className={mergeClasses(MENU_ITEM, className)}
    {...attributes}
  />
);

export const ContextMenuLabel = ({ className, ...attributes }: ComponentProps<typeof Primitive.Label>) => (
  <Primitive.Label
    data-slot="context-menu-label"
    className={mergeClasses(MENU_LABEL, className)}
    {...attributes}
  />
);

export const ContextMenuSeparator = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Separator>) => (
  <Primitive.Separator
    data-slot="context-menu-separator"
    className={mergeClasses(MENU_SEPARATOR, className)}
    {...attributes}
  />
);
