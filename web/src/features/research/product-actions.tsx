import { Check, ChevronDown, Columns3, Plus, Swords, Tag } from "lucide-react";
import type { Fulfillment } from "#core/api/records/profit.ts";
import type { ProductAnalysis, ProductCatalog } from "#core/api/records/research.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { CreateAlertButton } from "#features/alerts/create-alert-button.tsx";
import { parseCostInput } from "#features/profit/product-helpers.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { useSaveLead } from "#features/sourcing/lead-saved.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { useCompareBasket } from "#frame/compare/compare-basket.ts";
import { brandLink, competitionLink } from "#frame/navigation/page-links.ts";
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

const SOURCE = "amazon_research";

interface ProductActionBarProps {
  analysis: ProductAnalysis;
  /** As typed in the two fields. */
  cost: string;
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
  const lead = useSaveLead();
  const LeadMark = lead.answer ? Check : Plus;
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
          data: askFirst ? { view: "research" } : { source: SOURCE, view: "research" },
          shared: false,
        }}
      />
      <ProductMoreMenu asin={asin} brand={catalog.brand} />
      <Button
        type="button"
        variant="primary"
        className="ml-1.5"
        loading={lead.pending}
        disabled={lead.pending}
        onClick={() => lead.run({ ...leadOf(catalog, cost, salePrice), fulfillment })}
      >
        <LeadMark aria-hidden="true" />
        Save as lead
      </Button>
    </div>
  );
}

const leadOf = (catalog: ProductCatalog, cost: string, salePrice: string): NewLead => ({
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

function CompareToggle({ asin }: { asin: string }) {
  const isIn = useCompareBasket().includes(asin);
  const Mark = isIn ? Check : Columns3;
  return (
    <Button type="button" variant="ghost" aria-pressed={isIn} onClick={() => toggleCompare(asin, isIn)}>
      <Mark aria-hidden="true" />
      {isIn ? "In compare" : "Compare"}
    </Button>
  );
}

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
        <Link href={competitionLink(asin)}>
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
