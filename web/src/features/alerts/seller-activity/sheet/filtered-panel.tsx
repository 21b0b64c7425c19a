import type { ReactNode } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";

interface FilteredPanelProps {
  title: string;
  /** Absent while there is nothing to list. */
  count?: string;
  filters: ReactNode;
  children: ReactNode;
}

/** A list under its filters: in sleek they stand above its panel, in aura inside it. */
export const FilteredPanel = byLayout(
  ({ title, count, filters, children }: FilteredPanelProps): ReactNode => (
    <div className="grid grid-cols-1 gap-3">
      <div className="flex flex-wrap items-center gap-2">{filters}</div>
      {count ? (
        <Panel title={title} description={count} headingAs="h3" flush>
          {children}
        </Panel>
      ) : (
        children
      )}
    </div>
  ),
  ({ title, count, filters, children }: FilteredPanelProps) => (
    <Panel title={title} description={count} headingAs="h3" flush>
      <div className="flex flex-wrap items-center gap-2 px-panel pb-3">{filters}</div>
      {children}
    </Panel>
  ),
);
