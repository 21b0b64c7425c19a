import { Popover as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { POP_IN } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { slotted } from "../slotted.tsx";
import { Contained } from "../status/contained.tsx";

export const Popover = Primitive.Root;

export const PopoverTrigger = slotted(Primitive.Trigger, "popover-trigger");
export const PopoverAnchor = slotted(Primitive.Anchor, "popover-anchor");

export const PopoverContent = ({
  align = "center",
  sideOffset = 6,
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      data-slot="popover-content"
      align={align}
      sideOffset={sideOffset}
      collisionPadding={16}
      className={mergeClasses(
        "z-50 flex w-72 flex-col gap-2.5 rounded-menu bg-raised p-3 text-copy text-ink shadow-pop inset-ring inset-ring-float-edge outline-none",
        POP_IN,
        className,
      )}
      {...attributes}
    >
      <Contained>{children}</Contained>
    </Primitive.Content>
  </Primitive.Portal>
);

export const PopoverHeader = slotted("div", "popover-header", "flex flex-col gap-0.5");
export const PopoverTitle = slotted("div", "popover-title", "font-medium");
export const PopoverDescription = slotted("p", "popover-description", "text-ink-2");
