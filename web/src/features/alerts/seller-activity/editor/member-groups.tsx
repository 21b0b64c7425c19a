/** The form groups for choosing sellers and products. */

import { endpoints } from "#core/api/endpoints.ts";
import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { parseAsinList, sellerDisplayName } from "#features/seller-tracking/tracked-sellers.ts";
import { useTrackedSellersByName } from "#features/seller-tracking/use-tracked-sellers.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { formatOrigins, OFFER_WATCH_SOURCES } from "../vocabulary.ts";
import { Chips, GroupError, OfferWatchFieldset } from "./form-parts.tsx";
import { addItems, removeItems } from "./form-value.ts";
import { SettingCheckboxes } from "./setting-groups.tsx";
import type { OfferWatchForm } from "./use-offer-watch-form.ts";

/**
 * Chips identifies each entry by the seller's ID, so removal filters the form's current seller
 * list by that ID. Without edit permission the chips are disabled and the inputs are left out. An
 * error can show here only after the first attempt to submit, because form.errors is undefined
 * until then.
 */
export const SellersGroup = ({ form }: { form: OfferWatchForm }) => (
  <OfferWatchFieldset title="Sellers" hint="The sellers whose offers this alert watches.">
    <Chips
      label="Sellers in this alert"
      items={form.sellers.map(({ seller_id, display_name }) => ({ id: seller_id, name: display_name }))}
      disabled={!form.canEdit}
      onRemove={(id) =>
        form.change(({ sellers }) => ({ sellers: sellers.filter(({ seller_id }) => seller_id !== id) }))
      }
    />
    {form.canEdit && <SellerInputs form={form} />}
    {form.errors?.sellers && <GroupError>{form.errors.sellers}</GroupError>}
  </OfferWatchFieldset>
);

/**
 * Offers two ways to add a seller, both ending in addSeller: typed text, which the service turns
 * into a seller ID, and a choice from the tracked sellers, whose ID is already known.
 */
function SellerInputs({ form }: { form: OfferWatchForm }) {
  // While this loads, or if it fails, the list is empty. The tracked seller field is then left
  // out, and the text field still works.
  const { data: trackedSellers = [] } = useTrackedSellersByName({ retry: false });
  const text = form.pendingText.seller;
  // The typed text can be an ID or a link, so the service resolves it. A failure is shown under
  // the field through lookup.error instead of through the hook's own message.
  const lookup = useWrite({
    send: (input: string) => endpoints.parseCompetitor(input),
    errorMessage: false,
    // The second argument is the text that was sent, which may differ from what the field holds
    // when the answer arrives.
    onSuccess({ seller_id }, input) {
      addSeller(seller_id);
      // Clears the field only if it still holds the text that was looked up. If the user sent one
      // ID and has typed another since, the newer text stays. The updater form reads the latest
      // text, because this runs after a wait.
      form.setPendingText((current) =>
        current.seller.trim() === input ? { ...current, seller: "" } : current,
      );
    },
  });
  // This trimmed text is what gets sent, so the comparison in onSuccess has to trim the field's
  // text as well.
  const input = text.trim();
  // Leaves out sellers that are already in the form, so the list shrinks with each choice and its
  // field disappears once it is empty.
  const availableSellers = removeItems(trackedSellers, form.sellers);

  // A seller found by lookup needn't be tracked. Its name is then null, and it is still added with
  // its ID.
  function addSeller(seller_id: string): void {
    const trackedSeller = trackedSellers.find((seller) => seller.seller_id === seller_id);
    // Uses || and not ??, so an empty display name also falls through to the next name, and two
    // empty names give null.
    const display_name = trackedSeller?.display_name || trackedSeller?.keepa_name || null;
    form.change(({ sellers }) => ({ sellers: addItems(sellers, [{ seller_id, display_name }]) }));
  }

  return (
    <div className="grid auto-cols-fr grid-flow-col items-start gap-3">
      <FormField
        label="Seller ID or link"
        htmlFor="sa-seller"
        hint="A seller ID, storefront link or seller profile link."
        error={
          lookup.error ? getServiceMessage(lookup.error, "That isn't a seller ID or seller link.") : undefined
        }
      >
        <div className="flex gap-2">
          <Input
            id="sa-seller"
            autoComplete="off"
            placeholder="A1B2C3D4E5F6G7"
            aria-invalid={lookup.error ? true : undefined}
            value={text}
            onChange={({ target }) => form.setPendingText({ ...form.pendingText, seller: target.value })}
            onKeyDown={(event) => {
              // Other keys keep their normal behavior.
              if (event.key !== "Enter") return;
              // The field sits inside the alert's form, where Enter would otherwise submit the
              // whole alert instead of adding this seller.
              event.preventDefault();
              // Enter on a blank field does nothing, which matches the disabled Add button.
              if (input) lookup.run(input);
            }}
          />
          <Button
            type="button"
            className="h-field"
            loading={lookup.pending}
            disabled={!input || lookup.pending || form.isSaving}
            onClick={() => lookup.run(input)}
          >
            Add
          </Button>
        </div>
      </FormField>
      {availableSellers.length > 0 && (
        <FormField
          label="From Seller Tracking"
          htmlFor="sa-tracked"
          hint="Sellers you track by their storefront."
        >
          <InstantSelect
            id="sa-tracked"
            value=""
            onChange={({ target }) => {
              // The select's value stays an empty string, so it returns to its prompt after each
              // choice and is ready for another one.
              addSeller(target.value);
              // Removes the message of an earlier failed lookup, which would otherwise stay under
              // the text field after a seller was added this way.
              if (lookup.error) lookup.reset();
            }}
          >
            <option value="">Add a tracked seller…</option>
            {availableSellers.map((seller) => (
              <option key={seller.id} value={seller.seller_id}>
                {sellerDisplayName(seller)}
              </option>
            ))}
          </InstantSelect>
        </FormField>
      )}
    </div>
  );
}

/**
 * The editor component works out the last two props from the service's data, so they don't change
 * with the user's unsaved edits.
 */
interface ProductsGroupProps {
  form: OfferWatchForm;
  /** The products that are watched because of a source, such as the inventory, and not because the user added them. */
  otherProducts: readonly MonitoredProduct[];
  /**
   * Zero if the service doesn't report a limit.
   */
  maxProducts: number;
}

/**
 * Combines the products the user added, which can be edited one by one, with a summary of those
 * that come from the sources, which can only be changed through the source checkboxes.
 */
export function ProductsGroup({ form, otherProducts, maxProducts }: ProductsGroupProps) {
  // In lower case because it appears in the middle of a sentence.
  const originText = formatOrigins(otherProducts.flatMap((product) => product.origins)).toLowerCase();
  // Both kinds of product share one limit, and unsaved additions count too. With a limit of 100,
  // 70 added products and 30 from sources make the alert full.
  const isFull = form.products.length + otherProducts.length >= maxProducts;
  // Names at most two products. An empty or absent title is replaced by the ASIN.
  const examples = otherProducts.slice(0, 2).map(({ title, asin }) => title || asin);
  return (
    <OfferWatchFieldset
      title="Products"
      hint={`Amazon doesn't list a seller's whole storefront, so these sellers are only watched on these products (up to ${formatInteger(maxProducts)}).`}
    >
      <Chips
        label="Products you added"
        items={form.products.map((id) => ({ id }))}
        disabled={!form.canEdit}
        onRemove={(asin) => form.change(({ products }) => ({ products: removeItems(products, [asin]) }))}
      />
      {form.canEdit && <ProductInput form={form} />}
      {form.errors?.products && <GroupError>{form.errors.products}</GroupError>}
      <p className="mt-1 font-medium text-ink-2 text-label">Also watch products from</p>
      <SettingCheckboxes form={form} entries={OFFER_WATCH_SOURCES} />
      {otherProducts.length > 0 && (
        <p className="text-ink-3 text-label">
          Watching {formatCount(otherProducts.length, "more product")} from these sources ({originText}), for
          example {examples.join(" and ")}.{isFull && " This alert is full, so any others aren't watched."}
        </p>
      )}
    </OfferWatchFieldset>
  );
}

/**
 * Checks the typed list on each render without asking the service. Entries reach the form's
 * products only when Add is pressed; until then they are pending text, which counts as an unsaved
 * change.
 */
function ProductInput({ form }: { form: OfferWatchForm }) {
  const text = form.pendingText.products;
  // Copies the other field's text along, because both fields share one pendingText object.
  const setText = (products: string) => form.setPendingText({ ...form.pendingText, products });
  const entries = parseAsinList(text);
  // One bad entry disables Add for the whole list, so a list is added completely or not at all.
  // With seven bad entries the message names the first five.
  const invalidEntries = entries.filter((entry) => !looksLikeAsin(entry));
  return (
    <FormField
      label="Add products (ASINs)"
      htmlFor="sa-products"
      hint="One per line or comma-separated. Checks run for products you add here, your FBA inventory and leads from supplier scans."
      error={invalidEntries.length > 0 ? `Not ASINs: ${invalidEntries.slice(0, 5).join(", ")}` : undefined}
    >
      <div className="flex items-start gap-2">
        <Textarea
          id="sa-products"
          rows={2}
          placeholder="B0…"
          aria-invalid={invalidEntries.length > 0 || undefined}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button
          type="button"
          className="h-field"
          disabled={entries.length === 0 || invalidEntries.length > 0 || form.isSaving}
          onClick={() => {
            // Uses the entries parsed in this render, so clearing the text right afterwards
            // doesn't affect what is added.
            form.change(({ products }) => ({ products: addItems(products, entries) }));
            setText("");
          }}
        >
          Add
        </Button>
      </div>
    </FormField>
  );
}
