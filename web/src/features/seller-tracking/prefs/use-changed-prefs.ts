import { useState } from "react";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
import { STOREFRONT_PREF_DEFAULTS } from "../storefront-prefs.ts";

export type ChangePref = <Key extends keyof StorefrontPrefs>(key: Key, value: StorefrontPrefs[Key]) => void;

/**
 * Keeps the edited preferences on top of the stored ones and the defaults. `whose` identifies the edits if they have to
 * be restored after the user signs in again.
 */
export function useChangedPrefs(whose: string, stored?: Partial<StorefrontPrefs> | null, unsaved?: string) {
  const [touched, setTouched] = useState<Partial<StorefrontPrefs>>({});
  const value: StorefrontPrefs = { ...STOREFRONT_PREF_DEFAULTS, ...stored, ...touched };

  // Once an edited value has been stored, stop treating it as an edit, so that it follows later changes.
  const [seen, setSeen] = useState(stored);
  if (seen !== stored) {
    const now = new Map(Object.entries(stored ?? {}));
    setSeen(stored);
    setTouched(Object.fromEntries(Object.entries(touched).filter(([key, own]) => now.get(key) !== own)));
  }

  useCutOffWork(
    () => `alert settings of ${whose}`,
    () => (Object.keys(touched).length > 0 ? touched : undefined),
    setTouched,
    unsaved,
  );

  const onChange: ChangePref = (key, next) => setTouched((now) => ({ ...now, [key]: next }));
  return { value, onChange, touched, changed: new Set(Object.keys(touched)), reset: () => setTouched({}) };
}
