import type { ReactNode } from "react";

/** One sentence where a table, a chart or figures would be. */
export const QuietLine = ({ children }: { children: ReactNode }) => (
  <p className="text-copy text-ink-3 [&_strong]:font-semibold [&_strong]:text-ink-2 [[data-flush]>&]:px-panel [[data-flush]>&]:pb-panel">
    {children}
  </p>
);

/** Quiet words within a line. */
export const Muted = ({ children }: { children: ReactNode }) => (
  <span className="text-ink-3">{children}</span>
);
