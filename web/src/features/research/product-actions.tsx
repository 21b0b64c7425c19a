/*
 * Renders the row of actions for an analyzed product: watchlist, alert, compare, folder, further
 * links and saving it as a lead. The cost and sale price arrive as the text typed on the page, and
 * `toNewLead` parses them only when a lead is saved. Whatever is stored from here can carry
 * `SOURCE`, which later decides how the stored item opens.
 */
import { Check, ChevronDown, Columns3, Plus, Swords, Tag } from "lucide-react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { ProductAnalysis, ProductCatalog } from "#core/api/records/research.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { CreateAlertButton } from "#features/alerts/create-alert-button.tsx";
import { parseCostInput } from "#features/profit/product-helpers.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { useCompareBasket } from "#frame/compare/compare-basket.ts";
import { brandLink, getCompetitionLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { toggleCompare } from "./search/catalog-item.ts";

/**
 * Must stay one of the `RESEARCH_ORIGINS` in `product-links.ts`. Otherwise, links built from these
 * records would get `?run=ask`, and the page would ask before it runs an analysis.
 */
const SOURCE = "amazon_research";

interface ProductActionBarProps {
  analysis: ProductAnalysis;
  /** As typed in the two fields. */
  cost: string;
  /**
   * Used only for the lead; the watchlist gets the cost but not this price.
   */
  salePrice: string;
  /** Null if the user hasn't chosen one. */
  fulfillment: Fulfillment | null;
  /** Whether the page asks before it runs an analysis (`run=ask` in the URL). */
  askFirst?: boolean;
}

export function ProductActionBar({
  analysis: { asin, catalog },
  cost,
  salePrice,
  fulfillment,
  askFirst = false,
}: ProductActionBarProps) {
  const saveLead = useSaveLead();
  // The check mark shows that a lead was saved, but the button is disabled only while a save is
  // pending, so it can be clicked again afterwards.
  const LeadIcon = saveLead.data ? Check : Plus;
  return (
    <div className="flex flex-wrap items-center justify-end gap-x-0.5 gap-y-1">
      <AddToWatchlistPopover asin={asin} cost={cost} source={SOURCE} />
      <CreateAlertButton asin={asin} />
      <CompareToggle asin={asin} />
      <SaveToFolderButton
        variant="ghost"
        size="md"
        item={{
          entity_type: "asin",
          entity_key: asin,
          label: catalog.title || asin,
          // Without a source, the page also asks when it is opened from the saved item.
          data: askFirst ? { view: "research" } : { source: SOURCE, view: "research" },
          shared: false,
        }}
      />
      <ProductMoreMenu asin={asin} brand={catalog.brand} />
      <Button
        type="button"
        variant="primary"
        className="ml-1.5"
        loading={saveLead.pending}
        disabled={saveLead.pending}
        onClick={() => saveLead.run({ ...toNewLead(catalog, cost, salePrice), fulfillment })}
      >
        <LeadIcon aria-hidden="true" />
        Save as lead
      </Button>
    </div>
  );
}

/**
 * Leaves out `fulfillment`, which the caller merges in. The UPC is the first identifier whose type
 * is exactly "UPC", or null without one. An unknown pack quantity counts as 1, but a 0 would be
 * kept, because `??` replaces only null and undefined.
 */
const toNewLead = (catalog: ProductCatalog, cost: string, salePrice: string): NewLead => ({
  asin: catalog.asin,
  title: catalog.title,
  brand: catalog.brand,
  upc: catalog.identifiers?.find(({ id_type }) => id_type === "UPC")?.value ?? null,
  pack_quantity: catalog.package_quantity ?? 1,
  acquisition_cost: parseCostInput(cost),
  sale_price: parseCostInput(salePrice),
  status: "discovered",
  tags: [],
  source: SOURCE,
  analyze: true,
});

/**
 * Reads the basket through its hook rather than keeping its own pressed state, so the button also
 * follows changes made elsewhere, such as on the compare page.
 */
function CompareToggle({ asin }: { asin: string }) {
  const isInBasket = useCompareBasket().includes(asin);
  const Icon = isInBasket ? Check : Columns3;
  // The state that was rendered is passed along, so the click does the opposite of what the button
  // shows.
  return (
    <Button
      type="button"
      variant="ghost"
      aria-pressed={isInBasket}
      onClick={() => toggleCompare(asin, isInBasket)}
    >
      <Icon aria-hidden="true" />
      {isInBasket ? "In compare" : "Compare"}
    </Button>
  );
}

/**
 * The brand link is left out when the brand is null or empty, as there would be nothing to link
 * to.
 */
const ProductMoreMenu = ({ asin, brand }: { asin: string; brand: string | null }) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button type="button" variant="ghost" aria-label="More actions">
        More
        <ChevronDown aria-hidden="true" className="size-3.5 text-ink-3" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end">
      <OpenOnAmazonMenuItem asin={asin} />
      <DropdownMenuItem asChild>
        <Link href={getCompetitionLink(asin)}>
          <Swords aria-hidden="true" />
          Buy Box & competition
        </Link>
      </DropdownMenuItem>
      {brand && (
        <DropdownMenuItem asChild>
          <Link href={brandLink(brand)}>
            <Tag aria-hidden="true" />
            Brand: {brand}
          </Link>
        </DropdownMenuItem>
      )}
    </DropdownMenuContent>
  </DropdownMenu>
);
