import type { ReactNode } from "react";
import { Panel } from "#ui/page/panel.tsx";

interface FilteredPanelProps {
  title: string;
  /** Absent while there is nothing to list. */
  count?: string;
  filters: ReactNode;
  children: ReactNode;
}

/** A list with its filters beside its title, or under it where they need more room. */
export const FilteredPanel = ({ title, count, filters, children }: FilteredPanelProps) => (
  <Panel title={title} description={count} actions={filters} headingAs="h3" flush>
    {children}
  </Panel>
);
