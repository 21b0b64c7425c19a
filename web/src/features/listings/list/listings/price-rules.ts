import { isValidPrice } from "../../offer-draft.ts";
import { MONEY_PATTERN } from "../../offer-terms.ts";

export type PriceValues = Record<"price" | "min" | "max", string>;
type PriceErrors = Partial<PriceValues>;

/** Returns the error to show at the price field. An empty price can't be sent either, but it doesn't show an error. */
export const validatePrice = ({ price }: PriceValues): PriceErrors =>
  price && !isValidPrice(price) ? { price: "Enter a price above 0." } : {};

export function validatePriceAndLimits(values: PriceValues): PriceErrors {
  const { price, min, max } = values;
  const errors = validatePrice(values);
  for (const name of ["min", "max"] as const)
    if (values[name] && !MONEY_PATTERN.test(values[name])) errors[name] = "Two decimals at most.";
  if (!isValidPrice(price)) return errors;
  if (min && Number(min) > Number(price)) errors.min ??= "Above the price.";
  if (max && Number(max) < Number(price)) errors.max ??= "Below the price.";
  return errors;
}
