/*
 * Shows one SKU in a side drawer with a tab for facts and two tabs with forms. The page owns the
 * selected row and the open tab, while the drawer itself holds only the footer element and its
 * handle for guarding unsaved edits. Form tabs send their submit button up into the shared footer
 * through a portal, next to the button that hides or shows the SKU. Closing first asks whether the
 * drawer may be left, and only then tells the page.
 */
import { Eye, EyeOff } from "lucide-react";
import { type ReactNode, useState } from "react";
import { createPortal } from "react-dom";
import type { InventoryRow, RestockPlanSettings } from "#core/api/records/inventory.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { ChannelTag, InventoryStatusPill, PurchasesTag } from "../table/cells.tsx";
import { SkuBuyCostsTab } from "./buy-costs-tab.tsx";
import { SkuOverviewTab } from "./overview-tab.tsx";
import { SkuSourcingTab } from "./sourcing-tab.tsx";

/**
 * The order here is the order on screen. "as const" keeps the values as literals, so that
 * InspectorTab can be derived from them and a new tab without an entry in tabContents fails the
 * type check.
 */
const TABS = [
  { value: "overview", label: "Overview" },
  { value: "costs", label: "Buy costs" },
  { value: "sourcing", label: "Sourcing" },
] as const;

export type InspectorTab = (typeof TABS)[number]["value"];

interface SkuInspectorProps {
  /** The drawer is open while this is set. */
  row: InventoryRow | undefined;
  plan: RestockPlanSettings | undefined;
  mutations: InventoryMutations;
  /** The open tab. The page keeps it, so that the next SKU opens on the same tab. */
  tab: InspectorTab;
  onTabChange: (tab: InspectorTab) => void;
  onImportBuyCosts: () => void;
  onClose: () => void;
}

/**
 * Leaves out the SKU when the heading already shows it in place of a missing title. With a title,
 * SKU "MUG-1" and an ASIN, both codes are listed; without a title, only the ASIN; with neither
 * title nor ASIN, the fallback text appears.
 */
function describeSku({ title, seller_sku, asin }: InventoryRow): string {
  const isSkuInHeading = !title;
  return (
    joinWithDots(!isSkuInHeading && `SKU ${seller_sku}`, asin && `ASIN ${asin}`) || "No ASIN for this SKU"
  );
}

export function SkuInspector({
  row,
  plan,
  mutations,
  tab,
  onTabChange,
  onImportBuyCosts,
  onClose,
}: SkuInspectorProps) {
  // This is state and not a ref, because the portal needs the element and it exists only after the
  // first commit. Setting it causes another render, in which the active tab's button can appear.
  const [footer, setFooter] = useState<HTMLElement | null>(null);
  const sheet = useClosingPart();
  // The hooks above must stay before this return, since React needs the same hooks in the same
  // order on every render, with or without a row.
  if (!row) return null;

  const { hide } = mutations;
  // Binds a form tab to its own name, so that renderInFooter gives a portal only to the tab that
  // is open. Without that comparison, the buttons of several mounted tabs could end up in the
  // footer together.
  const getFormTabProps = (ownTab: InspectorTab) => ({
    row,
    mutations,
    renderInFooter: (button: ReactNode) => ownTab === tab && footer && createPortal(button, footer),
  });
  const tabContents = {
    overview: <SkuOverviewTab row={row} />,
    costs: <SkuBuyCostsTab {...getFormTabProps("costs")} onImport={onImportBuyCosts} />,
    sourcing: <SkuSourcingTab {...getFormTabProps("sourcing")} plan={plan} />,
  };

  // onClose runs only if confirmClose resolves to a truthy value, so a refused close leaves the
  // drawer open. The context gives the same handle to the forms inside. A tab value that isn't in
  // TABS keeps the current tab. The seller_sku key on SheetBody remounts the tab when the row
  // changes to another SKU, which resets form state such as the defaults in the sourcing tab.
  return (
    <Sheet open onOpenChange={async () => (await confirmClose(sheet)) && onClose()}>
      <SheetContent size="sm" className="overflow-hidden">
        <SheetHeader className="static z-auto border-b-0">
          <div className="flex flex-wrap gap-x-2.5 text-ink-2 text-label">
            <InventoryStatusPill row={row} />
            <ChannelTag channel={row.channel} />
            <PurchasesTag row={row} />
            {row.is_bundle && <span>Bundle</span>}
            {row.listing_status && row.listing_status !== "Active" && (
              <span className="text-warning">Listing {row.listing_status.toLowerCase()}</span>
            )}
          </div>
          <SheetTitle className="line-clamp-2">{row.title ?? row.seller_sku}</SheetTitle>
          <SheetDescription className="truncate text-ink-3 text-label">{describeSku(row)}</SheetDescription>
        </SheetHeader>
        <ClosingPartContext value={sheet}>
          <Tabs
            value={tab}
            onValueChange={(next) => onTabChange(TABS.find(({ value }) => value === next)?.value ?? tab)}
            className="min-h-0 flex-1 gap-3"
          >
            <TabsList variant="segment" aria-label="SKU detail" className="mx-5 aura:mx-6">
              {TABS.map(({ value, label }) => (
                <TabsTrigger key={value} value={value}>
                  {label}
                </TabsTrigger>
              ))}
            </TabsList>
            {TABS.map(({ value }) => (
              <TabsContent
                key={value}
                value={value}
                className="overflow-y-auto border-rule border-t -outline-offset-2"
              >
                <SheetBody key={row.seller_sku}>{tabContents[value]}</SheetBody>
              </TabsContent>
            ))}
          </Tabs>
        </ClosingPartContext>
        <SheetFooter className="justify-between">
          <Button
            variant="plain"
            disabled={hide.pending}
            onClick={() => hide.run({ skus: [row.seller_sku], hidden: !row.hidden })}
          >
            {row.hidden ? <Eye aria-hidden="true" /> : <EyeOff aria-hidden="true" />}
            {row.hidden ? "Show in inventory" : "Hide"}
          </Button>
          <div ref={setFooter} />
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}
