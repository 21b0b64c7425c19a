/** The form groups for choosing sellers and products. */

import { endpoints } from "#core/api/endpoints.ts";
import type { MonitoredProduct } from "#core/api/records/alerts.ts";
import { parseAsinList, sellerDisplayName } from "#features/seller-tracking/tracked-sellers.ts";
import { useTrackedSellersByName } from "#features/seller-tracking/use-tracked-sellers.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { FormField } from "#ui/form/form-field.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { failureText } from "#ui/status/failure-toasts.ts";
import { OFFER_WATCH_SOURCES, originsText } from "../vocabulary.ts";
import { Chips, OfferWatchFieldset, Problem } from "./form-parts.tsx";
import { joined, without } from "./form-value.ts";
import { SettingChecks } from "./setting-groups.tsx";
import type { OfferWatchForm } from "./use-offer-watch-form.ts";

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
    {form.problems?.sellers && <Problem>{form.problems.sellers}</Problem>}
  </OfferWatchFieldset>
);

function SellerInputs({ form }: { form: OfferWatchForm }) {
  const { data: tracked = [] } = useTrackedSellersByName(true, { retry: false });
  const text = form.typed.seller;
  const parse = useWrite({
    send: (input: string) => endpoints.parseCompetitor(input),
    fails: false,
    onSuccess({ seller_id }, input) {
      add(seller_id);
      form.setTyped((now) => (now.seller.trim() === input ? { ...now, seller: "" } : now));
    },
  });
  const input = text.trim();
  const choices = tracked.filter((one) => without([one], form.sellers).length > 0);

  function add(seller_id: string): void {
    const known = tracked.find((seller) => seller.seller_id === seller_id);
    const display_name = known?.display_name || known?.keepa_name || null;
    form.change(({ sellers }) => ({ sellers: joined(sellers, [{ seller_id, display_name }]) }));
  }

  return (
    <div className="grid auto-cols-fr grid-flow-col items-start gap-3">
      <FormField
        label="Seller ID or link"
        htmlFor="sa-seller"
        hint="A seller ID, storefront link or seller profile link."
        error={parse.error ? failureText(parse.error, "That isn't a seller ID or seller link.") : undefined}
      >
        <div className="flex gap-2">
          <Input
            id="sa-seller"
            autoComplete="off"
            placeholder="A1B2C3D4E5F6G7"
            aria-invalid={parse.error ? true : undefined}
            value={text}
            onChange={({ target }) => form.setTyped({ ...form.typed, seller: target.value })}
            onKeyDown={(event) => {
              if (event.key !== "Enter") return;
              event.preventDefault();
              if (input) parse.run(input);
            }}
          />
          <Button
            type="button"
            className="h-field"
            loading={parse.pending}
            disabled={!input || parse.pending || form.saving}
            onClick={() => parse.run(input)}
          >
            Add
          </Button>
        </div>
      </FormField>
      {choices.length > 0 && (
        <FormField
          label="From Seller Tracking"
          htmlFor="sa-tracked"
          hint="Sellers you track by their storefront."
        >
          <InstantSelect
            id="sa-tracked"
            value=""
            onChange={({ target }) => {
              add(target.value);
              if (parse.error) parse.reset();
            }}
          >
            <option value="">Add a tracked seller…</option>
            {choices.map((seller) => (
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

interface ProductsGroupProps {
  form: OfferWatchForm;
  /** The products that are watched because of a source, such as the inventory, and not because the user added them. */
  others: readonly MonitoredProduct[];
  maxProducts: number;
}

export function ProductsGroup({ form, others, maxProducts }: ProductsGroupProps) {
  const origins = originsText(others.flatMap((product) => product.origins)).toLowerCase();
  const isFull = form.products.length + others.length >= maxProducts;
  const examples = others.slice(0, 2).map(({ title, asin }) => title || asin);
  return (
    <OfferWatchFieldset
      title="Products"
      hint={`Amazon doesn't list a seller's whole storefront, so these sellers are only watched on these products (up to ${formatInteger(maxProducts)}).`}
    >
      <Chips
        label="Products you added"
        items={form.products.map((id) => ({ id }))}
        disabled={!form.canEdit}
        onRemove={(asin) => form.change(({ products }) => ({ products: without(products, [asin]) }))}
      />
      {form.canEdit && <ProductInput form={form} />}
      {form.problems?.products && <Problem>{form.problems.products}</Problem>}
      <p className="mt-1 font-medium text-ink-2 text-label">Also watch products from</p>
      <SettingChecks form={form} entries={OFFER_WATCH_SOURCES} />
      {others.length > 0 && (
        <p className="text-ink-3 text-label">
          Watching {countOf(others.length, "more product")} from these sources ({origins}), for example{" "}
          {examples.join(" and ")}.{isFull && " This alert is full, so any others aren't watched."}
        </p>
      )}
    </OfferWatchFieldset>
  );
}

function ProductInput({ form }: { form: OfferWatchForm }) {
  const text = form.typed.products;
  const setText = (products: string) => form.setTyped({ ...form.typed, products });
  const pieces = parseAsinList(text);
  const wrong = pieces.filter((piece) => !looksLikeAsin(piece));
  return (
    <FormField
      label="Add products (ASINs)"
      htmlFor="sa-products"
      hint="One per line or comma-separated. Checks run for products you add here, your FBA inventory and leads from supplier scans."
      error={wrong.length > 0 ? `Not ASINs: ${wrong.slice(0, 5).join(", ")}` : undefined}
    >
      <div className="flex items-start gap-2">
        <Textarea
          id="sa-products"
          rows={2}
          placeholder="B0…"
          aria-invalid={wrong.length > 0 || undefined}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button
          type="button"
          className="h-field"
          disabled={pieces.length === 0 || wrong.length > 0 || form.saving}
          onClick={() => {
            form.change(({ products }) => ({ products: joined(products, pieces) }));
            setText("");
          }}
        >
          Add
        </Button>
      </div>
    </FormField>
  );
}
