/*
 * Wraps Radix's popover parts with shared styles. `Popover` holds the open state that the trigger
 * and the content use, so both must be inside it. The content is rendered through a portal, and an
 * error boundary keeps a failure of its children within the panel.
 */
import { Popover as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { POP_IN } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { RetryErrorBoundary } from "../status/retry-error-boundary.tsx";

export const Popover = Primitive.Root;

export const PopoverTrigger = createStyledComponent(Primitive.Trigger, "popover-trigger");
/**
 * Places the content next to this element instead of the trigger.
 */
export const PopoverAnchor = createStyledComponent(Primitive.Anchor, "popover-anchor");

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
      <RetryErrorBoundary>{children}</RetryErrorBoundary>
    </Primitive.Content>
  </Primitive.Portal>
);

export const PopoverHeader = createStyledComponent("div", "popover-header", "flex flex-col gap-0.5");
/**
 * Unlike `DialogTitle`, this is a plain element, so Radix doesn't use it to name the popover.
 */
export const PopoverTitle = createStyledComponent("div", "popover-title", "font-medium");
export const PopoverDescription = createStyledComponent("p", "popover-description", "text-ink-2");
