import type { ReactNode } from "react";
import { Panel } from "#ui/page/panel.tsx";

interface FilteredPanelProps {
  title: string;
  /** Undefined if the list is empty. */
  count?: string;
  filters: ReactNode;
  children: ReactNode;
}

/** A list with its filters next to the title, or below it if they need more room. */
export const FilteredPanel = ({ title, count, filters, children }: FilteredPanelProps) => (
  <Panel title={title} description={count} actions={filters} headingAs="h3" flush>
    {children}
  </Panel>
);
