import { fieldErrorsOf } from "#ui/form/messages.ts";
import { PREF_BOUNDS } from "../storefront-prefs.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

/** Returns the service's errors for the number fields, by field name. */
export const refusedPrefs = (failure: unknown): Partial<Record<string, string>> =>
  Object.fromEntries(
    fieldErrorsOf(failure).flatMap(({ loc, msg }) => {
      const name = String(loc.at(-1));
      return Object.hasOwn(PREF_BOUNDS, name) ? [[name, msg]] : [];
    }),
  );

/** Creates the `fails` option of a form that shows `refusedPrefs` at its fields. These errors get no toast. */
export const unlessRefused = (words: string) => (failure: unknown) =>
  Object.keys(refusedPrefs(failure)).length === 0 && trackingErrorText(failure, words);
