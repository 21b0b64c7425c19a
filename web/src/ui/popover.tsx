/*
 * Wraps the Radix popover parts in the app's own styles. `Popover` holds the open state, the
 * trigger toggles it, and the content is positioned beside the trigger, or beside the anchor if
 * there is one. The trigger, anchor and content only work inside `Popover`, since Radix shares the
 * state through context.
 */
import { Popover as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Contained } from "./contained.tsx";
import { mergeClasses } from "./merge-classes.ts";
import { POP_IN } from "./text-styles.ts";

export const Popover = Primitive.Root;

export const PopoverTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger data-slot="popover-trigger" {...props} />
);

export const PopoverAnchor = (props: ComponentProps<typeof Primitive.Anchor>) => (
  <Primitive.Anchor data-slot="popover-anchor" {...props} />
);

/**
 * The portal renders the content outside its parent, so a parent with hidden overflow doesn't clip
 * it. `className` is taken out of the attributes to merge it with the defaults; left in the
 * spread, it would replace them. Other attributes come last, so a caller can override
 * `collisionPadding`.
 */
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

export const PopoverHeader = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="popover-header"
    className={mergeClasses("flex flex-col gap-0.5", className)}
    {...attributes}
  />
);

/**
 * A plain div, which doesn't name the popover for screen readers. Pass `aria-label` to the content
 * for that.
 */
export const PopoverTitle = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div data-slot="popover-title" className={mergeClasses("font-medium", className)} {...attributes} />
);

export const PopoverDescription = ({ className, ...attributes }: ComponentProps<"p">) => (
  <p data-slot="popover-description" className={mergeClasses("text-ink-2", className)} {...attributes} />
);
