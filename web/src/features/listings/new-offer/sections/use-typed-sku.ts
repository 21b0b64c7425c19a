import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { useSkuCheck } from "../../data/queries.ts";
import { useSkuExample } from "../../data/use-sku-example.ts";
import { BUILTIN_SKU_FORMAT } from "../../offer-terms.ts";
import type { OfferFlow } from "../use-offer-draft.ts";

/** What is known of the SKU that is typed, or else reserved by the draft, once the typing rests. */
export function useTypedSku({ form, draftId, ownSku }: OfferFlow) {
  const sku = form.sku.trim() || (draftId && ownSku) || "";
  const rested = useDebouncedValue(sku, 400);
  const check = useSkuCheck(rested).data;
  return rested === sku ? check : undefined;
}

/** The offer's SKU, if it has buy costs on record already: another one isn't filed. */
export function useBookedSku(flow: OfferFlow): string | null {
  const { form, asin } = flow;
  const known = useTypedSku(flow);
  const { condition, fulfillment } = form;
  // Goods that are on record have their SKU whatever the format.
  const { example } = useSkuExample(
    asin && !form.sku.trim() ? { pattern: BUILTIN_SKU_FORMAT, asin, condition, fulfillment } : null,
  );
  return (known?.keeps_buy_costs && known.sku) || (example?.is_bought && example.sku) || null;
}
