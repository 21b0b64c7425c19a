/*
 * Shows seller activity in a side sheet whose tabs switch between views. The current view belongs
 * to the parent: a tab click goes out through onView and comes back as the view prop, and null
 * keeps the sheet closed. The sheet itself holds only the chosen seller, which it shares with the
 * checks panel so that the choice carries over from one of that panel's views to another.
 */
import { useState } from "react";
import { parseSellerActivityView, type SellerActivityView } from "#features/seller-tracking/links.ts";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { SELLER_ACTIVITY_TITLE } from "../vocabulary.ts";
import { OfferWatchChecksPanel } from "./checks-panel.tsx";
import { OfferWatchRunsTable } from "./runs-table.tsx";
import { WatchedProductsPanel } from "./watched-products-panel.tsx";

/**
 * The array order is the order of the tabs. A view that isn't listed here has no tab, although it
 * can still be shown through the view prop.
 */
const VIEWS: { value: SellerActivityView; label: string }[] = [
  { value: "new", label: "Started offering" },
  { value: "removed", label: "Stopped offering" },
  { value: "prices", label: "Price and other changes" },
  { value: "observed", label: "Offers seen" },
  { value: "sellers", label: "Sellers" },
  { value: "products", label: "Watched products" },
  { value: "runs", label: "Check runs" },
];

interface SellerActivitySheetProps {
  /** Null while the sheet is closed. */
  view: SellerActivityView | null;
  onView: (view: SellerActivityView) => void;
  onClose: () => void;
  onEdit: () => void;
}

export function SellerActivitySheet({ view, onView, onClose, onEdit }: SellerActivitySheetProps) {
  // Has to stay above the early return, since hooks must run in the same order on every render. It
  // also means the chosen seller survives closing and reopening the sheet while this component
  // stays mounted.
  const [sellerId, setSellerId] = useState<string | null>(null);
  if (view === null) return null;

  // Takes the view as a parameter because TypeScript doesn't carry the null check above into a
  // function declaration. Products and runs have panels of their own; every other view goes to the
  // checks panel, including one added later.
  function renderView(view: SellerActivityView) {
    if (view === "products") return <WatchedProductsPanel />;
    if (view === "runs") return <OfferWatchRunsTable />;
    return (
      <OfferWatchChecksPanel
        view={view}
        sellerId={sellerId}
        onSellerChange={setSellerId}
        onViewProducts={(id) => {
          // Sets the seller as well as the view, so the list of offers opens with that seller
          // already chosen. React applies both updates together when the parent also keeps the
          // view in state.
          setSellerId(id);
          onView("observed");
        }}
        onOpenSettings={onEdit}
      />
    );
  }

  // Tabs reports a plain value, so it is parsed before it reaches the parent. If parsing gives
  // null or undefined, the current view is passed on again and the tab doesn't change.
  return (
    <Sheet open onOpenChange={onClose}>
      <SheetContent size="lg">
        <SheetHeader>
          <SheetTitle>{SELLER_ACTIVITY_TITLE}</SheetTitle>
          <SheetDescription>
            What the sellers in your seller activity alert did on the products it watches, checked through
            your Amazon account.
          </SheetDescription>
        </SheetHeader>
        <SheetBody className="gap-3 py-3 aura:py-3">
          <Tabs
            mode="filter"
            value={view}
            onValueChange={(next) => onView(parseSellerActivityView(next) ?? view)}
          >
            <TabsList
              variant="segment"
              aria-label="Seller activity views"
              className="max-w-full overflow-x-auto [scrollbar-width:none]"
            >
              {VIEWS.map(({ value, label }) => (
                <TabsTrigger key={value} value={value} className="focus-visible:-outline-offset-2">
                  {label}
                </TabsTrigger>
              ))}
            </TabsList>
          </Tabs>
          {renderView(view)}
        </SheetBody>
      </SheetContent>
    </Sheet>
  );
}
