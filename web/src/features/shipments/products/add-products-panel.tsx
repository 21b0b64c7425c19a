/*
 * Lets the user find products by typing or scanning and add them to a plan. The search text drives
 * a delayed query, each hit gets an action that depends on its state, and adding clears the field
 * at once so that the next scan can follow without waiting. If the write fails, the old text is
 * put back, unless the user has already entered something new. The panel owns the text and the
 * entered units; the result components just display what they are given.
 */
import { useQuery } from "@tanstack/react-query";
import { ScanBarcode } from "lucide-react";
import { type ReactNode, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { shipmentKeys, shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ProductSearchHit, ShipmentPlan } from "#core/api/records/shipments.ts";
import { getUsedConditionLabel } from "#features/listings/offer-terms.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { useBarcodeScanner } from "#ui/keyboard/use-barcode-scanner.ts";
import { useInitialFocus } from "#ui/keyboard/use-initial-focus.ts";
import { Panel } from "#ui/page/panel.tsx";
import { formatLimitNote } from "#ui/product/found-products.ts";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { shipmentListingHref } from "../parts/links.ts";
import { parseCount } from "../parts/parse-count.ts";
import { FeaturedOfferPrice } from "../parts/plan-parts.tsx";
import { useAddItems } from "../parts/use-plan-writes.ts";

/**
 * Shorter text neither sends a request nor shows a results area.
 */
const MIN_SEARCH_LENGTH = 2;

/**
 * Only returns results for the exact text in the field. Otherwise, units could be added to the previously scanned
 * product.
 */
function useShipmentProductSearch(text: string, planId: string) {
  // The text must stay the same for 220 ms before a request goes out, so fast typing or a scan
  // leads to one search and not one per character.
  const debouncedText = useDebouncedValue(text, 220);
  // The key uses the current text, not the delayed one. When "AB" becomes "ABC", the hits for "AB"
  // are dropped at once, and the request for "ABC" waits until the delayed text has caught up.
  const { data, error, refetch } = useQuery({
    queryKey: shipmentKeys.search(text, planId),
    queryFn: () => shipmentsApi.search(text, planId),
    enabled: debouncedText === text && text.length >= MIN_SEARCH_LENGTH,
  });
  return { hits: data, error, retry: refetch };
}

/**
 * A hit without a SKU falls back to its ASIN. The prefix keeps such a key apart from a SKU with
 * the same text.
 */
const getHitKey = (hit: ProductSearchHit) => hit.seller_sku ?? `asin:${hit.asin}`;

export function AddProductsPanel({ plan }: { plan: ShipmentPlan }) {
  const listId = useId();
  const fieldRef = useRef<HTMLInputElement>(null);
  const [searchText, setSearchText] = useState("");
  // Holds the units as typed, by SKU, so a field can be empty or half typed for a moment. Parsing
  // waits until the product is added.
  const [enteredUnitsBySku, setEnteredUnitsBySku] = useState<ReadonlyMap<string, string>>(new Map());
  // The trimmed text is what is searched, so a trailing space doesn't start a new search.
  const query = searchText.trim();
  const { hits, error, retry } = useShipmentProductSearch(query, plan.id);
  const addItems = useAddItems(plan);
  const hasHits = hits !== undefined && hits.length > 0;
  useInitialFocus(fieldRef);
  // Passed as a function because the ref is still null during the first render.
  useBarcodeScanner(() => fieldRef.current);

  /** Restores the search text if the product couldn't be added. Selects the text, so that the next scan replaces it. */
  function restoreSearch(search: string): void {
    // Text in the field means that the user has gone on to the next product, so it isn't
    // overwritten. If the panel has unmounted, the ref is null and the comparison also ends the
    // function here.
    if (fieldRef.current?.value !== "") return;
    // The new text must be in the DOM before it can be selected. Without `flushSync` the selection
    // would apply to the field while it is still empty.
    flushSync(() => setSearchText(search));
    fieldRef.current.setSelectionRange(0, search.length);
  }

  // A product whose units weren't touched is added as one unit.
  const getEnteredUnits = (sku: string) => enteredUnitsBySku.get(sku) ?? "1";

  function addProduct(sku: string): void {
    // Null means that the text isn't a usable count; nothing is sent and the search stays as it
    // is.
    const quantity = parseCount(getEnteredUnits(sku));
    // Prevent adding this product twice. Other products can be added while the request is running.
    const isBeingAdded = addItems.pendingInputs.flat().some((item) => item.seller_sku === sku);
    // Each pending input is a list of items, so they are flattened before the SKU is looked up.
    if (quantity === null || isBeingAdded) return;
    // The callback keeps the text from the moment of the press, which is what has to come back
    // after an error, although the field is cleared on the next line.
    addItems.run([{ seller_sku: sku, quantity }], { onError: () => restoreSearch(searchText) });
    setSearchText("");
    // A click on Add moves the focus to the button, so it is returned to the field for the next
    // scan.
    fieldRef.current?.focus();
  }

  function renderAction({ seller_sku: sku, asin, needs_listing }: ProductSearchHit): ReactNode {
    // Checked first, so a product that needs a listing gets the link even if the hit has a SKU.
    // Without an ASIN there is nothing to link to, and the row has no action.
    if (needs_listing) return asin && <CreateListingButton planId={plan.id} asin={asin} />;
    if (!sku) return null;
    // Looks at the plan's items, so the badge replaces the units field once the updated plan
    // reaches this component.
    if (plan.items.some((item) => item.seller_sku === sku)) return <Badge variant="up">In shipment</Badge>;
    // The map is copied on each change, because React wouldn't see a change made inside the
    // existing one.
    return (
      <AddProductFields
        sku={sku}
        units={getEnteredUnits(sku)}
        disabled={addItems.pending}
        onUnitsChange={(units) => setEnteredUnitsBySku(new Map(enteredUnitsBySku).set(sku, units))}
        onAdd={() => addProduct(sku)}
      />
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
          ref={fieldRef}
          role="combobox"
          aria-label="Search your products"
          aria-expanded={hasHits}
          aria-controls={listId}
          placeholder="Scan or type a SKU, ASIN, FNSKU or barcode"
          autoComplete="off"
          spellCheck={false}
          className="h-10 pl-10 text-body"
          value={searchText}
          onChange={({ target }) => setSearchText(target.value)}
          // Select the text, so that the next scan replaces it.
          onKeyDown={({ key, currentTarget }) => key === "Enter" && currentTarget.select()}
        />
      </div>
      <div id={listId} className="not-empty:mt-2">
        <SearchResults query={query} hits={hits} error={error} retry={retry} renderAction={renderAction} />
      </div>
    </Panel>
  );
}

const CreateListingButton = ({ planId, asin }: { planId: string; asin: string }) => (
  <Button asChild variant="amazon" size="sm">
    <Link href={shipmentListingHref(planId, asin)}>Create listing</Link>
  </Button>
);

interface AddProductFieldsProps {
  sku: string;
  units: string;
  /**
   * Applies to the button only. Enter in the units field still calls `onAdd`, which is why
   * `addProduct` itself checks for a product that is already being added.
   */
  disabled: boolean;
  /**
   * Receives the raw text, which may not be a number yet.
   */
  onUnitsChange(units: string): void;
  onAdd(): void;
}

/**
 * Focusing the units selects them, so typing replaces the "1" instead of adding digits to it.
 */
const AddProductFields = ({ sku, units, disabled, onUnitsChange, onAdd }: AddProductFieldsProps) => (
  <>
    <Input
      aria-label={`Units of ${sku}`}
      inputMode="numeric"
      autoComplete="off"
      className="h-7 w-16 px-2 text-right"
      value={units}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => onUnitsChange(target.value)}
      onKeyDown={({ key }) => key === "Enter" && onAdd()}
    />
    <Button size="sm" disabled={disabled} onClick={onAdd}>
      Add
    </Button>
  </>
);

/**
 * Takes its search props from the hook's return type, so the two can't drift apart.
 */
interface SearchResultsProps extends ReturnType<typeof useShipmentProductSearch> {
  query: string;
  /**
   * Passed in so that the list needs to know nothing about the plan or its writes.
   */
  renderAction(hit: ProductSearchHit): ReactNode;
}

/**
 * The order of the checks decides what is shown: hits win over an error, and an error wins over
 * the empty and loading texts.
 */
function SearchResults({ query, hits, error, retry, renderAction }: SearchResultsProps) {
  if (query.length < MIN_SEARCH_LENGTH) return null;
  // Hits that are already loaded stay visible even if fetching them again fails.
  if (hits && hits.length > 0) {
    return (
      <>
        <ul
          ref={enableRowNavigation}
          aria-label="Matching products"
          className="max-h-96 overflow-y-auto px-1"
        >
          {hits.map((hit) => (
            <SearchHitRow key={getHitKey(hit)} hit={hit} action={renderAction(hit)} />
          ))}
        </ul>
        <p className="text-ink-3 text-label not-empty:mt-2">{formatLimitNote(hits.length)}</p>
      </>
    );
  }
  if (error) return <ErrorState dataName="the matching products" error={error} onRetry={retry} />;
  // At this point `hits` is either an empty list, which means nothing matched, or undefined, which
  // means the search is still waiting or running.
  return (
    <p role="status" className="flex items-center gap-2 py-3 text-copy text-ink-2">
      {hits ? (
        `Nothing in your synced inventory matches “${query}”. Sync inventory on the Inventory page if you added it recently.`
      ) : (
        <>
          <Spinner />
          Searching your products
        </>
      )}
    </p>
  );
}

function SearchHitRow({ hit, action }: { hit: ProductSearchHit; action: ReactNode }) {
  // Falls back from the title to the SKU and then the ASIN, so a product without a title can still
  // be recognised.
  const name = hit.title ?? hit.seller_sku ?? hit.asin ?? "";
  const age = useAge(hit.inventory_observed_at);
  // Parts whose value is null or undefined are filtered out. The quantity is compared with null,
  // so a stock of 0 still shows as "0 available", followed by the age of the count if there is
  // one.
  const details = [
    getUsedConditionLabel(hit.condition),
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
