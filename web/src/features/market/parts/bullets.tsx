import type { ReactNode } from "react";

export const Bullets = ({ items }: { items: readonly ReactNode[] }) => (
  <ul className="grid list-disc gap-1.5 pl-4 text-copy text-ink-2 marker:text-ink-3">
    {items.map((item, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a sentence has nothing of its own but its place
      <li key={place}>{item}</li>
    ))}
  </ul>
);
