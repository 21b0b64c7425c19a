import { getFieldErrors } from "#ui/form/messages.ts";
import { PREF_BOUNDS } from "../storefront-prefs.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

/** Returns the service's errors for the number fields, by field name. */
export function getPrefErrors(error: unknown): Partial<Record<string, string>> {
  const errors: Partial<Record<string, string>> = {};
  for (const { loc, msg } of getFieldErrors(error)) {
    const name = String(loc.at(-1));
    if (Object.hasOwn(PREF_BOUNDS, name)) errors[name] = msg;
  }
  return errors;
}

/** Creates the `errorMessage` option of a form that shows `getPrefErrors` at its fields. These errors get no toast. */
export const createErrorMessage = (defaultMessage: string) => (error: unknown) =>
  Object.keys(getPrefErrors(error)).length === 0 && trackingErrorText(error, defaultMessage);
