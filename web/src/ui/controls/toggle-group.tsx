/*
 * Builds a group of toggle buttons in which the group decides the look. ToggleGroup shares its
 * variant, size, spacing and orientation through GroupContext, and each ToggleGroupItem picks its
 * classes from them. Radix tracks which toggles are on and marks them with data-state, which the
 * variant classes read.
 */
import { ToggleGroup as Primitive } from "radix-ui";
import { type ComponentProps, createContext, useContext } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { BareButton } from "./bare-button.tsx";

const VARIANT_CLASSES = {
  default:
    "text-ink-2 hover:text-ink data-[state=on]:bg-tab-on data-[state=on]:text-ink data-[state=on]:shadow-control",
  outline:
    "bg-control text-ink-2 shadow-control hover:text-ink data-[state=on]:text-ink sleek:data-[state=on]:bg-ink/12 aura:data-[state=on]:bg-accent-soft aura:data-[state=on]:text-accent-text",
};

const SIZE_CLASSES = {
  default: "h-8 min-w-8 px-2.5 aura:h-9 aura:min-w-9 aura:px-3",
  sm: "h-7 min-w-7 px-2",
  lg: "h-9 min-w-9 px-3 aura:h-10 aura:min-w-10 aura:px-3.5",
};

interface ToggleStyle {
  variant?: keyof typeof VARIANT_CLASSES;
  size?: keyof typeof SIZE_CLASSES;
}

interface ToggleGroupStyle extends ToggleStyle {
  spacing: number;
  orientation: "horizontal" | "vertical";
}

const GroupContext = createContext<ToggleGroupStyle>({ spacing: 2, orientation: "horizontal" });

type ToggleGroupProps = ComponentProps<typeof Primitive.Root> &
  ToggleStyle & {
    /** The gap between the toggles, in steps of 4 px. With 0, they form a single bar. */
    spacing?: number;
  };

/**
 * The variant and size have no defaults here, because undefined is what lets each item use its
 * own. The default spacing of 2 gives a gap of 2 * 4 = 8 px. The gap is an inline style, so a
 * style from the caller replaces it.
 */
export function ToggleGroup({
  variant,
  size,
  spacing = 2,
  orientation = "horizontal",
  className,
  children,
  ...attributes
}: ToggleGroupProps) {
  return (
    <Primitive.Root
      data-slot="toggle-group"
      data-variant={variant}
      data-size={size}
      data-spacing={spacing}
      data-orientation={orientation}
      orientation={orientation}
      style={{ gap: spacing * 4 }}
      className={mergeClasses(
        "flex w-fit items-center data-[orientation=vertical]:flex-col data-[orientation=vertical]:items-stretch",
        className,
      )}
      {...attributes}
    >
      <GroupContext value={{ variant, size, spacing, orientation }}>{children}</GroupContext>
    </Primitive.Root>
  );
}

export function ToggleGroupItem({
  variant = "default",
  size = "default",
  className,
  children,
  ...attributes
}: ComponentProps<typeof Primitive.Item> & ToggleStyle) {
  const group = useContext(GroupContext);
  // The group wins over the item: in a group of size "sm", an item with size "lg" still becomes
  // "sm". The item's own value, or its default, counts only where the group sets nothing.
  const effectiveStyle = { variant: group.variant ?? variant, size: group.size ?? size };
  return (
    <Primitive.Item
      asChild
      data-slot="toggle-group-item"
      data-variant={effectiveStyle.variant}
      data-size={effectiveStyle.size}
      data-spacing={group.spacing}
      className={mergeClasses(
        "inline-flex shrink-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-ctl font-medium text-control",
        "outline-focus transition-[background-color,color,box-shadow] focus-visible:z-10 focus-visible:outline-2 disabled:not-focus:pointer-events-none disabled:opacity-40",
        "[&_svg:not([class*=size-])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0",
        VARIANT_CLASSES[effectiveStyle.variant],
        SIZE_CLASSES[effectiveStyle.size],
        group.spacing === 0 && JOINED_CLASSES[group.orientation],
        className,
      )}
      {...attributes}
    >
      <BareButton>{children}</BareButton>
    </Primitive.Item>
  );
}

/**
 * Used only with a spacing of 0. The outer corners of the bar stay round, and each toggle after
 * the first moves 1 px over the one before it, so that their edges overlap. That is why a focused
 * toggle gets a higher z-index: its outline would otherwise be partly covered. The constant can
 * stand below ToggleGroupItem, because it is read during rendering, when the module has already
 * loaded.
 */
const JOINED_CLASSES = {
  horizontal: "relative rounded-none first:rounded-l-ctl last:rounded-r-ctl not-first:-ml-px",
  vertical: "relative rounded-none first:rounded-t-ctl last:rounded-b-ctl not-first:-mt-px",
};
