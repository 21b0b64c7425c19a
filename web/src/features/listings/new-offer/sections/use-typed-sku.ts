import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { useSkuCheck } from "../../data/queries.ts";
import { useSkuExample } from "../../data/use-sku-example.ts";
import { BUILTIN_SKU_FORMAT } from "../../offer-terms.ts";
import type { OfferFlow } from "../use-offer-draft.ts";

/** What is known of the typed SKU, once the typing rests. */
export function useTypedSku({ form }: OfferFlow) {
  const sku = form.sku.trim();
  const rested = useDebouncedValue(sku, 400);
  const check = useSkuCheck(rested).data;
  return rested === sku ? check : undefined;
}

/** The SKU that is typed, or else the one under which the goods are on record. */
export function useKnownSku(flow: OfferFlow) {
  const { form, asin, reserved } = flow;
  const typed = useTypedSku(flow);
  const { condition, fulfillment } = form;
  // Goods that are on record have their SKU whatever the format.
  const { example } = useSkuExample(
    asin && !form.sku.trim() ? { pattern: BUILTIN_SKU_FORMAT, reserved, asin, condition, fulfillment } : null,
  );
  return example?.is_known ? example : typed;
}
