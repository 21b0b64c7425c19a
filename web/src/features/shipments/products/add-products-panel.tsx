import { useQuery } from "@tanstack/react-query";
import { ScanBarcode } from "lucide-react";
import { type ReactNode, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ProductSearchHit, ShipmentPlan } from "#core/api/records/shipments.ts";
import { usedLabel } from "#features/listings/offer-terms.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { useArrivalFocus } from "#ui/keyboard/use-arrival-focus.ts";
import { useScans } from "#ui/keyboard/use-scans.ts";
import { Panel } from "#ui/page/panel.tsx";
import { cutText } from "#ui/product/found-products.ts";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { shipmentListingHref } from "../parts/links.ts";
import { FeaturedOfferPrice } from "../parts/plan-parts.tsx";
import { typedCount } from "../parts/typed-count.ts";
import { useAddItems } from "../parts/use-plan-writes.ts";

const SHORTEST_SEARCH = 2;

/**
 * Only returns results for the exact text in the field. Otherwise, units could be added to the previously scanned
 * product.
 */
function useShipmentProductSearch(text: string, planId: string) {
  const asked = useDebouncedValue(text, 220);
  const { data, error, refetch } = useQuery({
    queryKey: shipmentKeys.search(text, planId),
    queryFn: () => shipmentsApi.search(text, planId),
    enabled: asked === text && text.length >= SHORTEST_SEARCH,
  });
  return { hits: data, error, retry: refetch };
}

const keyOf = (hit: ProductSearchHit) => hit.seller_sku ?? `asin:${hit.asin}`;

export function AddProductsPanel({ plan }: { plan: ShipmentPlan }) {
  const listId = useId();
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState("");
  const [units, setUnits] = useState<ReadonlyMap<string, string>>(new Map());
  const text = typed.trim();
  const { hits, error, retry } = useShipmentProductSearch(text, plan.id);
  const addItems = useAddItems(plan);
  const hasHits = hits !== undefined && hits.length > 0;
  useArrivalFocus(field);
  useScans(() => field.current);

  /** Restores the search text if the product couldn't be added. Selects the text, so that the next scan replaces it. */
  function offerAgain(search: string): void {
    if (field.current?.value !== "") return;
    flushSync(() => setTyped(search));
    field.current.setSelectionRange(0, search.length);
  }

  function actionFor(hit: ProductSearchHit): ReactNode {
    const { seller_sku: sku, asin } = hit;
    if (hit.needs_listing) {
      return (
        asin && (
          <Button asChild variant="amazon" size="sm">
            <Link href={shipmentListingHref(plan.id, asin)}>Create listing</Link>
          </Button>
        )
      );
    }
    if (!sku) return null;
    if (plan.items.some((item) => item.seller_sku === sku)) return <Badge variant="up">In shipment</Badge>;
    const count = units.get(sku) ?? "1";
    // Prevent adding this product twice. Other products can be added while the request is running.
    const isOnItsWay = addItems.running.some(([item]) => item?.seller_sku === sku);
    const add = () => {
      const quantity = typedCount(count);
      if (quantity === null || isOnItsWay) return;
      addItems.run([{ seller_sku: sku, quantity }], { onError: () => offerAgain(typed) });
      setTyped("");
      field.current?.focus();
    };
    return (
      <>
        <Input
          aria-label={`Units of ${sku}`}
          inputMode="numeric"
          autoComplete="off"
          className="h-7 w-16 px-2 text-right"
          value={count}
          onFocus={({ target }) => target.select()}
          onChange={({ target }) => setUnits(new Map(units).set(sku, target.value))}
          onKeyDown={({ key }) => key === "Enter" && add()}
        />
        <Button size="sm" disabled={addItems.pending} onClick={add}>
          Add
        </Button>
      </>
    );
  }

  return (
    <Panel
      title="Add products"
      description="From your synced FBA inventory: SKU, ASIN, FNSKU, title, UPC, EAN, ISBN or GTIN. Prices are the last Buy Box seen, with its age; nothing here asks Amazon."
    >
      <div className="relative">
        <ScanBarcode
          aria-hidden="true"
          className="pointer-events-none absolute top-1/2 left-3 size-4.5 -translate-y-1/2 text-ink-3"
        />
        <Input
          ref={field}
          role="combobox"
          aria-label="Search your products"
          aria-expanded={hasHits}
          aria-controls={listId}
          placeholder="Scan or type a SKU, ASIN, FNSKU or barcode"
          autoComplete="off"
          spellCheck={false}
          className="h-10 pl-10 text-body"
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          // Select the text, so that the next scan replaces it.
          onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.select()}
        />
      </div>
      <div id={listId} className="not-empty:mt-2">
        {text.length < SHORTEST_SEARCH ? null : hasHits ? (
          <>
            <ul ref={steppedRows} aria-label="Matching products" className="max-h-96 overflow-y-auto px-1">
              {hits.map((hit) => (
                <Hit key={keyOf(hit)} hit={hit} action={actionFor(hit)} />
              ))}
            </ul>
            <p className="text-ink-3 text-label not-empty:mt-2">{cutText(hits.length)}</p>
          </>
        ) : error ? (
          <ErrorState thing="the matching products" error={error} onRetry={retry} />
        ) : (
          <p role="status" className="flex items-center gap-2 py-3 text-copy text-ink-2">
            {hits ? (
              `Nothing in your synced inventory matches “${text}”. Sync inventory on the Inventory page if you added it recently.`
            ) : (
              <>
                <Spinner />
                Searching your products
              </>
            )}
          </p>
        )}
      </div>
    </Panel>
  );
}

function Hit({ hit, action }: { hit: ProductSearchHit; action: ReactNode }) {
  const name = hit.title ?? hit.seller_sku ?? hit.asin ?? "";
  const age = useAge(hit.inventory_observed_at);
  const details = [
    usedLabel(hit.condition),
    hit.seller_sku && `SKU ${hit.seller_sku}`,
    hit.asin && `ASIN ${hit.asin}`,
    hit.fnsku && `FNSKU ${hit.fnsku}`,
    hit.matched_on && `Matched on ${hit.matched_on}`,
    hit.fulfillable_qty != null && `${formatInteger(hit.fulfillable_qty)} available${age ? ` · ${age}` : ""}`,
  ].filter((detail) => typeof detail === "string");
  return (
    <li className="flex items-center gap-3 border-rule py-2 text-copy not-first:border-t">
      {hit.image_url && <ProductThumbnail src={hit.image_url} />}
      <div className="min-w-0 flex-1">
        <p title={name} className="truncate font-medium text-ink">
          {name}
        </p>
        <p className="flex flex-wrap gap-x-3 text-ink-3 text-label">
          {details.map((detail) => (
            <span key={detail}>{detail}</span>
          ))}
        </p>
      </div>
      <FeaturedOfferPrice price={hit.list_price} />
      <div className="flex w-30 shrink-0 items-center justify-end gap-1.5">{action}</div>
    </li>
  );
}
