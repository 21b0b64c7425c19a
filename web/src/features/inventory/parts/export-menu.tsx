/*
 * Offers two CSV exports of the inventory from one menu. Both items run the same mutation and
 * differ only in the view they ask for. While an export is pending, the trigger shows a spinner
 * and is disabled, so this menu can't start a second one.
 */
import { ChevronDown, Download } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";

interface InventoryExportMenuProps {
  mutations: InventoryMutations;
  /**
   * Goes into both exports and changes the menu's label, so that the user sees that hidden SKUs
   * are included. Leaving it out means false.
   */
  includeHidden?: boolean;
}

export const InventoryExportMenu = ({
  mutations: { exportCsv },
  includeHidden = false,
}: InventoryExportMenuProps) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild disabled={exportCsv.pending}>
      <Button variant="ghost">
        {exportCsv.pending ? <Spinner /> : <Download aria-hidden="true" />}
        Export
        <ChevronDown aria-hidden="true" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className="min-w-60">
      <DropdownMenuLabel>{includeHidden ? "CSV, hidden SKUs included" : "CSV"}</DropdownMenuLabel>
      <DropdownMenuItem onSelect={() => exportCsv.run({ view: "stock", includeHidden })}>
        Stock by SKU
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={() => exportCsv.run({ view: "restock", includeHidden })}>
        Restock plan and settings
      </DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
);
