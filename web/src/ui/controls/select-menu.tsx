/*
 * Styles Radix's select as a form field that opens a menu. Select holds the open state and the
 * chosen value and shares them through Radix's context, so the other components must render inside
 * it. The trigger opens the panel, which SelectContent puts in a portal, outside the trigger's own
 * DOM tree. In the trigger, panel and items, a caller's attributes come after the defaults and
 * replace those of the same name, while className is merged.
 */
import { Check, ChevronDown, ChevronUp } from "lucide-react";
import { Select as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { CHECK_MARK_PADDING, MENU_ITEM, MENU_PANEL } from "../overlay/menu-styles.ts";
import { BareButton } from "./bare-button.tsx";
import { FIELD_CLASS } from "./input.tsx";

export const Select = Primitive.Root;

export const SelectValue = createStyledComponent(Primitive.Value, "select-value");

interface SelectTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
  size?: "md" | "sm";
}

/**
 * With asChild, Radix puts its attributes and handlers on BareButton instead of rendering a second
 * button around it. The size changes only the height.
 */
export const SelectTrigger = ({ size = "md", className, children, ...attributes }: SelectTriggerProps) => (
  <Primitive.Trigger
    asChild
    data-slot="select-trigger"
    data-size={size}
    className={mergeClasses(
      FIELD_CLASS,
      "flex w-fit items-center justify-between gap-2 whitespace-nowrap px-3 data-placeholder:text-ink-3 *:data-[slot=select-value]:truncate",
      size === "md" ? "h-field" : "h-7",
      className,
    )}
    {...attributes}
  >
    <BareButton>
      {children}
      <Primitive.Icon asChild>
        <ChevronDown aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
      </Primitive.Icon>
    </BareButton>
  </Primitive.Trigger>
);

const SCROLL_BUTTON = "grid place-items-center py-1 text-ink-3 [&_svg]:size-4";

/**
 * Radix sets the two CSS variables only for the "popper" position, so the classes that read them
 * apply just there. The panel is then at least as wide as the trigger and at least 10rem: a 200 px
 * trigger gives 200 px, but a 120 px one gives 160 px at a root font size of 16 px.
 */
export const SelectContent = ({
  position = "item-aligned",
  align = "center",
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      data-slot="select-content"
      data-align-trigger={position === "item-aligned"}
      position={position}
      align={align}
      {...(position === "popper" && { sideOffset: 4, collisionPadding: 8 })}
      className={mergeClasses(
        MENU_PANEL,
        "min-w-40",
        position === "popper"
          ? "max-h-(--radix-select-content-available-height) min-w-[max(10rem,var(--radix-select-trigger-width))]"
          : "transition-none",
        className,
      )}
      {...attributes}
    >
      <Primitive.ScrollUpButton data-slot="select-scroll-up-button" className={SCROLL_BUTTON}>
        <ChevronUp aria-hidden="true" />
      </Primitive.ScrollUpButton>
      <Primitive.Viewport>{children}</Primitive.Viewport>
      <Primitive.ScrollDownButton data-slot="select-scroll-down-button" className={SCROLL_BUTTON}>
        <ChevronDown aria-hidden="true" />
      </Primitive.ScrollDownButton>
    </Primitive.Content>
  </Primitive.Portal>
);

/**
 * Radix shows the content of ItemText in the trigger's SelectValue once the item is chosen, so the
 * check mark has to stay outside it. ItemIndicator renders only for the chosen item.
 */
export const SelectItem = ({ className, children, ...attributes }: ComponentProps<typeof Primitive.Item>) => (
  <Primitive.Item
    data-slot="select-item"
    className={mergeClasses(MENU_ITEM, CHECK_MARK_PADDING, className)}
    {...attributes}
  >
    <Primitive.ItemText>{children}</Primitive.ItemText>
    <Primitive.ItemIndicator className="absolute right-2">
      <Check aria-hidden="true" className="size-3.5" />
    </Primitive.ItemIndicator>
  </Primitive.Item>
);
