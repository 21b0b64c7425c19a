import { ContextMenu as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { MENU_ITEM, MENU_LABEL, MENU_PANEL, MENU_SEPARATOR } from "./menu-styles.ts";
import { mergeClasses } from "./merge-classes.ts";

export const ContextMenu = Primitive.Root;

/** The area, as a rule a table row with `asChild`, whose right click opens the menu. */
export const ContextMenuTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger data-slot="context-menu-trigger" {...props} />
);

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
