/*
 * Renders a button, or gives its look to another element. The class table combines a base with a
 * variant and a size. buttonVariants adds link or press classes and merges in the caller's, and
 * Button puts the result on a native button or, through Slot, on its only child. Loading changes
 * the look and aria-busy, while disabling goes through useDisabled.
 */
import { cva, type VariantProps } from "class-variance-authority";
import { LoaderCircle } from "lucide-react";
import { Slot } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { DISABLED_ATTRIBUTES, useDisabled } from "./use-disabled.ts";

/**
 * Several variants share these classes, so secondary and quiet look the same and only data-variant
 * tells them apart in the DOM. The aria-expanded classes keep the hover look while something that
 * the button opened is showing.
 */
const NEUTRAL = "bg-control text-ink shadow-control hover:bg-control-hover aria-expanded:bg-control-hover";
const TEXT_ONLY = "text-ink-2 hover:bg-hover hover:text-ink aria-expanded:bg-hover aria-expanded:text-ink";

/**
 * A disabled button ignores the pointer only while it has neither the focus nor a title, so that a
 * title can still appear as a tooltip. Icons scale with the text unless they have a size class of
 * their own. Some classes conflict, such as rounded-ctl with the rounded-tag of xs, and
 * mergeClasses settles that later.
 */
const buttonClass = cva(
  [
    "inline-flex shrink-0 select-none items-center justify-center whitespace-nowrap rounded-ctl font-medium",
    "transition-[background-color,border-color,color,box-shadow,scale] outline-focus focus-visible:outline-2 focus-visible:outline-offset-2",
    "disabled:not-focus:not-[[title]]:pointer-events-none disabled:cursor-not-allowed disabled:opacity-45 aria-busy:cursor-progress aria-invalid:text-negative",
    "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-[1.1em] aura:[&_svg:not([class*=size-])]:size-[1.15em]",
  ],
  {
    variants: {
      variant: {
        primary: "bg-accent text-on-accent shadow-filled hover:bg-accent-hover",
        secondary: NEUTRAL,
        quiet: NEUTRAL,
        ghost: TEXT_ONLY,
        subtle: TEXT_ONLY,
        plain: TEXT_ONLY,
        amazon: `${NEUTRAL} aura:bg-info-soft aura:text-info aura:shadow-none aura:hover:bg-info/20`,
        keepa: `${NEUTRAL} aura:bg-notable-soft aura:text-notable aura:shadow-none aura:hover:bg-notable/20`,
        danger: "text-negative inset-ring inset-ring-negative/40 hover:bg-negative-soft",
        destructive: "bg-negative text-on-negative shadow-filled hover:bg-negative-hover",
        link: "text-accent-text underline decoration-current/40 underline-offset-3 hover:decoration-current",
      },
      size: {
        md: "h-8 gap-1.5 px-3 text-control aura:px-3.5 aura:text-body",
        sm: "h-7 gap-1.5 px-2.5 text-control aura:px-3",
        xs: "h-6 gap-1 rounded-tag px-2 text-small",
        lg: "h-9 gap-2 px-4 text-body",
        icon: "size-8 text-body",
        "icon-sm": "size-7 text-body",
        "icon-xs": "size-6 rounded-tag text-control",
        "icon-lg": "size-9 text-lead",
      },
    },
    defaultVariants: { variant: "secondary", size: "md" },
  },
);

type Variants = VariantProps<typeof buttonClass>;
export type ButtonVariant = NonNullable<Variants["variant"]>;
export type ButtonSize = NonNullable<Variants["size"]>;

interface ButtonStyleProps {
  variant?: ButtonVariant;
  size?: ButtonSize;
  className?: string;
}

/** Returns a button's classes, for other elements that should look like one. */
export function buttonVariants({ variant, size, className }: ButtonStyleProps = {}): string {
  // The link variant drops the height and side padding of its size. The aura padding needs its own
  // reset, because md sets aura:px-3.5 separately from px-3. The press effect requires :enabled,
  // which an anchor never matches, so links don't shrink when pressed.
  const extraClasses =
    variant === "link" ? "h-auto px-0 aura:px-0" : "sleek:motion-safe:enabled:active:scale-97";
  // Later classes win, so className must stay last: a caller's h-12 replaces the h-8 of md.
  return mergeClasses(buttonClass({ variant, size }), extraClasses, className);
}

export interface ButtonProps extends ComponentProps<"button">, ButtonStyleProps {
  /** Applies the button's look to its only child, such as a link, instead of rendering a button. */
  asChild?: boolean;
  /** Shows a spinner, but doesn't disable the button. */
  loading?: boolean;
}

export function Button({
  variant = "quiet",
  size = "md",
  asChild = false,
  loading = false,
  className,
  children,
  ...attributes
}: ButtonProps) {
  // Slot merges the props into a single child element, so the spinner is left out with asChild,
  // where it would be a second child. An anchor has no native disabled state either, which is why
  // a disabled asChild also gets DISABLED_ATTRIBUTES, spread last.
  const Element = asChild ? Slot.Root : "button";
  return (
    <Element
      data-slot="button"
      data-variant={variant}
      data-size={size}
      aria-busy={loading || undefined}
      className={mergeClasses(
        buttonVariants({ variant, size, className }),
        loading && "[&_svg:not([data-spinner])]:hidden",
      )}
      {...useDisabled(attributes, { isLocked: false })}
      {...(asChild && attributes.disabled && DISABLED_ATTRIBUTES)}
    >
      {loading && !asChild ? (
        <>
          <LoaderCircle data-spinner="" aria-hidden="true" className="animate-spin" />
          {children}
        </>
      ) : (
        children
      )}
    </Element>
  );
}
