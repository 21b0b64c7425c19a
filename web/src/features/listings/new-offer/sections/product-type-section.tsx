/*
 * Lets the user type, search for or take over a product type, and shows the definition that
 * belongs to it. All routes write the same form field, `product_type`, and everything else follows
 * from that value. A search and a definition load are separate mutations sharing one error alert,
 * so starting one clears the other's error. Sleek also looks for a stored definition while the
 * user types; Aura shows one after "Load definition".
 */
import { Check } from "lucide-react";
import type { CatalogRecord } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { clearErrors, findFirstError, listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { DEMO_WORKSPACE_NOTICE, useIsDemoWorkspace, useListingPermissions } from "../../data/permissions.ts";
import { useCatalogItem, useProductType } from "../../data/queries.ts";
import { Code } from "../../parts/badges.tsx";
import { ListingProvenanceLine } from "../../parts/facts.tsx";
import { ListingErrorAlert, ListingRoleNotice, Note } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { ProductTypeDefinitionCard } from "./definition-card.tsx";
import { OfferField, type SectionProps } from "./offer-field.tsx";
import { ProductTypeSearch } from "./product-type-search.tsx";

const TYPE_OPTIONS = byLayout(
  { loadsStored: true, blocksDemo: false },
  { loadsStored: false, blocksDemo: true },
);

export function ProductTypeSection({ flow }: SectionProps) {
  const { canDraft } = useListingPermissions();
  // The hook stands first in the condition so that it runs on every render. Behind the `&&` it
  // would be skipped in one layout, and hooks must not be conditional.
  const disabledReason = useIsDemoWorkspace() && TYPE_OPTIONS.blocksDemo ? DEMO_WORKSPACE_NOTICE : undefined;
  const catalog = useCatalogItem(flow.asin).data;
  const name = flow.form.product_type;
  const searchMutation = useListingsMutation(listingsMutations.searchProductTypes, {
    fallbackMessage: "Search failed",
  });
  const definitionMutation = useListingsMutation(listingsMutations.fetchProductType, {
    fallbackMessage: "Couldn't load the definition",
  });
  // Waits until the name has been still for 500 ms, so that the stored-definition query doesn't
  // follow every keystroke.
  const debouncedName = useDebouncedValue(name, 500);
  // Names that can't match the pattern are replaced by null: "A" is too short and "shirt" is
  // lowercase, while "HOME_BED_AND_BATH" goes through.
  const storedDefinition = useProductType(
    TYPE_OPTIONS.loadsStored && /^[A-Z0-9_]{2,100}$/.test(debouncedName) ? debouncedName : null,
  ).data;
  // The definition loaded on request comes before the stored one, and either must match the name
  // as it is now, not the delayed one. Changing "SHIRT" to "SHIRTS" thus removes the old card at
  // once.
  const definition = [definitionMutation.data, storedDefinition].find((it) => it?.product_type === name);

  return (
    <>
      <TypeField flow={flow} catalog={catalog} />
      {canDraft ? (
        <ProductTypeSearch
          title={catalog?.item_name ?? null}
          disabledReason={disabledReason}
          isSearching={searchMutation.pending}
          suggestions={searchMutation.data?.items}
          onSearch={(request) => {
            // The alert below shows one error from either mutation, so an old definition error
            // would otherwise remain beside the new search. The button that loads a definition
            // does the same the other way round.
            clearErrors(definitionMutation);
            searchMutation.run(request);
          }}
          selectedName={name}
          onSelect={(product_type) => flow.set({ product_type })}
        />
      ) : (
        <ListingRoleNotice>
          Searching Amazon's product types needs an analyst, admin or owner.
        </ListingRoleNotice>
      )}
      {canDraft && name && (
        <ButtonRow>
          <Button
            variant="amazon"
            size="sm"
            title={disabledReason}
            disabled={definitionMutation.pending || Boolean(disabledReason)}
            loading={definitionMutation.pending}
            onClick={() => {
              clearErrors(searchMutation);
              definitionMutation.run(name);
            }}
          >
            Load definition
          </Button>
        </ButtonRow>
      )}
      <ListingErrorAlert error={findFirstError(searchMutation, definitionMutation)} />
      {definition && <ProductTypeDefinitionCard definition={definition} />}
    </>
  );
}

interface TypeFieldProps extends SectionProps {
  catalog: CatalogRecord | undefined;
}

/**
 * `as const` keeps `name` as the literal "product_type"; a plain string wouldn't fit the field
 * names that `OfferField` accepts.
 */
const FIELD_PROPS = {
  name: "product_type",
  label: "Product type",
  optional: true,
  spellCheck: false,
} as const;

/**
 * The catalog's type serves as placeholder and hint, and a button copies it into the form. That
 * button goes away once the field holds the same type, when Clear is shown, so the row is never
 * empty. Input is uppercased before other characters are removed, as the pattern would drop
 * lowercase letters: "home bed-1" becomes "HOMEBED1".
 */
function SleekTypeField({ flow, catalog }: TypeFieldProps) {
  const name = flow.form.product_type;
  const catalogType = catalog?.product_type;
  return (
    <div className="grid gap-2">
      <OfferField
        flow={flow}
        {...FIELD_PROPS}
        placeholder={catalogType ?? "PRODUCT"}
        hint={
          catalogType
            ? `Blank uses the catalog's product type, ${catalogType}.`
            : "Blank uses Amazon's generic PRODUCT type, which Amazon accepts for an offer on an existing ASIN."
        }
        normalize={(text) => text.toUpperCase().replace(/[^A-Z0-9_]/g, "")}
      />
      {(catalogType || name) && (
        <ButtonRow>
          {catalogType && catalogType !== name && (
            <Button size="sm" onClick={() => flow.fill(catalog.asin, { product_type: catalogType })}>
              Use {catalogType} from the catalog
            </Button>
          )}
          {name && (
            <Button size="sm" variant="ghost" onClick={() => flow.set({ product_type: "" })}>
              Clear
            </Button>
          )}
        </ButtonRow>
      )}
    </div>
  );
}

/**
 * Shows the catalog's type in a box of its own, with its provenance. The button passes
 * `catalog.asin` to `flow.fill` along with the type, so the value travels with the ASIN it belongs
 * to. Typed text keeps its case here, as no `normalize` is given.
 */
function AuraTypeField({ flow, catalog }: TypeFieldProps) {
  const catalogType = catalog?.product_type;
  // Matters just inside the box below, which needs a catalog type. There it disables the button
  // and marks the type as chosen.
  const isInUse = catalogType === flow.form.product_type;
  return (
    <>
      <p className="text-ink-2">
        Amazon groups products into product types. For an offer on an existing ASIN the catalog's own type is
        the right one. Leave it blank and the offer uses the catalog's stored type, or Amazon's generic{" "}
        <Code>PRODUCT</Code> when none is stored; Amazon accepts that for offers on an existing ASIN.
      </p>
      {catalogType && (
        <div className="flex items-center justify-between gap-3 rounded-card p-3 inset-ring inset-ring-line">
          <div className="grid gap-0.5">
            <Note>From the catalog</Note>
            <Code>{catalogType}</Code>
            <ListingProvenanceLine provenance={catalog.product_type_provenance} />
          </div>
          <Button
            size="sm"
            disabled={isInUse}
            onClick={() => flow.fill(catalog.asin, { product_type: catalogType })}
          >
            {isInUse && <Check aria-hidden="true" />}
            {isInUse ? "In use" : "Use this type"}
          </Button>
        </div>
      )}
      <OfferField
        flow={flow}
        {...FIELD_PROPS}
        placeholder="PRODUCT"
        hint="Amazon's name, e.g. HOME_BED_AND_BATH. Optional."
      />
    </>
  );
}

const TypeField = byLayout(SleekTypeField, AuraTypeField);
