/*
 * Wraps Radix's tooltip parts with a default delay and shared styles. A `Tooltip` must be inside a
 * `TooltipProvider`, and holds the open state for its trigger and content.
 */
import { Tooltip as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { POP_IN } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";

/**
 * The props come after the default, so a caller's `delayDuration` replaces the 300 ms.
 */
export const TooltipProvider = (props: ComponentProps<typeof Primitive.Provider>) => (
  <Primitive.Provider delayDuration={300} {...props} />
);

export const Tooltip = Primitive.Root;
export const TooltipTrigger = Primitive.Trigger;

/**
 * `z-60` keeps the tooltip above dialogs, sheets, menus and popovers, which use `z-50`.
 */
export const TooltipContent = ({
  sideOffset = 6,
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      data-slot="tooltip-content"
      sideOffset={sideOffset}
      collisionPadding={8}
      className={mergeClasses(
        "z-60 w-fit max-w-80 text-pretty rounded-ctl px-2 py-1 font-medium text-small shadow-pop",
        "sleek:bg-raised sleek:text-ink sleek:inset-ring sleek:inset-ring-float-edge",
        "aura:rounded-[6px] aura:bg-ink aura:px-2.5 aura:py-1.5 aura:text-panel",
        POP_IN,
        className,
      )}
      {...attributes}
    />
  </Primitive.Portal>
);
