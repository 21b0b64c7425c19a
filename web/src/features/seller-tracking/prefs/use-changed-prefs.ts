import { useState } from "react";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { useDraftRecovery } from "#ui/form/draft-recovery.ts";
import { STOREFRONT_PREF_DEFAULTS } from "../storefront-prefs.ts";

export type ChangePref = <Key extends keyof StorefrontPrefs>(key: Key, value: StorefrontPrefs[Key]) => void;

/**
 * Keeps the edited preferences on top of the stored ones and the defaults. `draftKey` identifies the edits if they have
 * to be restored after the user signs in again.
 */
export function useChangedPrefs(
  draftKey: string,
  storedPrefs?: Partial<StorefrontPrefs> | null,
  unsavedName?: string,
) {
  const [edits, setEdits] = useState<Partial<StorefrontPrefs>>({});
  const value: StorefrontPrefs = { ...STOREFRONT_PREF_DEFAULTS, ...storedPrefs, ...edits };

  // Once an edited value has been stored, stop treating it as an edit, so that it follows later changes.
  const [lastStored, setLastStored] = useState(storedPrefs);
  if (lastStored !== storedPrefs) {
    const storedValues = new Map(Object.entries(storedPrefs ?? {}));
    setLastStored(storedPrefs);
    setEdits(
      Object.fromEntries(
        Object.entries(edits).filter(([key, editedValue]) => storedValues.get(key) !== editedValue),
      ),
    );
  }

  useDraftRecovery(
    () => `alert settings of ${draftKey}`,
    () => (Object.keys(edits).length > 0 ? edits : undefined),
    setEdits,
    unsavedName,
  );

  const onChange: ChangePref = (key, newValue) => setEdits((current) => ({ ...current, [key]: newValue }));
  return { value, onChange, edits, changedKeys: new Set(Object.keys(edits)), reset: () => setEdits({}) };
}
