import type { ReactNode } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { UnknownCell } from "#ui/table/table.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";

/** The props of all tabs that contain a form. */
export interface FormTabProps {
  row: InventoryRow;
  mutations: InventoryMutations;
  /** Renders the submit button in the drawer's footer while the tab is active. */
  renderInFooter: (button: ReactNode) => ReactNode;
}

interface SkuSectionProps {
  title: string;
  aside?: ReactNode;
  footer?: ReactNode;
  children: ReactNode;
}

export const SkuSection = ({ title, aside, footer, children }: SkuSectionProps) => (
  <section aria-label={title} className="grid gap-1">
    <PanelSubhead actions={aside && <span className="text-ink-3 text-meta">{aside}</span>}>
      {title}
    </PanelSubhead>
    {children}
    {footer && <p className="text-ink-3 text-label">{footer}</p>}
  </section>
);

/** Lists values by their labels, in two columns. */
export const SkuFacts = ({ facts }: { facts: Record<string, ReactNode> }) => (
  <KeyValueList className="grid grid-cols-2 gap-x-8">
    {Object.entries(facts).map(([label, value]) => (
      <KeyValueRow key={label} label={label} className="min-h-9 grid-cols-[auto_minmax(0,1fr)] border-t">
        {value ?? <UnknownCell />}
      </KeyValueRow>
    ))}
  </KeyValueList>
);
