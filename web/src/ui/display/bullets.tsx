import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";

interface BulletsProps extends ComponentProps<"ul"> {
  items: readonly ReactNode[] | undefined;
}

/** Sentences as a list, each of them once. Nothing without any. */
export const Bullets = ({ items, className, ...attributes }: BulletsProps) =>
  items?.length ? (
    <ul className={mergeClasses("grid list-disc gap-1 pl-4 marker:text-ink-3", className)} {...attributes}>
      {[...new Set(items)].map((item, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a sentence has nothing of its own but its place
        <li key={place}>{item}</li>
      ))}
    </ul>
  ) : null;
