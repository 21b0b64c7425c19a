import { fieldErrorsOf } from "#ui/form/messages.ts";

/** Why the service prices nothing at an amount that was typed, such as a barcode scanned into the field. */
export const refusalOf = (error: unknown, amount: "cost" | "sale_price"): string | undefined =>
  fieldErrorsOf(error).find(({ loc }) => loc.at(-1) === amount)?.msg;
