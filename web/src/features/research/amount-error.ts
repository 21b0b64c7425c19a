import { getFieldErrors } from "#ui/form/messages.ts";

/**
 * Returns the service's error for an amount. For example, the service rejects a barcode that was scanned into the
 * field.
 */
export const findAmountError = (error: unknown, fieldName: "cost" | "sale_price"): string | undefined =>
  getFieldErrors(error).find(({ loc }) => loc.at(-1) === fieldName)?.msg;
