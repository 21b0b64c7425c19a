/*
 * Draws an on/off switch as a track with a sliding thumb. Radix keeps the state and writes it to
 * data-state on both parts, and the classes take color and position from there. Both parts must
 * use the same size.
 */
import { Switch as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { BareButton } from "./bare-button.tsx";

const TRACK_SIZES = {
  md: "sleek:h-5 sleek:w-9 aura:h-6 aura:w-11",
  sm: "sleek:h-4 sleek:w-7 aura:h-5 aura:w-9",
};

/**
 * The thumb moves by the track's width minus its padding and the thumb's own width. For "md" in
 * sleek, that is 36 - 4 - 16 = 16 px, or translate-x-4. Change these together with TRACK_SIZES, or
 * the thumb stops short or leaves the track.
 */
const THUMB_SIZES = {
  md: "sleek:size-4 sleek:data-[state=checked]:translate-x-4 aura:size-5 aura:data-[state=checked]:translate-x-5",
  sm: "sleek:size-3 sleek:data-[state=checked]:translate-x-3 aura:size-4 aura:data-[state=checked]:translate-x-4",
};

interface SwitchProps extends ComponentProps<typeof Primitive.Root> {
  size?: "md" | "sm";
}

/**
 * The after: element extends the clickable area by 8 px on every side, and it needs the relative
 * position of the track.
 */
export const Switch = ({ size = "md", className, ...attributes }: SwitchProps) => (
  <Primitive.Root
    asChild
    data-slot="switch"
    data-size={size}
    className={mergeClasses(
      "peer relative inline-flex shrink-0 items-center rounded-pill bg-well-2 p-0.5 inset-ring inset-ring-line",
      "outline-focus transition-[background-color,box-shadow] after:absolute after:-inset-2 hover:inset-ring-line-2 focus-visible:outline-2 focus-visible:outline-offset-2",
      "data-[state=checked]:bg-accent data-[state=checked]:inset-ring-transparent disabled:cursor-not-allowed disabled:opacity-40",
      TRACK_SIZES[size],
      className,
    )}
    {...attributes}
  >
    <BareButton>
      <Primitive.Thumb
        data-slot="switch-thumb"
        className={mergeClasses(
          "pointer-events-none block rounded-pill transition-transform duration-150 ease-out",
          "bg-white shadow-thumb data-[state=checked]:bg-on-accent sleek:dark:bg-ink-2 sleek:dark:data-[state=checked]:bg-on-accent",
          THUMB_SIZES[size],
        )}
      />
    </BareButton>
  </Primitive.Root>
);
