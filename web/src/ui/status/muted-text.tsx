import type { ReactNode } from "react";

/** A gray sentence in place of a table, a chart or figures, usually because there is nothing to show. */
export const MutedParagraph = ({ children }: { children: ReactNode }) => (
  <p className="text-copy text-ink-3 [&_strong]:font-semibold [&_strong]:text-ink-2 [[data-flush]>&]:px-panel [[data-flush]>&]:pb-panel">
    {children}
  </p>
);

/** Gray text within a line. */
export const MutedText = ({ children }: { children: ReactNode }) => (
  <span className="text-ink-3">{children}</span>
);
