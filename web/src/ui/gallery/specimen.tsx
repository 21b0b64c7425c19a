import type { ReactNode } from "react";

/** A row of examples with a name. */
export const Specimen = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="grid gap-2 border-rule not-first:border-t py-4 sm:grid-cols-[9rem_1fr]">
    <p className="pt-1 text-ink-3 text-label">{name}</p>
    <div className="flex min-w-0 flex-wrap items-center gap-3">{children}</div>
  </div>
);
