import { fieldErrorsOf } from "#ui/form/messages.ts";

/**
 * Returns the service's error for an amount. For example, the service rejects a barcode that was scanned into the
 * field.
 */
export const refusalOf = (error: unknown, amount: "cost" | "sale_price"): string | undefined =>
  fieldErrorsOf(error).find(({ loc }) => loc.at(-1) === amount)?.msg;
