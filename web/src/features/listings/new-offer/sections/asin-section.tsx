/*
 * Takes the ASIN and shows what is known about that product. `OfferAsinSection` calls
 * `useCatalogLookup` once and hands the result down, so the button, the product card, the seller's
 * own listings and the error alert all reflect the same lookup. Typing goes through `OfferField`
 * into the form, while `flow.asin` decides whether there is a product to show or look up. Each
 * layout has its own `Product`, built from the same field, button and card.
 */
import { Search } from "lucide-react";
import type { ReactNode } from "react";
import { joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { ListingProvenanceLine } from "../../parts/facts.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note } from "../../parts/notices.tsx";
import { isOfferAccepted } from "../lifecycle.ts";
import { OfferField, type SectionProps } from "./offer-field.tsx";
import { OwnListings } from "./own-listings.tsx";
import { type CatalogLookup, useCatalogLookup } from "./use-catalog-lookup.ts";

interface ProductProps extends SectionProps {
  lookup: CatalogLookup;
}

type ProductFactsProps = Pick<ProductProps, "lookup"> & { asin: string };

/**
 * The seller's own listings come from the lookup record, and an empty list stands in until there
 * is one. They are dropped once `flow.result` counts as accepted.
 */
export function OfferAsinSection({ flow }: SectionProps) {
  const lookup = useCatalogLookup(flow);
  return (
    <div className="grid gap-3">
      <Product flow={flow} lookup={lookup} />
      {!isOfferAccepted(flow.result) && <OwnListings listings={lookup.record?.own_listings ?? []} />}
      <ListingErrorAlert error={lookup.error} />
    </div>
  );
}

/**
 * `props` is spread last, so a caller can override these defaults. The text is uppercased on every
 * change: typing "b0ab" puts "B0AB" in the form.
 */
const AsinField = (props: SectionProps & { hint?: string; maxLength?: number; className: string }) => (
  <OfferField
    name="asin"
    label="ASIN"
    placeholder="B0…"
    spellCheck={false}
    normalize={(text) => text.toUpperCase()}
    {...props}
  />
);

/**
 * Disabled while there is no `flow.asin` and while a lookup is running, so a second click can't
 * start another one meanwhile.
 */
const LookupButton = ({ flow, lookup, className }: ProductProps & { className?: string }) => (
  <Button
    variant="amazon"
    disabled={!flow.asin || lookup.isLookingUp}
    loading={lookup.isLookingUp}
    onClick={lookup.lookUp}
    className={className}
  >
    <Search aria-hidden="true" />
    {lookup.record ? "Look up again" : "Look up on Amazon"}
  </Button>
);

const ProductCard = ({
  image,
  action,
  children,
}: {
  /**
   * Undefined and null differ here: undefined leaves the thumbnail out, while null still renders
   * it without a source. Sleek passes undefined until a record exists. Aura turns that into null,
   * so its card keeps the thumbnail's place from the start.
   */
  image?: string | null;
  action: ReactNode;
  children: ReactNode;
}) => (
  <div className="flex min-h-20 flex-wrap items-center gap-3 rounded-card p-3 inset-ring inset-ring-line">
    {image !== undefined && <ProductThumbnail src={image} size="lg" />}
    <div aria-live="polite" className="grid min-w-0 flex-1 basis-56 gap-0.5 text-ink-2">
      {children}
    </div>
    {action}
  </div>
);

/**
 * The order of the checks sets what wins. A record comes first, so its facts stay on screen during
 * a repeated lookup or after a failed load. Without one, a load error outranks the progress texts,
 * and a running Amazon lookup outranks the reading of stored data.
 */
function SleekProductFacts({ asin, lookup }: ProductFactsProps) {
  const { record, isLoading, isLookingUp, loadError } = lookup;
  if (record)
    return (
      <>
        <p className="font-medium text-ink">{record.item_name ?? "Title not stored yet"}</p>
        <p className="text-label">
          {joinWithDots(record.brand, `Product type ${record.product_type ?? "not stored yet"}`)}
        </p>
        <ListingProvenanceLine provenance={record.product_type_provenance ?? record.title_provenance} />
      </>
    );
  if (loadError) return <ListingErrorAlert error={loadError} />;
  if (isLookingUp) return `Looking up ${asin} on Amazon…`;
  return isLoading ? `Reading what's stored about ${asin}…` : `Nothing is stored about ${asin} yet.`;
}

function SleekProduct({ flow, lookup }: ProductProps) {
  const { canDraft } = useListingPermissions();
  const { asin } = flow;
  // Without the right to draft, a notice explaining who may look products up takes the button's
  // place in the card. Aura leaves its button out without a notice.
  const action = canDraft ? (
    <LookupButton flow={flow} lookup={lookup} />
  ) : (
    <ListingRoleNotice>Looking up on Amazon needs an analyst, admin or owner.</ListingRoleNotice>
  );
  return (
    <>
      <AsinField flow={flow} hint="The product's ASIN on Amazon (10 characters)." className="max-w-80" />
      {asin && (
        <ProductCard image={lookup.record?.image_url} action={action}>
          <SleekProductFacts asin={asin} lookup={lookup} />
        </ProductCard>
      )}
      <Note>A complete ASIN is looked up on Amazon by itself; Look up again asks Amazon again.</Note>
    </>
  );
}

/**
 * Loading is checked first here, so the reading text replaces even a record that is already
 * present. After that a title is required, not just a record: one without `item_name` falls
 * through to the bare ASIN and the explanation below.
 */
function AuraProductFacts({ asin, lookup }: ProductFactsProps) {
  const { canDraft } = useListingPermissions();
  const { record, isLoading, isLookingUp } = lookup;
  if (isLoading) return "Reading what's stored…";
  if (record?.item_name)
    return (
      <>
        <p className="line-clamp-2 font-medium text-ink">{record.item_name}</p>
        <p className="text-label">{joinWithDots(record.brand, asin)}</p>
        <ListingProvenanceLine provenance={record.title_provenance} />
      </>
    );
  // The advice to look up again is added just for users with `canDraft`, because the others have
  // no such button.
  const noDataText = `No catalog facts stored for this ASIN yet.${canDraft ? " Look up again asks Amazon for its title, image and product type." : ""}`;
  return (
    <>
      <p className="font-medium text-ink">{asin}</p>
      <p className="text-label">
        {isLookingUp ? "Looking it up on Amazon for its title, image and product type…" : noDataText}
      </p>
    </>
  );
}

/**
 * The lookup button sits beside the field, so it is visible before an ASIN is known, though
 * disabled. The input stops at 10 characters, where Sleek states the length in a hint.
 */
function AuraProduct({ flow, lookup }: ProductProps) {
  const { canDraft } = useListingPermissions();
  const { asin } = flow;
  return (
    <>
      <div className="flex items-start gap-3">
        <AsinField flow={flow} maxLength={10} className="w-72" />
        {canDraft && <LookupButton flow={flow} lookup={lookup} className="mt-6 h-field" />}
      </div>
      {asin && (
        <ProductCard
          image={lookup.record?.image_url ?? null}
          action={<PlaneMark plane="amazon" label essential />}
        >
          <AuraProductFacts asin={asin} lookup={lookup} />
        </ProductCard>
      )}
    </>
  );
}

const Product = byLayout(SleekProduct, AuraProduct);
