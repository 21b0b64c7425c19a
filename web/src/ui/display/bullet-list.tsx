import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";

interface BulletsProps extends ComponentProps<"ul"> {
  items: readonly ReactNode[] | undefined;
}

/** A bulleted list without duplicates. Renders nothing if there are no items. */
export const BulletList = ({ items, className, ...attributes }: BulletsProps) =>
  items?.length ? (
    <ul className={mergeClasses("grid list-disc gap-1 pl-4 marker:text-ink-3", className)} {...attributes}>
      {[...new Set(items)].map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the items have no ids
        <li key={index}>{item}</li>
      ))}
    </ul>
  ) : null;
