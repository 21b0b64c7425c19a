/*
 * Draws small inline labels: a status badge, a colored tag and a count. `Badge` takes its look
 * from `badgeVariants`, and `TONE_BADGES` gives the variant for a tone. `Tag` and `CountBadge`
 * have their own classes and don't use the variants. In all three, the caller's classes are merged
 * last.
 */
import { cva, type VariantProps } from "class-variance-authority";
import { Slot } from "radix-ui";
import { type ComponentProps, type ComponentType, isValidElement, type ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import type { Tone } from "./tone.tsx";

/**
 * For variants with a background or a ring, which need space around the text. Variants without it
 * are just colored text, and line up with the text around them.
 */
const TAG_SHAPE = "rounded-tag px-1.5";

/**
 * The height shrinks from 1.25rem to 1.125rem inside an ancestor with `data-density="compact"`,
 * without a prop on the badge.
 */
export const badgeVariants = cva(
  "inline-flex h-5 w-fit shrink-0 items-center gap-1 whitespace-nowrap text-meta font-medium in-data-[density=compact]:h-4.5 [&_svg]:pointer-events-none [&_svg]:size-3.5 [&_svg]:shrink-0",
  {
    variants: {
      variant: {
        neutral: `${TAG_SHAPE} bg-well text-ink-2 [&_svg]:text-ink-3`,
        amazon: `${TAG_SHAPE} bg-well text-ink-2 [&_svg]:text-ink-3`,
        keepa: `${TAG_SHAPE} bg-well text-ink-2 [&_svg]:text-ink-3`,
        outline: `${TAG_SHAPE} text-ink-2 inset-ring inset-ring-line-2`,
        ghost: "text-ink-3",
        mark: `${TAG_SHAPE} text-accent-text inset-ring inset-ring-accent/60`,
        up: "text-positive",
        down: "text-negative",
        caution: "text-warning",
        info: `${TAG_SHAPE} bg-well text-ink`,
        pending: `${TAG_SHAPE} bg-well text-ink`,
        idle: "text-ink-3",
        link: "text-accent-text underline underline-offset-4",
      },
    },
    defaultVariants: { variant: "neutral" },
  },
);

/**
 * `VariantProps` also allows null and undefined. Without them, the type fits as the value type of
 * `TONE_BADGES`.
 */
export type BadgeVariant = NonNullable<VariantProps<typeof badgeVariants>["variant"]>;

/**
 * As a `Record`, this must have an entry for each `Tone`, so a new tone doesn't compile until it
 * has a variant here.
 */
export const TONE_BADGES: Record<Tone, BadgeVariant> = {
  pass: "up",
  info: "info",
  warn: "caution",
  fail: "down",
  neutral: "neutral",
  unknown: "idle",
};

interface BadgeProps extends ComponentProps<"span"> {
  variant?: BadgeVariant;
  /** An element, or an icon component. */
  icon?: ReactNode | ComponentType<{ "aria-hidden": true }>;
  /** Applies the badge's look to its child instead of rendering a `span`. */
  asChild?: boolean;
}

/** A short status word next to a value. */
export function Badge({
  variant = "neutral",
  icon,
  asChild = false,
  className,
  children,
  ...attributes
}: BadgeProps) {
  // `Slot.Root` renders no element of its own, but merges the attributes and classes into its
  // child. It needs a single element for that, so with `asChild` the children are passed alone and
  // `icon` isn't shown.
  const Element = asChild ? Slot.Root : "span";
  return (
    <Element
      data-slot="badge"
      data-variant={variant}
      className={mergeClasses(badgeVariants({ variant }), className)}
      {...attributes}
    >
      {asChild ? (
        children
      ) : (
        <>
          {renderIcon(icon)}
          {children}
        </>
      )}
    </Element>
  );
}

/**
 * Accepts both `icon={<X />}` and `icon={X}`. The element is returned as it is, with the
 * attributes it already has, while the component is rendered here and hidden from screen readers.
 */
function renderIcon(icon: BadgeProps["icon"]): ReactNode {
  // Some components are objects, such as those from `memo`.
  const isComponent = typeof icon === "function" || (typeof icon === "object" && !isValidElement(icon));
  // The check for an empty `icon` is needed because `typeof null` is "object", so null counts as a
  // component above and would fail to render.
  if (!icon || !isComponent) return icon as ReactNode;
  const Icon = icon as ComponentType<{ "aria-hidden": true }>;
  return <Icon aria-hidden />;
}

/**
 * `color` is already an attribute of `span`, so it is left out and declared again for the swatch.
 */
interface TagProps extends Omit<ComponentProps<"span">, "color"> {
  /**
   * Any CSS background value. Without one, the swatch has the color of the text.
   */
  color?: string;
}

/** A label with a color, such as a tag that the user defined. */
export const Tag = ({ color, className, children, ...attributes }: TagProps) => (
  <span
    data-slot="tag"
    className={mergeClasses(
      "inline-flex h-5 max-w-40 items-center gap-1.5 rounded-tag bg-well px-1.5 text-meta text-ink-2",
      className,
    )}
    {...attributes}
  >
    <span
      data-slot="tag-swatch"
      aria-hidden="true"
      className="size-2 shrink-0 rounded-[2px] forced-color-adjust-none"
      style={{ background: color ?? "currentColor" }}
    />
    <span className="truncate">{children}</span>
  </span>
);

interface CountBadgeProps extends ComponentProps<"span"> {
  /**
   * Rendered without a check for empty values, so a count of 0 shows as "0". To hide it, the
   * caller must leave out the badge.
   */
  count: ReactNode;
  /**
   * Changes only the color and weight of the text, so screen readers get no hint of it.
   */
  unread?: boolean;
  /** Puts the count in a pill in the sleek layout. */
  boxed?: boolean;
}

/** A number beside a heading or menu item. The number isn't formatted. */
export const CountBadge = ({ count, unread, boxed, className, ...attributes }: CountBadgeProps) => (
  <span
    data-slot="count-badge"
    className={mergeClasses(
      "text-meta",
      unread ? "text-ink sleek:font-medium aura:text-accent-text" : "text-ink-3",
      boxed &&
        "sleek:inline-flex sleek:h-5 sleek:min-w-5 sleek:items-center sleek:justify-center sleek:rounded-pill sleek:bg-well sleek:px-1.5",
      className,
    )}
    {...attributes}
  >
    {count}
  </span>
);
