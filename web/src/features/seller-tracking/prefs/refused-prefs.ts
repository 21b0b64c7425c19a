import { fieldErrorsOf } from "#ui/form/messages.ts";
import { PREF_BOUNDS } from "../storefront-prefs.ts";
import { trackingErrorText } from "../tracked-sellers.ts";

/** What the service says of single numbers. */
export const refusedPrefs = (failure: unknown): Partial<Record<string, string>> =>
  Object.fromEntries(
    fieldErrorsOf(failure).flatMap(({ loc, msg }) => {
      const name = String(loc.at(-1));
      return Object.hasOwn(PREF_BOUNDS, name) ? [[name, msg]] : [];
    }),
  );

/** The `fails` of a save whose form shows `refusedPrefs`. */
export const unlessRefused = (words: string) => (failure: unknown) =>
  Object.keys(refusedPrefs(failure)).length === 0 && trackingErrorText(failure, words);
